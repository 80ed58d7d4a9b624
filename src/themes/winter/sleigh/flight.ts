/** Santa's flight along the top bar: its path, its trail of stardust, and the gifts that fall from the sleigh. */
import { clamp } from '../../../foundation/helpers';
import { keepMatching, type Air } from '../../sky/air';
import { randomBetween, pickRandom, FULL_TURN, type Random } from '../../stage/random';
import { addSparks, stepSpeck, type Spark, type Speck } from '../snow/sparks';

export interface Flight {
  /** When the flight starts and how long it takes, in milliseconds. */
  t0: number;
  dur: number;
  /** 1 to the right, −1 to the left. */
  dir: number;
  width: number;
  height: number;
  /** The sleigh's left edge at the start and at the end, its top at the start, and how far it moves up and down. */
  x0: number;
  x1: number;
  y0: number;
  wave: number;
  /** The moment at which the next gift falls. */
  nextGift: number;
  tapped: boolean;
}

export interface Gift extends Omit<Speck, 'radius'> {
  rot: number;
  spin: number;
  size: number;
  /**
   * The colours of the box and the ribbon, for a gift drawn with simple shapes. `picture` is the index of the gift's
   * picture on the sprite sheet, which is used once the sheet is loaded.
   */
  wrap: readonly [box: string, ribbon: string];
  picture: number;
}

/** What a flight leaves behind in the air. */
export interface FlightTrail {
  gifts: Gift[];
  sparks: Spark[];
}

/** The height of the sleigh's picture before it is scaled. */
export const SLEIGH_HEIGHT = 128;
const MOST_SPARKS = 160;

const WRAPS = [
  ['#E8434F', '#F6C744'],
  ['#3FB27F', '#FFFFFF'],
  ['#4C8DF6', '#F6C744'],
  ['#B36CF0', '#FFE28A'],
  ['#F6C744', '#E8434F'],
] as const;

export function createFlight({ random, width, height, top, sky }: Air, pictureWidth: number, now: number): Flight {
  const dir = pickRandom(random, [1, -1]);
  const scale = clamp(width / 980, 0.48, 0.8);
  const [left, right] = [-pictureWidth * scale - 20, width + 20];
  return {
    t0: now,
    dur: randomBetween(random, 7500, 9500) * clamp(width / 700, 0.75, 1.3),
    dir,
    width: pictureWidth * scale,
    height: SLEIGH_HEIGHT * scale,
    x0: dir > 0 ? left : right,
    x1: dir > 0 ? right : left,
    y0: top + Math.max(4, sky - 0.45 * SLEIGH_HEIGHT * scale) + randomBetween(random, 0, Math.min(40, 0.05 * height)),
    wave: randomBetween(random, 10, 22),
    nextGift: now + 1400,
    tapped: false,
  };
}

/** Returns the position of the sleigh's upper left corner at the time `now`. */
export function getSleighPosition({ t0, dur, x0, x1, y0, wave }: Flight, now: number): { x: number; y: number } {
  const way = (now - t0) / dur;
  return { x: x0 + (x1 - x0) * way, y: y0 + Math.sin(FULL_TURN * way) * wave - 18 * way };
}

function newGift(random: Random, dir: number, x: number, y: number): Gift {
  const between = (low: number, high: number): number => randomBetween(random, low, high);
  const fall = { x, y, vx: -dir * between(5, 30), vy: between(-30, 10), life: between(0.7, 1.15), age: 0 };
  const look = {
    size: between(10, 15),
    wrap: pickRandom<Gift['wrap']>(random, WRAPS),
    picture: Math.floor(between(0, 5)),
  };
  return { ...fall, ...look, rot: between(-0.4, 0.4), spin: between(-3, 3) };
}

function stardust(random: Random, dir: number, x: number, y: number): Spark {
  const between = (low: number, high: number): number => randomBetween(random, low, high);
  return {
    x: x + between(-4, 4),
    y: y + between(-6, 6),
    vx: -dir * between(10, 40),
    vy: between(-8, 14),
    radius: between(0.8, 1.8),
    life: between(0.6, 1.1),
    age: 0,
    colour: pickRandom(random, ['#FFE28A', '#FFFFFF', '#FFD166', '#BFE3FF']),
    gravity: 30,
    star: random() < 0.3,
  };
}

/**
 * Adds the stardust behind the sleigh and, when the next one is due, a falling gift. Returns false once the flight is
 * over.
 */
export function stepFlight(flight: Flight, { gifts, sparks }: FlightTrail, random: Random, now: number): boolean {
  if (now >= flight.t0 + flight.dur) return false;
  const { dir, width, height } = flight;
  const { x, y } = getSleighPosition(flight, now);
  const fromRear = (share: number): number => x + width * (dir > 0 ? share : 1 - share);
  const dust = (): Spark => stardust(random, dir, fromRear(0.04), y + 0.72 * height);
  if (sparks.length < MOST_SPARKS) sparks.push(dust(), dust());
  if (now > flight.nextGift) {
    flight.nextGift += randomBetween(random, 1600, 2600);
    gifts.push(newGift(random, dir, fromRear(0.2), y + 0.3 * height));
  }
  return true;
}

/**
 * Throws four gifts out of the sleigh if `press` is the first tap that hits it during this flight. Returns whether it
 * is.
 */
export function tapSleigh(
  flight: Flight,
  wake: FlightTrail,
  random: Random,
  press: [number, number],
  now: number,
): boolean {
  const { dir, width, height } = flight;
  const { x, y } = getSleighPosition(flight, now);
  const [across, down] = [press[0] - x, press[1] - y];
  if (flight.tapped || across <= 0 || across >= width || down <= 0 || down >= height) return false;
  flight.tapped = true;
  for (let made = 0; made < 4; made++)
    wake.gifts.push(newGift(random, dir, x + width * randomBetween(random, 0.2, 0.6), y + 0.3 * height));
  addSparks(wake.sparks, random, ...press, '#FFD166', 18);
  return true;
}

/**
 * Moves the falling gifts by `dt` seconds. Each one bursts into sparks after about a second, so that it doesn't fall
 * far down the page.
 */
export function stepGifts({ gifts, sparks }: FlightTrail, random: Random, dt: number): void {
  keepMatching(gifts, (gift) => {
    gift.rot += gift.spin * dt;
    if (stepSpeck(gift, 260, dt)) return true;
    addSparks(sparks, random, gift.x, gift.y, gift.wrap[0], 14);
    return false;
  });
}
