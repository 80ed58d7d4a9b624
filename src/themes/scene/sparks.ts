/** Fireworks: rings of sparks that slow down, fall and go out. Each scene draws the sparks in its own way. */
import { randomBetween, type Random, type NumberRange, FULL_TURN } from '../stage/random';
import type { Rgb } from './colours';

/** `smoke` is the colour of the trail that a spark leaves in a bright sky. */
export type SparkColours = readonly [base: Rgb, light: Rgb, smoke?: Rgb];

export interface Spark {
  x: number;
  y: number;
  vx: number;
  vy: number;
  /** In seconds. */
  life: number;
  age: number;
  colours: SparkColours;
  /** The number of the spark in its ring. */
  index: number;
}

export interface Fireworks {
  /** The sparks in a ring, and the most at a time: when there are more, the oldest disappear. */
  count: number;
  most: number;
  speed: NumberRange;
  /** In pixels per second, each second. */
  gravity: number;
}

const DRAG = 0.985;

export function addSparkRing(
  sparks: Spark[],
  kind: Fireworks,
  random: Random,
  x: number,
  y: number,
  colours: SparkColours,
): void {
  for (let index = 0; index < kind.count; index++) {
    const angle = (index / kind.count) * FULL_TURN + randomBetween(random, -0.05, 0.05);
    const speed = randomBetween(random, ...kind.speed);
    const [vx, vy] = [Math.cos(angle) * speed, Math.sin(angle) * speed];
    sparks.push({ x, y, vx, vy, life: randomBetween(random, 1.1, 1.7), age: 0, colours, index });
  }
  sparks.splice(0, sparks.length - kind.most);
}

/** Moves the sparks and returns those that still burn. */
export function stepSparks(sparks: Spark[], { gravity }: Fireworks, dt: number): Spark[] {
  for (const spark of sparks) {
    spark.age += dt;
    spark.vx *= DRAG;
    spark.vy = (spark.vy + gravity * dt) * DRAG;
    spark.x += spark.vx * dt;
    spark.y += spark.vy * dt;
  }
  return sparks.filter(({ age, life }) => age < life);
}
