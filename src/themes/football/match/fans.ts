/** The fans in the stands: camera flashes, and after a goal the wave, fireworks and confetti. */
import type { Point3D } from '../../scene/projection';
import { createSeededRandom } from '../../scene/seeded-random';
import { addSparkRing, type SparkColours, type Fireworks, type Spark, stepSparks } from '../../scene/sparks';
import { randomBetween, pickRandom, type Random } from '../../stage/random';
import { type Camera, projectPoint } from '../camera';
import { LOWER_TIER, getSeat, UPPER_TIER } from '../stadium/site';
import type { Match, StepInput } from './match';

/** The position of a fan's head in the window, and the length of a metre there in pixels. */
export type FanHead = readonly [x: number, y: number, perMetre: number];

export interface Confetto {
  x: number;
  y: number;
  fall: number;
  drift: number;
  angle: number;
  turn: number;
  w: number;
  h: number;
  colour: string;
  life: number;
}

export interface Fans {
  flashes: { head: FanHead; life: number }[];
  /**
   * The position of the wave that runs through the stands, as a share of the window's width. Null if there is no wave.
   */
  wave: number | null;
  /** Seconds until each rocket bursts. */
  rockets: number[];
  sparks: Spark[];
  confetti: Confetto[];
}

/**
 * The camera, and the heads of the fans from whose places camera flashes come. `heads` is empty if fans are switched
 * off in the settings.
 */
export interface Stands {
  camera: Camera;
  heads: readonly FanHead[];
}

const FIREWORKS: Fireworks = { count: 44, most: 500, speed: [55, 115], gravity: 40 };
// oxfmt-ignore
const PAIRS: readonly [SparkColours, ...SparkColours[]] = [
  [[255, 225, 90], [255, 245, 200]],
  [[90, 200, 255], [230, 250, 255]],
  [[200, 250, 80], [245, 255, 220]],
  [[255, 90, 110], [255, 210, 220]],
];
const PAPERS = ['#C6F432', '#4FA3FF', '#FFFFFF', '#FFD34D', '#FF5C6C', '#5BEA9A'] as const;
const HEAD_HEIGHT = 1.05;

export const createFans = (): Fans => ({ flashes: [], wave: null, rockets: [], sparks: [], confetti: [] });

/**
 * Returns the position of a fan's head above a random seat. The seat is at most `reach` metres to the left or right of
 * the goal's middle.
 */
export function pickRandomSeat(random: Random, reach: number): Point3D {
  const tier = random() < 0.55 ? UPPER_TIER : LOWER_TIER;
  const [x, y, z] = getSeat(tier, Math.floor(random() * tier.rows), randomBetween(random, -reach, reach));
  return [x, y + HEAD_HEIGHT, z];
}

/**
 * Returns the heads of the fans from whose places camera flashes come. These are 1500 random fans, the same ones each
 * time, without those to the left or right of the window.
 */
export function listVisibleHeads(camera: Camera): FanHead[] {
  const random = createSeededRandom(1607);
  const all = Array.from({ length: 1500 }, () => projectPoint(camera, pickRandomSeat(random, 70)));
  return all.filter(([x]) => x > -4 && x < camera.width + 4);
}

export function startCelebration(fans: Fans, { width, height }: Camera, { random, power }: StepInput): void {
  const between = (low: number, high: number): number => randomBetween(random, low, high);
  fans.wave = -0.2;
  fans.rockets.push(0, 0.6, 1.2);
  for (let left = Math.round(70 * Math.min(1.3, power)); left > 0; left--) {
    const flight = {
      x: between(0, width),
      y: between(-0.3 * height, 0),
      fall: between(40, 90),
      drift: between(-20, 20),
    };
    const paper = { w: between(3, 6), h: between(5, 9), colour: pickRandom(random, PAPERS) };
    fans.confetti.push({ ...flight, ...paper, angle: between(0, 6), turn: between(-6, 6), life: between(5, 9) });
  }
}

/** Ends the celebration. The last confetti disappears within about a second. */
export function endCelebration(fans: Fans): void {
  fans.wave = null;
  fans.rockets = [];
  for (const piece of fans.confetti) piece.life /= 8;
}

function stepFlashes(fans: Fans, { celebration }: Match, crowd: readonly FanHead[], moment: StepInput): void {
  const { dt, mood, random } = moment;
  fans.flashes = fans.flashes.filter((flash) => (flash.life -= dt) > 0);
  const perSecond = celebration && !celebration.conceded ? 40 : mood === 'gold' ? 5 : mood === 'sun' ? 2.5 : 0;
  if (random() >= perSecond * dt) return;
  for (let left = celebration ? 3 : 1; left > 0; left--) {
    const head = crowd[Math.floor(random() * crowd.length)];
    if (!head) return;
    fans.flashes.push({ head, life: randomBetween(random, 0.08, 0.2) });
    moment.count('flashes');
  }
}

function stepFireworks(fans: Fans, { width, height }: Camera, { dt, random, count }: StepInput): void {
  const waiting = fans.rockets.map((wait) => wait - dt).filter((wait) => wait > 0);
  for (let due = fans.rockets.length - waiting.length; due > 0; due--) {
    const [x, y] = [randomBetween(random, 0.15, 0.85) * width, randomBetween(random, 0.04, 0.2) * height];
    addSparkRing(fans.sparks, FIREWORKS, random, x, y, pickRandom(random, PAIRS));
    count('bursts');
  }
  fans.rockets = waiting;
  fans.sparks = stepSparks(fans.sparks, FIREWORKS, dt);
}

export function stepFans(fans: Fans, match: Match, stands: Stands, moment: StepInput): void {
  const { dt } = moment;
  stepFlashes(fans, match, stands.heads, moment);
  if (fans.wave !== null && (fans.wave += 0.32 * dt) > 1.3) fans.wave = null;
  stepFireworks(fans, stands.camera, moment);
  for (const piece of fans.confetti) {
    piece.life -= dt;
    piece.y += piece.fall * dt;
    piece.x += (piece.drift + 18 * Math.sin(0.03 * piece.y)) * dt;
    piece.angle += piece.turn * dt;
  }
  fans.confetti = fans.confetti.filter(({ life, y }) => life > 0 && y < stands.camera.height + 20);
}
