/** Draws the graffiti on the walls of the drawn courtyard. */
import { getFontStack } from '../../../foundation/text/fonts';
import { T } from '../../../foundation/i18n';
import { parseHexColour, formatColour } from '../../scene/colours';
import { createSeededRandom } from '../../scene/seeded-random';
import type { CanvasContext } from '../../stage/canvas';
import { fillPath } from './paint';
import { createRectanglePath, createEllipsePath } from './shapes';
import { getSideWallPoint, type Side, type YardWalls } from './yard-walls';

/**
 * A text on a wall. `u` and `v` are its position along and up the wall, as shares of the wall's width and height.
 * `size` is relative to the wall's width, and `angle` is in degrees.
 */
type Tag = readonly [
  wall: Side | 'back',
  text: string,
  u: number,
  v: number,
  size: number,
  colour: string,
  angle: number,
];

const YARD_TAGS: readonly Tag[] = [
  ['back', 'HODL', 0.2, 0.2, 0.15, '#FF4D8D', -6],
  ['back', 'СПБ', 0.72, 0.15, 0.1, '#5CE0C0', 4],
  ['back', '₿', 0.88, 0.35, 0.09, '#F6C85A', -10],
  ['left', 'НЕВА', 0.55, 0.16, 0.14, '#FFFFFF', -4],
  ['left', 'TO THE MOON', 0.22, 0.32, 0.075, '#F6C85A', 0],
  ['right', 'КРИПТА', 0.4, 0.18, 0.12, '#6FD3FF', 3],
  ['right', 'JV', 0.78, 0.3, 0.11, '#FF8A3D', -8],
];

/** Moves the canvas's origin to the place of a graffito, skewed for a side wall, and returns the font size. */
function ontoWall(pen: CanvasContext, yard: YardWalls, [wall, , u, v, size]: Tag): number {
  const { bl, br, top, ground } = yard;
  if (wall === 'back') {
    pen.translate(bl + u * (br - bl), ground - v * (ground - top));
    return (br - bl) * size;
  }
  const { x, foot, tall, wide, inward } = getSideWallPoint(yard, wall, u);
  pen.transform(1 - 0.25 * u, (inward * 0.5 * top) / wide, 0, 1, x, foot - v * tall);
  return wide * size * 2.2 * (1.1 - 0.6 * u);
}

function graffito(pen: CanvasContext, yard: YardWalls, tag: Tag, lit: number): void {
  const [, phrase, u, , , colour, angle] = tag;
  const text = T(phrase);
  const alpha = 0.82 - 0.25 * lit;
  const paint = formatColour(parseHexColour(colour), alpha);
  pen.save();
  const size = ontoWall(pen, yard, tag);
  pen.rotate((angle * Math.PI) / 180);
  Object.assign(pen, {
    font: `${Math.round(size)}px ${getFontStack('spray')}`,
    textAlign: 'center',
    textBaseline: 'middle',
    lineJoin: 'round',
    lineWidth: Math.max(2, 0.08 * size),
    strokeStyle: formatColour([15, 12, 20], alpha),
    fillStyle: paint,
  } satisfies Partial<CanvasContext>);
  pen.strokeText(text, 0, 0);
  pen.fillText(text, 0, 0);

  const random = createSeededRandom(text.length * 97 + Math.floor(100 * u));
  for (let drip = 0; drip < 4; drip++) {
    const x = (random() - 0.5) * 0.8 * pen.measureText(text).width;
    const end = size * (0.48 + 0.5 * random());
    fillPath(pen, paint, createRectanglePath(x, x + Math.max(1, 0.035 * size), 0.28 * size, end));
    fillPath(pen, paint, createEllipsePath(x + 0.017 * size, end, 0.03 * size));
  }
  pen.restore();
}

export function drawGraffiti(pen: CanvasContext, yard: YardWalls, lit: number): void {
  for (const tag of YARD_TAGS) graffito(pen, yard, tag, lit);
}
