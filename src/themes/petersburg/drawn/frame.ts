/** What the drawn views share: the position of the panorama, the sky behind it, distant roofs, water and lamps. */
import { clamp } from '../../../foundation/helpers';
import { createDownwardGradient, parseHexColour, mixColours, formatColour } from '../../scene/colours';
import { createSeededRandom } from '../../scene/seeded-random';
import type { CanvasContext } from '../../stage/canvas';
import type { Panorama, DrawnCityInput } from '../drawn-city';
import { drawGlow, type HourLight, getSilhouetteColour, LAMPLIGHT, isLampTime } from './light';
import { fillPath } from './paint';
import { createRectanglePath, createFilledShape, createEllipsePath, type Shape } from './shapes';

export const PANORAMA_WIDTH = 1000;

/**
 * Returns how many pixels a unit of the skyline takes. The scale grows with the window's width, but leaves room above
 * the spires.
 */
export function getSkylineScale({ width, lines }: DrawnCityInput): number {
  return clamp(Math.min(width / 640, (lines.river - 40) / 340), 0.45, 1.3);
}

export function centrePanorama(setting: DrawnCityInput, horizon: number, k = getSkylineScale(setting)): Panorama {
  return { horizon, k, x0: (setting.width - PANORAMA_WIDTH * k) / 2 };
}

/**
 * Returns the y at which a street begins in the window: `lower` pixels below the river's line, but at least 180 pixels
 * from the top and at most `share` of the window's height (230 pixels in a low window). Small previews use the river's
 * line itself.
 */
export function getStreetHorizon({ lines, height, small }: DrawnCityInput, lower: number, share: number): number {
  return small ? lines.river : Math.round(clamp(lines.river + lower, 180, Math.max(230, share * height)));
}

/**
 * Draws the sky down to `horizon`, with stars in a dark night. `open` adds more and larger stars, for the view over the
 * river.
 */
export function drawSky(
  pen: CanvasContext,
  { sky, width, alt, white }: DrawnCityInput,
  horizon: number,
  seed: number,
  open = false,
): void {
  pen.fillStyle = createDownwardGradient(
    pen,
    0,
    horizon,
    [0, formatColour(sky[0])],
    [0.62, formatColour(sky[1])],
    [1, formatColour(sky[2])],
  );
  pen.fillRect(0, 0, width, horizon + 2);
  if (alt >= -10 || white) return;
  const random = createSeededRandom(seed);
  const size = (): number => (open && random() < 0.2 ? 1.6 : 1);
  const [count, band, alpha] = open ? [60, 0.7, 0.55] : [50, 0.6, 0.5];
  pen.fillStyle = formatColour([255, 255, 255], alpha);
  for (let star = 0; star < count; star++) pen.fillRect(random() * width, random() * band * horizon, size(), size());
}

export function createFarRoofs(seed: number, lowest: number, highest: number): Shape {
  const random = createSeededRandom(seed);
  const roofs: string[] = [];
  for (let x = -400; x < 1400; x += 30 + 50 * random()) {
    const high = lowest + (highest - lowest) * random();
    roofs.push(createRectanglePath(x, x + 40 + 70 * random(), 0, high));
    if (random() < 0.25) roofs.push(createRectanglePath(x + 14, x + 22, high, high + 12));
  }
  return createFilledShape('far', roofs.join(''));
}

export function drawWater(
  pen: CanvasContext,
  { sky, width, height }: DrawnCityInput,
  top: number,
  depth: number,
): void {
  pen.fillStyle = createDownwardGradient(
    pen,
    top,
    height,
    [0, formatColour(mixColours(sky[2], '#1b2a40', depth))],
    [1, formatColour(mixColours(sky[0], '#05080f', 0.6))],
  );
  pen.fillRect(0, top, width, height - top);
}

/** Draws the lit lamps along an embankment as dots, `every` pixels apart. Draws nothing by day. */
export function drawBankLamps(
  pen: CanvasContext,
  { width, lit }: DrawnCityInput,
  x0: number,
  lamps: Record<'y' | 'every' | 'radius' | 'alpha', number>,
): void {
  const { y, every, radius, alpha } = lamps;
  if (!isLampTime(lit)) return;
  for (let x = ((x0 % every) + every) % every; x < width; x += every)
    fillPath(pen, formatColour(LAMPLIGHT, alpha * lit), createEllipsePath(x, y, radius));
}

/**
 * Draws a street lamp that is `h` pixels tall and has `arms` lights. Of three or five lights, the middle one is the
 * highest.
 */
export function drawLantern(
  pen: CanvasContext,
  hour: HourLight,
  x: number,
  base: number,
  h: number,
  arms: 1 | 3 | 5,
): void {
  if (h <= 4) return;
  const { lit } = hour;
  const ink = formatColour(getSilhouetteColour(hour));
  const top = base - h;
  const iron = (left: number, right: number, from: number, to: number): void =>
    fillPath(pen, ink, createRectanglePath(left, right, from, to));
  iron(x - 0.02 * h, x + 0.02 * h, top, base);
  iron(x - 0.07 * h, x + 0.07 * h, base - 0.08 * h, base);
  if (arms > 1) iron(x - 0.18 * h - 0.7, x + 0.18 * h + 0.7, top + 0.06 * h, top + 0.078 * h);
  for (let arm = 0; arm < arms; arm++) {
    const at = arms > 1 ? x + (arm / (arms - 1) - 0.5) * 0.36 * h : x;
    const lamp = arm === (arms - 1) / 2 ? top - 0.08 * h : top;
    iron(at - 0.7, at + 0.7, lamp, top + 0.07 * h);
    if (isLampTime(lit)) drawGlow(pen, at, lamp - 0.04 * h, 0.3 * h, LAMPLIGHT, 0.55 * lit);
    fillPath(
      pen,
      isLampTime(lit) ? formatColour(parseHexColour('#ffe4aa'), 0.45 + 0.55 * lit) : ink,
      createEllipsePath(at, lamp - 0.04 * h, 0.035 * h, 0.05 * h),
    );
    iron(at - 0.04 * h, at + 0.04 * h, lamp - 0.1 * h, lamp - 0.08 * h);
  }
}
