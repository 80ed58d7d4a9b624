/**
 * The state of everything that moves in the city, and functions that add a gull, a ship, fireworks or a shot of the
 * noon gun.
 */
import { parseHexColour } from '../../scene/colours';
import { addSparkRing, type SparkColours, type Fireworks, type Spark } from '../../scene/sparks';
import { randomBetween, pickRandom, type Random } from '../../stage/random';
import { type CityWeather, getCityWeather } from '../city-weather';
import type { Wall } from '../pictures';
import { isRiverView } from '../walls';

/** The wallpaper and the window in which things move, and how strongly they are animated. */
export interface CityPlace {
  wall: Wall;
  width: number;
  height: number;
  horizon: number;
  /** The factor of the animation's strength; 0 for "soft" and with animation off. */
  power: number;
}

export interface Gull {
  x: number;
  y: number;
  /** The speed in pixels per second; negative if the gull flies to the left. */
  v: number;
  size: number;
  wing: number;
  bob: number;
}

export interface CityLife {
  random: Random;
  cur: CityWeather;
  /** `x` is in pixels, `y` is a share of the sky's height, and `v` is the speed in pixels per second. */
  clouds: { x: number; y: number; scale: number; v: number }[];
  gulls: Gull[];
  drops: { x: number; y: number; v: number; length: number }[];
  sparks: Spark[];
  ship: { x: number } | null;
  tram: { x: number; direction: number; v: number; lane: number } | null;
  /** The cars of the drawn avenue. `place` runs from 0, far away, to 1; with a positive `v` a car comes nearer. */
  cars: { place: number; v: number; lane: number }[];
  /** The age of the gun's smoke in seconds; null when there is none. */
  smoke: number | null;
  flash: number;
  boltSeed: number;
  /**
   * How far the bridge is raised, from 0 to 1. If this is null, the bridge is next shown in its scheduled position at
   * once, without moving there.
   */
  bridge: number | null;
  /**
   * The earliest time at which the next gull, fireworks, ship and river tram appear, in milliseconds; null when none is
   * planned.
   */
  next: { gull: number | null; salvo: number | null; ship: number; tram: number };
  stats: Record<'gulls' | 'bursts' | 'ships' | 'cannon', number>;
}

export const SALUTE: Fireworks = { count: 46, most: 600, speed: [60, 120], gravity: 60 };

const colours = (base: string, light: string, smoke: string): SparkColours => [
  parseHexColour(base),
  parseHexColour(light),
  parseHexColour(smoke),
];
const COLOURS = [
  colours('#ffd25a', '#fff0c8', '#e08a00'),
  colours('#ff505a', '#ffbebe', '#e0202f'),
  colours('#78e6d2', '#e6fffa', '#00857a'),
  colours('#ffffff', '#ffe6a0', '#7a3fc0'),
] as const;

export function createCityLife(random: Random): CityLife {
  return {
    random,
    cur: getCityWeather('clouds'),
    clouds: [],
    gulls: [],
    drops: [],
    sparks: [],
    ship: null,
    tram: null,
    cars: [],
    smoke: null,
    flash: 0,
    boltSeed: 1,
    bridge: null,
    next: { gull: null, salvo: null, ship: 0, tram: 0 },
    stats: { gulls: 0, bursts: 0, ships: 0, cannon: 0 },
  };
}

export function launchFireworks({ random, sparks, stats }: CityLife, { width, horizon }: CityPlace): void {
  const [x, y] = [randomBetween(random, 0.15, 0.85) * width, randomBetween(random, 0.65, 0.85) * horizon];
  addSparkRing(sparks, SALUTE, random, x, y, pickRandom(random, COLOURS));
  stats.bursts++;
}

export function sendGull({ random, gulls, stats }: CityLife, { width, height, horizon }: CityPlace): void {
  const between = (low: number, high: number): number => randomBetween(random, low, high);
  const [x, direction] = random() < 0.5 ? [-30, 1] : [width + 30, -1];
  // Gulls fly above the roofs and below the page's text.
  const y = between(0.6, 0.86) * Math.max(horizon, 0.3 * height);
  gulls.push({ x, y, v: direction * between(38, 70), size: between(5, 9), wing: between(0, 6), bob: between(0, 6) });
  stats.gulls++;
}

export function fireGun(world: CityLife, { wall }: CityPlace): void {
  if (!isRiverView(wall)) return;
  world.smoke = 0;
  world.flash = Math.max(world.flash, 0.25);
  world.stats.cannon++;
}

export function launchShip(world: CityLife, { wall }: Pick<CityPlace, 'wall'>): void {
  if (world.ship || !isRiverView(wall)) return;
  world.ship = { x: -80 };
  world.stats.ships++;
}

/** Removes gulls, rain, fireworks, smoke and lightning, which would look frozen in a still picture. */
export function removeMovingThings(world: CityLife): void {
  Object.assign(world, { gulls: [], drops: [], sparks: [], smoke: null, flash: 0 });
}
