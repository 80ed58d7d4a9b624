/** Paints what is transparent in the pictures: the sky, its stars and the river. */
import { downward, mix, rgb, type Rgb } from '../../scene/colours';
import type { Point } from '../../scene/projection';
import { seeded } from '../../scene/seeded';
import { type Pen, rgba, WHITE } from '../../stage/brush';
import type { Order } from '../order';
import type { Wall } from '../pictures';
import type { Sky } from '../seam';
import { hasWater } from '../walls';
import { FAR_BANK, YARD } from './anchors';
import type { Camera } from './fit';

type Size = Pick<Order, 'width' | 'height'>;

const LINE_AT: Partial<Record<Wall, Point>> = {
  neva: FAR_BANK,
  bridge: FAR_BANK,
  spas: [0, 0, -66],
  yard: [0, YARD.height, YARD.back],
};

export function horizonOf(wall: Wall, cam: Camera): number {
  const point = LINE_AT[wall];
  return point ? cam.P(point)[1] : cam.horizon;
}

/** Paints the sky. Below `end` it keeps the colour of the horizon. */
export function paintSky(pen: Pen, { width, height }: Size, [top, middle, low]: Sky, end: number): void {
  pen.fillStyle = downward(pen, 0, Math.max(20, end), [0, rgb(top)], [0.62, rgb(middle)], [1, rgb(low)]);
  pen.fillRect(0, 0, width + 1, height + 1);
}

export function paintRiver(pen: Pen, { width, height }: Size, sky: Sky, line: number, near: Rgb): void {
  pen.fillStyle = downward(pen, line, height, [0, rgb(mix(sky[2], '#1b2a40', 0.5))], [1, rgb(near)]);
  pen.fillRect(0, line, width + 1, height + 1 - line);
}

function paintStars(pen: Pen, { width, height }: Size, horizon: number): void {
  const random = seeded(3);
  const depth = 0.8 * Math.max(10, Math.min(horizon, height / 2));
  const side = (): number => (random() < 0.2 ? 1.6 : 1);
  pen.fillStyle = rgba(WHITE, 0.55);
  for (let star = 0; star < 60; star++) pen.fillRect(random() * width, random() * depth, side(), side());
}

export function paintBackdrop(pen: Pen, order: Order, horizon: number, cam: Camera): void {
  const { wall, sky, alt, white, weather } = order;
  paintSky(pen, order, sky, hasWater(wall) ? horizon : Math.max(horizon, cam.horizon));
  if (alt < -10 && !white && weather.cloud < 0.6) paintStars(pen, order, horizon);
  if (hasWater(wall)) paintRiver(pen, order, sky, horizon, mix(sky[0], '#05080f', 0.62));
}
