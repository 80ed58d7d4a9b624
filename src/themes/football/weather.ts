/** The weather of a bad day: rain and its splashes on the grass, lightning, and flickering floodlights. */
import { clamp } from '../../foundation/helpers';
import type { Mood } from '../mood/moods';
import { randomBetween } from '../stage/random';
import { type Camera, projectPoint } from './camera';
import type { StepInput } from './match/match';

/** The strength of each part of the weather, from 0 to 1. `hype` is how excited the fans are. */
export type StadiumWeather = Record<'rain' | 'dark' | 'storm' | 'hype', number>;

/**
 * The limits in the steps below depend on these values: splashes need a `rain` above 0.3 and
 * lightning a `storm` above 0.5, so `rain` brings splashes without lightning.
 */
export const WEATHER_BY_MOOD: Record<Mood, Readonly<StadiumWeather>> = {
  gold: { rain: 0, dark: 0, storm: 0, hype: 1 },
  sun: { rain: 0, dark: 0, storm: 0, hype: 0.7 },
  clouds: { rain: 0, dark: 0, storm: 0, hype: 0.3 },
  rain: { rain: 0.55, dark: 0.45, storm: 0, hype: 0.15 },
  storm: { rain: 1, dark: 0.8, storm: 1, hype: 0.05 },
};

export interface Downpour {
  drops: { x: number; y: number; speed: number; length: number }[];
  splashes: { x: number; y: number; perMetre: number; age: number }[];
  /** The brightness of the lightning, and how much the floodlights flicker, each from 0 to 1. */
  flash: number;
  flicker: number;
  /**
   * When lightning last struck and when it strikes next, in milliseconds. `nextStrike` is null if there is no
   * thunderstorm.
   */
  struckAt: number;
  nextStrike: number | null;
}

export const SPLASH_LIFE = 0.45;
const MOST_SPLASHES = 120;

export const createDownpour = (): Downpour => ({
  drops: [],
  splashes: [],
  flash: 0,
  flicker: 0,
  struckAt: 0,
  nextStrike: null,
});

function stepDrops(
  { drops }: Downpour,
  { rain, storm }: StadiumWeather,
  { width, height }: Camera,
  moment: StepInput,
): void {
  const { dt, power } = moment;
  const between = (low: number, high: number): number => randomBetween(moment.random, low, high);
  // At a width of 400 with full rain, a `power` of 1 gives 160 drops. The clamp keeps the number
  // between 80 and 224.
  const wanted = Math.round((rain * 160 * clamp(power, 0.5, 1.4) * width) / 400);
  // Cuts the surplus from the end and does nothing if there are too few drops. Without rain
  // `wanted` is 0, which empties the list.
  drops.splice(wanted);
  while (drops.length < wanted)
    drops.push({
      x: between(-40, width),
      y: between(-height, height),
      speed: between(700, 1000),
      length: between(14, 28),
    });
  const wind = 60 + 120 * storm;
  for (const drop of drops) {
    drop.y += drop.speed * dt;
    drop.x += (wind / 4) * dt;
    // A drop that has left at the bottom is used again above the top edge, at a new x, so the
    // number of drops stays as wanted.
    if (drop.y > height) [drop.x, drop.y] = [between(-40, width), between(-60, -10)];
  }
}

function stepLightning(sky: Downpour, { storm }: StadiumWeather, { dt, now, power, random, count }: StepInput): void {
  // Stands before the early return, so that a flash still fades after the storm has ended.
  sky.flash = Math.max(0, sky.flash - 2.2 * dt);
  if (storm <= 0.5) {
    // Forgets the planned strike. Otherwise the next storm could begin with a time long past and
    // strike at once.
    sky.nextStrike = null;
    sky.flicker = 0;
    return;
  }
  // A new flicker starts with a chance of 1.5 * `dt`; otherwise the old one decays. The inner
  // maximum keeps a long step, with `dt` above 0.125, from making it negative.
  sky.flicker = random() < 1.5 * dt ? randomBetween(random, 0.3, 0.7) : sky.flicker * Math.max(0, 1 - 8 * dt);
  sky.nextStrike ??= now + randomBetween(random, 2500, 6000);
  if (now < sky.nextStrike) return;
  sky.flash = 1;
  sky.struckAt = now;
  // Counts from `now`, so a long pause brings one strike and not a series. A `power` of 4 halves
  // the wait, and values below 0.5 count as 0.5, which also avoids a division by zero.
  sky.nextStrike = now + randomBetween(random, 4000, 9000) / Math.sqrt(Math.max(0.5, power));
  count('bolts');
}

function stepSplashes(
  sky: Downpour,
  { rain, storm }: StadiumWeather,
  camera: Camera,
  { dt, power, random }: StepInput,
): void {
  const expected = rain > 0.3 ? (rain * (14 + 26 * storm) * Math.min(1.4, power) * dt * camera.width) / 400 : 0;
  // Ages the splashes in place while it filters out those whose life is over.
  const splashes = sky.splashes.filter((splash) => (splash.age += dt) < SPLASH_LIFE);
  // Adding a random fraction before rounding down keeps the average right: an expected 0.4 gives
  // one splash in about 40% of the steps and none in the others.
  for (let left = Math.floor(expected + random()); left > 0; left--) {
    const [x, y, perMetre] = projectPoint(camera, [randomBetween(random, -30, 30), 0, randomBetween(random, 4, 40)]);
    if (y > camera.gy && y < camera.height && x > 0 && x < camera.width) splashes.push({ x, y, perMetre, age: 0 });
  }
  // New splashes are added at the end, so the oldest are dropped first.
  sky.splashes = splashes.slice(-MOST_SPLASHES);
}

export function stepDownpour(sky: Downpour, weather: StadiumWeather, camera: Camera, moment: StepInput): void {
  stepDrops(sky, weather, camera, moment);
  stepLightning(sky, weather, moment);
  stepSplashes(sky, weather, camera, moment);
}
