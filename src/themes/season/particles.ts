/** Falling petals and rising specks of light: plain data, moved with the given random numbers. */
import { clamp } from '../../foundation/helpers';
import type { Place } from '../sky/outlines';
import { between, type Random, TURN } from '../stage/chance';

export interface Air {
  width: number;
  height: number;
  /** Where a finger touched the page. The strength falls from 1 to 0. */
  gust: { x: number; y: number; strength: number } | null;
  random: Random;
  sun: Place;
}

/** The square of the distance up to which a gust has an effect. */
const REACH = 22_000;

export function particleCount({ width, height }: Air): number {
  return clamp(Math.round((width * height) / 42_000), 12, 34);
}

export function stepGust(air: Air, dt: number): void {
  if (!air.gust) return;
  air.gust.strength -= 1.6 * dt;
  if (air.gust.strength <= 0) air.gust = null;
}

export function newPetal({ width, height, random }: Air, from: 'anywhere' | 'edge') {
  return {
    x: between(random, -40, width + 40),
    y: from === 'edge' ? between(random, -0.2 * height, -10) : between(random, -20, height),
    size: between(random, 5, 10),
    fall: between(random, 18, 34),
    drift: between(random, 8, 22),
    phase: between(random, 0, TURN),
    sway: between(random, 0.6, 1.4),
    angle: between(random, 0, TURN),
    spin: between(random, -1.2, 1.2),
    /** The angle by which the petal has turned over. */
    flip: between(random, 0, TURN),
    flipRate: between(random, 1.2, 2.6),
  };
}
export type Petal = ReturnType<typeof newPetal>;

function blowAway(petal: Petal, { gust, random }: Air, dt: number): void {
  if (!gust) return;
  const [dx, dy] = [petal.x - gust.x, petal.y - gust.y];
  const distance = Math.hypot(dx, dy) || 1;
  if (distance ** 2 >= REACH) return;
  const push = gust.strength * (1 - distance ** 2 / REACH) * 420 * dt;
  petal.x += (dx / distance) * push;
  petal.y += (dy / distance - 0.3) * push;
  petal.spin += between(random, -0.3, 0.3);
}

/** `t` is the time in seconds. */
export function stepPetal(petal: Petal, air: Air, dt: number, t: number): void {
  const wind = 10 * Math.sin(0.25 * t + 0.3 * petal.phase);
  petal.x += (petal.drift + wind + 14 * Math.sin(t * petal.sway + petal.phase)) * dt;
  petal.y += petal.fall * dt;
  petal.angle += petal.spin * dt;
  petal.flip += petal.flipRate * dt;
  blowAway(petal, air, dt);
  if (petal.y > air.height + 20 || petal.x > air.width + 60 || petal.x < -80)
    Object.assign(petal, newPetal(air, 'edge'));
}

export function newMote({ width, height, random }: Air, from: 'anywhere' | 'edge') {
  return {
    x: between(random, 0, width),
    y: from === 'edge' ? between(random, height + 5, height + 40) : between(random, 0, height),
    radius: between(random, 0.8, 2.4),
    rise: between(random, 4, 10),
    drift: between(random, -3, 3),
    phase: between(random, 0, TURN),
    twinkle: between(random, 1.2, 3),
  };
}
export type Mote = ReturnType<typeof newMote>;

export function stepMote(mote: Mote, air: Air, dt: number, t: number): void {
  mote.x += (mote.drift + 4 * Math.sin(0.6 * t + mote.phase)) * dt;
  mote.y -= mote.rise * dt;
  if (mote.y < -10 || mote.x < -10 || mote.x > air.width + 10) Object.assign(mote, newMote(air, 'edge'));
}
