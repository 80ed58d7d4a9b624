/**
 * The graffiti on the courtyard's walls. They aren't part of the pictures, because they can be switched off and are
 * translated.
 */
import { getFontStack } from '../../../foundation/text/fonts';
import { T } from '../../../foundation/i18n';
import type { Point3D } from '../../scene/projection';
import type { CanvasContext } from '../../stage/canvas';
import { YARD } from './anchors';
import type { CityCamera } from './fit';

const OFF_THE_WALL = 0.03;

/**
 * For each wall, returns the point of the city that is `u` metres along the wall and `v` metres up. `u` grows to the
 * right, as seen from inside the courtyard, and is negative left of the wall's zero point.
 */
const WALL_POINT = {
  back: (u: number, v: number): Point3D => [u, v, YARD.back + OFF_THE_WALL],
  left: (u: number, v: number): Point3D => [OFF_THE_WALL - YARD.side, v, -u],
  right: (u: number, v: number): Point3D => [YARD.side - OFF_THE_WALL, v, u],
};

/**
 * For each graffito: the wall, the position along and up the wall in metres, the text, its size in metres, its colour,
 * and its angle in degrees.
 */
const TAGS = [
  ['back', -3.05, 2.3, 'HODL', 0.78, '#FF4D8D', -6],
  ['back', 3.15, 3.45, 'СПБ', 0.55, '#5CE0C0', 4],
  ['back', 2.05, 1.5, '₿', 0.75, '#F6C85A', -10],
  ['left', -5.3, 2, 'НЕВА', 0.9, '#FFFFFF', -4],
  ['left', 4.3, 3.35, 'TO THE MOON', 0.4, '#F6C85A', 0],
  ['right', -2.45, 2, 'КРИПТА', 0.7, '#6FD3FF', 3],
  ['right', 2.45, 1.75, 'JV', 0.85, '#FF8A3D', -8],
] as const;

/** Browsers place letters badly at font sizes below 1, so text is drawn in centimetres instead of metres. */
const CM = 100;
const sprayFont = (size: number): string => `400 ${size}px ${getFontStack('spray')}`;

/**
 * Loads the font for the letters that the graffiti contain, because browsers would otherwise load only its Latin
 * letters. If loading fails, the next font of the font stack is used.
 */
export function loadGraffitiFont(): Promise<unknown> {
  return document.fonts.load(sprayFont(40), TAGS.map((tag) => T(tag[3])).join('')).catch(() => null);
}

export function drawPicturedGraffiti(pen: CanvasContext, { P }: CityCamera, lit: number): void {
  for (const [wall, u, v, phrase, metres, colour, degrees] of TAGS) {
    const at = (along: number, up: number) => P(WALL_POINT[wall](u + along, v + up));
    const [[x, y], along, down] = [at(0, 0), at(1, 0), at(0, -1)];
    const text = T(phrase);
    const size = metres * CM;
    pen.save();
    pen.transform((along[0] - x) / CM, (along[1] - y) / CM, (down[0] - x) / CM, (down[1] - y) / CM, x, y);
    pen.rotate((degrees * Math.PI) / 180);
    pen.font = sprayFont(size);
    pen.textAlign = 'center';
    pen.textBaseline = 'middle';
    pen.globalAlpha = 0.85 * (0.45 + 0.55 * (1 - 0.75 * lit));
    pen.fillStyle = 'rgba(0, 0, 0, 0.35)';
    pen.fillText(text, 3, 4);
    pen.fillStyle = colour;
    pen.fillText(text, 0, 0);
    pen.fillRect((-0.9 * size * text.length) / 4, 0.35 * size, 2.5, 0.45 * size);
    pen.restore();
  }
}
