/**
 * Creates and moves falling petals and rising specks of light. The caller passes the source of random numbers, so that
 * tests can repeat a result.
 */
import { clamp } from '../../foundation/helpers';
import type { WindowPoint } from '../sky/page-outlines';
import { randomBetween, type Random, FULL_TURN } from '../stage/random';

export interface ParticleAir {
  width: number;
  height: number;
  /** The gust of wind that starts where the user touches the page, or null. Its strength falls from 1 to 0. */
  gust: { x: number; y: number; strength: number } | null;
  random: Random;
  sun: WindowPoint;
}

/** The square of the distance in pixels up to which a gust moves petals. */
const REACH = 22_000;

export function getParticleCount({ width, height }: ParticleAir): number {
  return clamp(Math.round((width * height) / 42_000), 12, 34);
}

export function stepGust(air: ParticleAir, dt: number): void {
  if (!air.gust) return;
  air.gust.strength -= 1.6 * dt;
  if (air.gust.strength <= 0) air.gust = null;
}

export function createPetal({ width, height, random }: ParticleAir, from: 'anywhere' | 'edge') {
  return {
    x: randomBetween(random, -40, width + 40),
    y: from === 'edge' ? randomBetween(random, -0.2 * height, -10) : randomBetween(random, -20, height),
    size: randomBetween(random, 5, 10),
    fall: randomBetween(random, 18, 34),
    drift: randomBetween(random, 8, 22),
    phase: randomBetween(random, 0, FULL_TURN),
    sway: randomBetween(random, 0.6, 1.4),
    angle: randomBetween(random, 0, FULL_TURN),
    spin: randomBetween(random, -1.2, 1.2),
    /**
     * The angle in radians by which the petal has turned about its long axis, so that its front or its back is visible.
     */
    flip: randomBetween(random, 0, FULL_TURN),
    flipRate: randomBetween(random, 1.2, 2.6),
  };
}
export type Petal = ReturnType<typeof createPetal>;

function blowAway(petal: Petal, { gust, random }: ParticleAir, dt: number): void {
  if (!gust) return;
  const [dx, dy] = [petal.x - gust.x, petal.y - gust.y];
  const distance = Math.hypot(dx, dy) || 1;
  if (distance ** 2 >= REACH) return;
  const push = gust.strength * (1 - distance ** 2 / REACH) * 420 * dt;
  petal.x += (dx / distance) * push;
  petal.y += (dy / distance - 0.3) * push;
  petal.spin += randomBetween(random, -0.3, 0.3);
}

/**
 * Moves a petal by `dt` seconds; `t` is the current time in seconds. A petal that has left the window starts again
 * above it.
 */
export function stepPetal(petal: Petal, air: ParticleAir, dt: number, t: number): void {
  const wind = 10 * Math.sin(0.25 * t + 0.3 * petal.phase);
  petal.x += (petal.drift + wind + 14 * Math.sin(t * petal.sway + petal.phase)) * dt;
  petal.y += petal.fall * dt;
  petal.angle += petal.spin * dt;
  petal.flip += petal.flipRate * dt;
  blowAway(petal, air, dt);
  if (petal.y > air.height + 20 || petal.x > air.width + 60 || petal.x < -80)
    Object.assign(petal, createPetal(air, 'edge'));
}

export function createMote({ width, height, random }: ParticleAir, from: 'anywhere' | 'edge') {
  return {
    x: randomBetween(random, 0, width),
    y: from === 'edge' ? randomBetween(random, height + 5, height + 40) : randomBetween(random, 0, height),
    radius: randomBetween(random, 0.8, 2.4),
    rise: randomBetween(random, 4, 10),
    drift: randomBetween(random, -3, 3),
    phase: randomBetween(random, 0, FULL_TURN),
    twinkle: randomBetween(random, 1.2, 3),
  };
}
export type Mote = ReturnType<typeof createMote>;

export function stepMote(mote: Mote, air: ParticleAir, dt: number, t: number): void {
  mote.x += (mote.drift + 4 * Math.sin(0.6 * t + mote.phase)) * dt;
  mote.y -= mote.rise * dt;
  if (mote.y < -10 || mote.x < -10 || mote.x > air.width + 10) Object.assign(mote, createMote(air, 'edge'));
}
