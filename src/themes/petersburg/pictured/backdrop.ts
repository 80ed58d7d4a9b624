/** Paints what shows through the transparent parts of the city's pictures: the sky, its stars and the river. */
import { createDownwardGradient, mixColours, formatColour, type Rgb } from '../../scene/colours';
import type { Point3D } from '../../scene/projection';
import { createSeededRandom } from '../../scene/seeded-random';
import { type CanvasContext, rgba, WHITE } from '../../stage/canvas';
import type { SceneData } from '../scene-data';
import type { Wall } from '../pictures';
import type { SkyColours } from '../drawn-city';
import { hasWater } from '../walls';
import { FAR_BANK, YARD } from './anchors';
import type { CityCamera } from './fit';

type Size = Pick<SceneData, 'width' | 'height'>;

/**
 * Walls without an entry here have no reference point of their own, so `getHorizon` falls back to
 * the camera's horizon for them. For the yard the line is the top edge of the back wall.
 */
const LINE_AT: Partial<Record<Wall, Point3D>> = {
  neva: FAR_BANK,
  bridge: FAR_BANK,
  spas: [0, 0, -66],
  yard: [0, YARD.height, YARD.back],
};

export function getHorizon(wall: Wall, cam: CityCamera): number {
  const point = LINE_AT[wall];
  return point ? cam.P(point)[1] : cam.horizon;
}

/** Paints the sky. Below `end` it keeps the colour of the horizon. */
export function paintSky(
  pen: CanvasContext,
  { width, height }: Size,
  [top, middle, low]: SkyColours,
  end: number,
): void {
  // The minimum of 20 keeps the gradient from collapsing or turning upside down when `end` is near
  // or above the window's top edge.
  pen.fillStyle = createDownwardGradient(
    pen,
    0,
    Math.max(20, end),
    [0, formatColour(top)],
    [0.62, formatColour(middle)],
    [1, formatColour(low)],
  );
  pen.fillRect(0, 0, width + 1, height + 1);
}

export function paintRiver(
  pen: CanvasContext,
  { width, height }: Size,
  sky: SkyColours,
  line: number,
  near: Rgb,
): void {
  // The far water starts from the sky's lowest colour, so its tint follows the sky it meets at
  // `line`.
  pen.fillStyle = createDownwardGradient(
    pen,
    line,
    height,
    [0, formatColour(mixColours(sky[2], '#1b2a40', 0.5))],
    [1, formatColour(near)],
  );
  pen.fillRect(0, line, width + 1, height + 1 - line);
}

function paintStars(pen: CanvasContext, { width, height }: Size, horizon: number): void {
  // The fixed seed puts the stars in the same places at every repaint. Each star takes its random
  // numbers in a fixed order, so an extra call would move the stars after it.
  const random = createSeededRandom(3);
  // With a horizon of 500 and a height of 800, stars reach down to 0.8 * 400 = 320 pixels.
  const depth = 0.8 * Math.max(10, Math.min(horizon, height / 2));
  const side = (): number => (random() < 0.2 ? 1.6 : 1);
  pen.fillStyle = rgba(WHITE, 0.55);
  for (let star = 0; star < 60; star++) pen.fillRect(random() * width, random() * depth, side(), side());
}

export function paintBackdrop(pen: CanvasContext, order: SceneData, horizon: number, cam: CityCamera): void {
  const { wall, sky, alt, white, weather } = order;
  // The sky fills the whole canvas, so it has to come before the stars and the river.
  paintSky(pen, order, sky, hasWater(wall) ? horizon : Math.max(horizon, cam.horizon));
  if (alt < -10 && !white && weather.cloud < 0.6) paintStars(pen, order, horizon);
  if (hasWater(wall)) paintRiver(pen, order, sky, horizon, mixColours(sky[0], '#05080f', 0.62));
}
