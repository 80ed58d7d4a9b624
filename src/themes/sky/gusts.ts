/** Simulates the wind: it blows steadily, with occasional gusts that grow, flutter and fade. */
import { clamp } from '../../foundation/helpers';
import type { Air } from './air';
import { randomBetween, type NumberRange } from '../stage/random';

export interface Gust {
  t0: number;
  /** How long the gust lasts, in seconds. Its start `t0` is in milliseconds. */
  dur: number;
  peak: number;
}

export interface Gusts {
  blowing: Gust | null;
  /** When the next gust begins, in milliseconds; 0 until `stepWind` has chosen a moment. */
  next: number;
}

/**
 * How gusts behave in the current weather. The times are in seconds: `swell` is how long a gust grows, `ebb` how long
 * it fades. `peak` is the range of the highest speeds in pixels per second.
 */
export interface GustKind {
  lasts: NumberRange;
  peak: NumberRange;
  pause: NumberRange;
  swell: number;
  ebb: number;
}

/**
 * Returns how strong a gust is at the moment `now`: the strength rises from 0 to 1 in the first `swell` seconds and
 * falls back to 0 in the last `ebb` seconds.
 */
export function getGustStrength({ t0, dur }: Gust, now: number, swell: number, ebb: number): number {
  const age = (now - t0) / 1000;
  return clamp(Math.min(age / swell, (dur - age) / ebb), 0, 1);
}

/** Sets `air.wind` and `air.gust` for the moment `now`. Returns whether a gust has just begun. */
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
