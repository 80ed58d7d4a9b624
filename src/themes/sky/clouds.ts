/**
 * The positions of the clouds: a row at the top of the window, and three lower ones that are drawn only in dark
 * weather.
 */
import type { Air } from './air';
import { randomBetween, type Random, type NumberRange } from '../stage/random';

export interface Cloud {
  x: number;
  /** The distance from the top: in pixels for a high cloud, as a share of the window's height for a low one. */
  y: number;
  scale: number;
  speed: number;
  /** The index of the cloud's picture in the lists of `CloudPictures`. */
  shape: number;
  low: boolean;
  alpha: number;
}

export const CLOUD = { width: 420, height: 180, shapes: 3 };

export function createClouds(random: Random, width: number, highSpeed: NumberRange): Cloud[] {
  const band = (
    count: number,
    low: boolean,
    y: NumberRange,
    scale: NumberRange,
    speed: NumberRange,
    alpha: NumberRange,
  ): Cloud[] =>
    Array.from({ length: count }, (_, at) => ({
      x: randomBetween(random, -200, width),
      y: randomBetween(random, ...y),
      scale: randomBetween(random, ...scale),
      speed: randomBetween(random, ...speed),
      shape: at % CLOUD.shapes,
      low,
      alpha: randomBetween(random, ...alpha),
    }));
  return [
    ...band(Math.max(5, Math.round(width / 110)), false, [-70, 10], [0.55, 1.15], highSpeed, [0.7, 1]),
    ...band(3, true, [0.18, 0.55], [0.9, 1.5], [3, 7], [0.45, 0.8]),
  ];
}

/**
 * Moves the clouds by their own speed plus `share` of the wind's speed; low clouds move at 60 % of that. A cloud that
 * leaves the window on one side comes back on the other.
 */
export function driftClouds(clouds: Cloud[], { wind, width }: Air, share: number, dt: number): void {
  for (const cloud of clouds) {
    const own = CLOUD.width * cloud.scale;
    cloud.x += (cloud.speed + share * wind) * dt * (cloud.low ? 0.6 : 1);
    if (cloud.x > width + 40) cloud.x = -own - 20;
    else if (cloud.x < -own - 60) cloud.x = width + 20;
  }
}
