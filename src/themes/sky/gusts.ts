/** The wind: steady, with gusts now and then that swell, flutter and die down. */
import { clamp } from '../../foundation/helpers';
import type { Air } from './air';
import { randomBetween, type NumberRange } from '../stage/random';

export interface Gust {
  t0: number;
  /** In seconds. */
  dur: number;
  peak: number;
}

export interface Gusts {
  blowing: Gust | null;
  /** The moment of the next gust; 0 before the first step. */
  next: number;
}

/** The current kind of gusts. Everything is in seconds, except for the greatest speed `peak`. */
export interface GustKind {
  lasts: NumberRange;
  peak: NumberRange;
  pause: NumberRange;
  swell: number;
  ebb: number;
}

/** Rises from 0 to 1 during the first `swell` seconds of a gust and falls back during its last `ebb` seconds. */
export function getGustStrength({ t0, dur }: Gust, now: number, swell: number, ebb: number): number {
  const age = (now - t0) / 1000;
  return clamp(Math.min(age / swell, (dur - age) / ebb), 0, 1);
}

/** Sets the wind for this moment. Returns whether a gust has just begun. */
export function stepWind(gusts: Gusts, air: Air, temper: GustKind, now: number): boolean {
  const { random, windDirection: dir } = air;
  const begins = gusts.next > 0 && now >= gusts.next;
  if (begins)
    gusts.blowing = {
      t0: now,
      dur: randomBetween(random, ...temper.lasts),
      peak: dir * randomBetween(random, ...temper.peak),
    };
  if (now >= gusts.next) gusts.next = now + 1000 * randomBetween(random, ...temper.pause);
  if (gusts.blowing && now - gusts.blowing.t0 > 1000 * gusts.blowing.dur) gusts.blowing = null;

  const gust = gusts.blowing;
  const flutter = 0.85 + 0.15 * Math.sin((7 * (now - (gust?.t0 ?? 0))) / 1000);
  air.gust = gust ? gust.peak * getGustStrength(gust, now, temper.swell, temper.ebb) * flutter : 0;
  air.wind = dir * air.cur.wind + air.gust;
  return begins;
}
