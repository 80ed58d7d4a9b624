/**
 * The large snowflakes: they drift over the page, lie for a while on the tab bar and fade, or melt when they are
 * touched.
 */
import type { Mood } from '../../mood/moods';
import { keepMatching, isStormy, moveToward, type Air } from '../../sky/air';
import { randomBetween, FULL_TURN, type NumberRange } from '../../stage/random';
import { isOverGround } from '../../sky/page-outlines';
import type { WinterWeather } from '../winter-weather';

export type WinterAir = Air<WinterWeather>;

export interface Flake {
  state: 'falling' | 'lying' | 'melting';
  /**
   * The crystal's picture as a position in the list of pictures, from 0 (the first) to 1 (the end), because the list's
   * length may change. Null for a blurred round flake.
   */
  crystal: number | null;
  size: number;
  x: number;
  y: number;
  vx: number;
  vy: number;
  rot: number;
  spin: number;
  sway: number;
  swayRate: number;
  swayReach: number;
  /** How high the turning crystal looks when it is at its flattest, as a share of its full height. */
  tilt: number;
  /** The seconds until a lying flake begins to fade, and how many it had when it landed. */
  rest: number;
  rest0: number;
  alpha: number;
  /** The seconds since the flake began to melt, and how far its drop has run. */
  melt: number;
  run: number;
}

/** In seconds after a touch: the flake has become a drop, the drop begins to fade, the drop is gone. */
export const MELT_SECONDS = { drop: 0.55, fades: 1.05, gone: 1.45 };
const REACH = 28;

/**
 * The shortest and the longest time between two groups of new flakes, in seconds, for each mood. `splash` is for the
 * splash screen, and `quiet` for when the user has switched the weather off.
 */
const GAPS: Record<Mood | 'splash' | 'quiet', NumberRange> = {
  gold: [1.2, 2.4],
  sun: [2.2, 4.5],
  clouds: [0.5, 1.1],
  rain: [0.45, 1],
  storm: [0.2, 0.45],
  splash: [0.2, 0.5],
  quiet: [1.2, 2.6],
};

function newFlake(air: WinterAir, atOnce: boolean): Flake {
  const { random, wind, width, height, splash } = air;
  const between = (low: number, high: number): number => randomBetween(random, low, high);
  const crystal = random() < (isStormy(air) ? 0.08 : splash ? 0.45 : 0.3);
  const blownIn = !atOnce && Math.abs(wind) > 120 && random() < 0.7;
  const above: NumberRange = atOnce && !splash ? [-40, height / 2] : [-50, -12];
  return {
    state: 'falling',
    crystal: crystal ? random() : null,
    size: crystal ? between(6, 11.5) : between(1.8, 4.2),
    x: blownIn ? (wind > 0 ? -20 : width + 20) : between(-0.1, 1.1) * width - 0.5 * wind,
    y: blownIn ? between(0.05, 0.75) * height : between(...above),
    vx: 0,
    vy: between(22, 40),
    rot: between(0, FULL_TURN),
    spin: between(-0.9, 0.9),
    sway: between(0, FULL_TURN),
    swayRate: between(0.6, 1.4),
    swayReach: between(10, 28),
    tilt: between(0.6, 1),
    rest: 0,
    rest0: 0,
    alpha: 1,
    melt: 0,
    run: 0,
  };
}

/**
 * Adds up to `count` flakes, as long as the window isn't full of them. With `atOnce` they begin in the upper half of
 * the window instead of outside it, except during the splash screen. During the splash screen flakes are added even if
 * snow is switched off.
 */
export function addFlakes(flakes: Flake[], air: WinterAir, count: number, atOnce = false): void {
  if (!air.fallOn && !air.splash) return;
  const limit = Math.max(6, Math.round((10 + 48 * air.cur.snow) * air.animationFactor * (air.splash ? 1.3 : 1)));
  const most = Math.min(flakes.length + count, limit);
  while (flakes.length < most) flakes.push(newFlake(air, atOnce));
}

/**
 * Adds flakes if the time `due` has come, and returns the time for the next ones. If `due` is 0, no flakes are added,
 * but the next time is set.
 */
export function addFallingFlakes(flakes: Flake[], air: WinterAir, due: number, now: number): number {
  if (now < due) return due;
  if (due) addFlakes(flakes, air, air.splash ? 3 : isStormy(air) ? 6 : air.cur.snow > 0.5 ? 3 : 2);
  const gap = GAPS[air.splash ? 'splash' : air.weatherOn ? air.mood : 'quiet'];
  return now + (1000 * randomBetween(air.random, ...gap)) / Math.sqrt(air.animationFactor);
}

function fall(flake: Flake, air: WinterAir, dt: number): boolean {
  const { random, ground, wind, cur } = air;
  const soft = flake.crystal === null;
  flake.sway += flake.swayRate * dt;
  const swaying = Math.cos(flake.sway) * flake.swayReach * (1 - 0.7 * cur.storm);
  flake.vy = moveToward(flake.vy, (16 + flake.size * (soft ? 5 : 2.2)) * (1 + 1.8 * cur.storm), 1.5 * dt);
  flake.vx = moveToward(flake.vx, wind * (soft ? 1 : 0.8) + swaying, 1.4 * dt);
  flake.x += flake.vx * dt;
  flake.y += flake.vy * dt;
  flake.rot += (flake.spin + 0.4 * Math.sin(flake.sway)) * dt;
  // The flake must be going down: one that was just blown up is still near the ground.
  const down = flake.vy > 0 && flake.y >= ground - 0.2 * flake.size && isOverGround(air, flake.x);
  if (down && !air.splash && cur.storm < 0.5) {
    const rest = randomBetween(random, 3, 7);
    Object.assign(flake, {
      state: 'lying',
      rest,
      rest0: rest,
      y: ground - flake.size * randomBetween(random, 0.1, 0.25),
    });
  }
  return flake.y <= air.height + 40 && flake.x >= -60 && flake.x <= air.width + 60;
}

function lie(flake: Flake, { random, gust }: WinterAir, dt: number): boolean {
  flake.rest -= dt;
  if (Math.abs(gust) > 140 && random() < 1.4 * dt)
    Object.assign(flake, { state: 'falling', vx: 1.1 * gust, vy: -randomBetween(random, 20, 70) });
  else if (flake.rest < 0) flake.alpha -= dt / 1.6;
  return flake.alpha > 0;
}

function melt(flake: Flake, dt: number): boolean {
  flake.melt += dt;
  if (flake.melt >= MELT_SECONDS.drop) {
    flake.vy += 520 * dt;
    flake.run += 0.35 * flake.vy * dt;
  }
  return flake.melt <= MELT_SECONDS.gone;
}

/** Moves all flakes by `dt` seconds, and returns how many of them landed in that time. */
export function stepFlakes(flakes: Flake[], air: WinterAir, dt: number): number {
  const falling = flakes.filter(({ state }) => state === 'falling');
  keepMatching(flakes, (flake) => {
    if (flake.state === 'melting') return melt(flake, dt);
    return flake.state === 'lying' ? lie(flake, air, dt) : fall(flake, air, dt);
  });
  return falling.filter(({ state }) => state === 'lying').length;
}

/** Melts the flake that is nearest to a touch, if one is near enough, and returns it. */
export function meltNearest(flakes: readonly Flake[], x: number, y: number): Flake | null {
  const distance = (flake: Flake): number => Math.hypot(flake.x - x, flake.y - y);
  const [nearest] = flakes
    .filter((flake) => flake.state !== 'melting' && distance(flake) < REACH)
    .toSorted((one, other) => distance(one) - distance(other));
  return nearest ? Object.assign(nearest, { state: 'melting', vy: 0, alpha: 1 }) : null;
}

/** Whether the flake needs new frames: it falls, melts, has just landed or fades. */
export const isFlakeMoving = ({ state, rest, rest0 }: Flake): boolean =>
  state !== 'lying' || rest < 0 || rest0 - rest < 1;
