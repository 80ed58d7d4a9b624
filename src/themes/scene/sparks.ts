/** Fireworks: rings of sparks that slow down, fall and go out. Each scene draws the sparks in its own way. */
import { randomBetween, type Random, type NumberRange, FULL_TURN } from '../stage/random';
import type { Rgb } from './colours';

/** The two colours of a ring's sparks at night, and the colour of the trails that they leave in a bright sky. */
export type SparkColours = readonly [base: Rgb, light: Rgb, smoke?: Rgb];

export interface Spark {
  x: number;
  y: number;
  vx: number;
  vy: number;
  /** How long the spark burns, and its current age, both in seconds. */
  life: number;
  age: number;
  colours: SparkColours;
  /** The spark's number in its ring, by which the two colours alternate. */
  index: number;
}

export interface Fireworks {
  /**
   * `count` is the number of sparks in a ring, and `most` is the limit for all rings together. Above this limit the
   * oldest sparks disappear.
   */
  count: number;
  most: number;
  speed: NumberRange;
  /** The downward acceleration, in pixels per second squared. */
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

/** Moves the sparks by `dt` seconds and returns those that still burn. */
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
