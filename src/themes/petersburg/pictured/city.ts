/**
 * Paints the city from its pictures: blends day and night, tints them by hour and mood, and adds lamplight and
 * graffiti.
 */
import { clamp } from '../../../foundation/helpers';
import type { DrawableImage, PictureSource } from '../../scene/picture-cache';
import {
  createFadingStops,
  fillGlow,
  type CanvasContext,
  drawAt,
  rgba,
  drawAsLight,
  type ColourStop,
  addColourStops,
} from '../../stage/canvas';
import type { SceneData } from '../scene-data';
import type { Wall } from '../pictures';
import { getPicturesInLight } from '../picture-supply';
import { LAMP_HEADS } from './anchors';
import type { CityCamera } from './fit';
import { drawPicturedGraffiti } from './graffiti';
import { fadeSpires } from './mist';

/** Where in the window a picture is drawn. */
type Spread = Pick<CityCamera['img'], 'x' | 'y' | 'w' | 'h'>;
type Tint = readonly [rgb: string, alpha: number];

/**
 * Returns the colour and opacity of the haze over the city in light mode. The haze is thinner at night, or the city
 * would look chalky under a black sky.
 */
export const getLightModeHaze = (lit: number): Tint => ['239, 232, 216', 0.38 * (1 - 0.8 * lit)];

/** The height of the ground on which the lamps cast light, in metres. In the other views the lamps light no ground. */
const GROUND: Partial<Record<Wall, number>> = { yard: 0, nevsky: 0.15, palace: 0, spas: 2.6 };
const POOL_METRES = 7;
/**
 * The z of the farthest lamp that may be lit. Lamps farther away would shine through the Admiralty at the end of the
 * avenue.
 */
const LAST_LAMP = -418;

export function drawCityPicture(
  pen: CanvasContext,
  { x, y, w, h }: Spread,
  picture: DrawableImage | null,
  alpha = 1,
): void {
  if (!picture) return;
  pen.globalAlpha = alpha;
  pen.drawImage(picture, x, y, w, h);
  pen.globalAlpha = 1;
}

function tints({ alt, light, lit, weather: { dark, gold, sun } }: SceneData): Tint[] {
  const dusk = Math.max(0, 1 - Math.abs(alt - 1) / 8);
  const all: Tint[] = [
    ['255, 150, 90', 0.12 * dusk * (1 - dark)],
    gold > 0.05 ? ['255, 190, 90', 0.12 * gold] : ['255, 214, 150', 0.06 * sun],
    ['18, 26, 40', 0.42 * dark],
  ];
  if (light) all.push(getLightModeHaze(lit));
  return all.filter(([, alpha]) => alpha > 0);
}

function addLight(pen: CanvasContext, width: number, top: number, bottom: number, stops: ColourStop[]): void {
  drawAsLight(pen, false, () => {
    pen.fillStyle = addColourStops(pen.createLinearGradient(0, top, 0, bottom), stops);
    pen.fillRect(0, top, width, bottom - top);
  });
}

function lightLamps(pen: CanvasContext, { wall, lit, width, height }: SceneData, { P }: CityCamera): void {
  const lamps = LAMP_HEADS[wall].filter(([, , z]) => z >= LAST_LAMP);
  const ground = GROUND[wall];
  for (const [x, , z] of ground === undefined ? [] : lamps) {
    const at = (aside: number, nearer: number) => P([x + aside, ground ?? 0, z + nearer]);
    const [left, top] = at(0, 0);
    const across = Math.abs(at(POOL_METRES, 0)[0] - left);
    const deep = Math.max(1, Math.abs(at(0, POOL_METRES)[1] - top));
    if (top < 0 || top > height + deep || across < 1) continue;
    drawAt(
      pen,
      left,
      top,
      0,
      () => fillGlow(pen, 0, 0, 0, across, createFadingStops('255, 196, 120', 0.32 * lit)),
      1,
      deep / across,
    );
  }
  const alpha = (wall === 'neva' ? 0.35 : 0.5) * lit;
  for (const [x, y, perMetre] of lamps.map(P)) {
    if (x < -60 || x > width + 60 || y < -60 || y > height + 60) continue;
    fillGlow(pen, x, y, 0, clamp(2.2 * perMetre, 2.5, 60), [
      [0, '255, 220, 160', alpha],
      [0.3, '255, 200, 130', 0.35 * alpha],
      [1, '255, 200, 130', 0],
    ]);
  }
}

/** Tints what is on a canvas by the hour, the weather and light or dark mode. */
export function tintCity(pen: CanvasContext, order: SceneData): void {
  pen.globalCompositeOperation = 'source-atop';
  for (const each of tints(order)) {
    pen.fillStyle = rgba(...each);
    pen.fillRect(0, 0, order.width + 1, order.height + 1);
  }
  pen.globalCompositeOperation = 'source-over';
}

/**
 * Paints the picture `name` in the light of the hour and the weather. The canvas has to be empty, because everything on
 * it is tinted.
 */
export function paintInLight(
  pen: CanvasContext,
  name: string,
  order: SceneData,
  place: Spread,
  pictures: PictureSource,
): void {
  for (const [picture, alpha] of getPicturesInLight(name, order))
    drawCityPicture(pen, place, pictures.get(picture), alpha);
  tintCity(pen, order);
}

export function paintCity(pen: CanvasContext, order: SceneData, cam: CityCamera, pictures: PictureSource): void {
  const { wall, lit, width, height, weather } = order;
  paintInLight(pen, wall, order, cam.img, pictures);

  const sunshine = Math.max(weather.sun, weather.gold) * (1 - lit);
  if (wall === 'yard' && sunshine > 0 && lit < 0.6) {
    addLight(pen, width, 0, 0.85 * height, [
      [0, '255, 214, 140', 0.26 * sunshine],
      [0.55, '255, 200, 120', 0.1 * sunshine],
      [1, '255, 200, 120', 0],
    ]);
  }
  if (wall === 'palace' && lit > 0.05) {
    addLight(pen, width, cam.horizon, height, [
      [0, '255, 190, 120', 0.16 * lit],
      [0.3, '120, 110, 120', 0.12 * lit],
      [1, '60, 70, 95', 0.1 * lit],
    ]);
  }
  if (wall === 'yard' && order.graffiti) drawPicturedGraffiti(pen, cam, lit);
  if (lit > 0.05) drawAsLight(pen, order.light, () => lightLamps(pen, order, cam));
  fadeSpires(pen, order);
}
