/**
 * For tests: creates the `Air` of a phone's window without wind, with random numbers that are the same in every run.
 */
import type { Air, SeasonWeather } from './air';
import { createXorshiftRandom } from '../stage/random';

export function createStillAir<Own extends SeasonWeather>(cur: Own, changes: Partial<Air<Own>> = {}): Air<Own> {
  const outlines = {
    width: 390,
    height: 800,
    ground: 742,
    gx0: 8,
    gx1: 382,
    top: 0,
    sky: 60,
    skyEnd: 390,
    horizon: 300,
    motif: 328,
  };
  const settings = { animationFactor: 1, splash: false, weatherOn: true, fallOn: true };
  return {
    ...outlines,
    ...settings,
    random: createXorshiftRandom(24),
    cur,
    mood: 'clouds',
    windDirection: 1,
    wind: 0,
    gust: 0,
    ...changes,
  };
}

/**
 * Simulates `seconds` seconds of an animation at 30 frames per second, by calling `step` once for each frame. Stops
 * early when `step` returns true.
 */
export function runSteps(seconds: number, step: (dt: number, now: number) => unknown, from = 1000): void {
  for (let frame = 1; frame <= 30 * seconds; frame++) if (step(1 / 30, from + (1000 * frame) / 30) === true) return;
}
