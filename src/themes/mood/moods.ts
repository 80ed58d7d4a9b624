/** The market's mood: the portfolio's change for the day, sorted into five. Every living theme plays it. */
import { clamp } from '../../foundation/helpers';
import { pct, getFormattedNumberSign } from '../../foundation/text/numbers';

/** Best first. */
export const MODES = ['gold', 'sun', 'clouds', 'rain', 'storm'] as const;
export type Mood = (typeof MODES)[number];

export const isMood = (code: unknown): code is Mood => MODES.some((mood) => mood === code);

/** Where the moods begin, as fractions of the day's change. */
export interface Thresholds {
  flat: number;
  crash: number;
  rally: number;
}

export const SENS = {
  high: { flat: 0.005, crash: 0.025, rally: 0.03 },
  normal: { flat: 0.01, crash: 0.04, rally: 0.04 },
  low: { flat: 0.02, crash: 0.07, rally: 0.07 },
} as const satisfies Record<string, Thresholds>;

const BY_NAME = new Map<unknown, Thresholds>(Object.entries(SENS));

/** A stored sensitivity may be anything: what is unknown counts as "normal". */
export const thresholds = (sens: unknown): Thresholds => BY_NAME.get(sens) ?? SENS.normal;

/** How far past a border the day must go before the mood follows, as a share of `flat`. */
const HYSTERESIS = 0.15;

function rawMode(ret: number, { flat, crash, rally }: Thresholds): Mood {
  if (ret >= rally) return 'gold';
  if (ret >= flat) return 'sun';
  if (ret > -flat) return 'clouds';
  return ret > -crash ? 'rain' : 'storm';
}

/** The mood of a day. `shown` stays while the day hovers at its border, so that the sky doesn't flicker. */
export function classify(ret: number | null | undefined, sens?: string, shown?: Mood | null): Mood {
  if (typeof ret !== 'number' || !Number.isFinite(ret)) return 'clouds';
  const limits = thresholds(sens);
  const band = HYSTERESIS * limits.flat;
  if (shown && (rawMode(ret + band, limits) === shown || rawMode(ret - band, limits) === shown)) return shown;
  return rawMode(ret, limits);
}

/** The day's change that stands for a mood: half-way into its band. */
export function sample(mood: string, sens?: string): number | null {
  if (!isMood(mood)) return null;
  const { flat, crash, rally } = thresholds(sens);
  const middles = {
    gold: 1.5 * rally,
    sun: (flat + rally) / 2,
    clouds: 0,
    rain: -(flat + crash) / 2,
    storm: -1.5 * crash,
  };
  return middles[mood];
}

/**
 * Whether a day's change, as it is written, goes the mood's way. The mood follows dollars; what was earned in other money may go
 * the other way or, as of bitcoin in bitcoin, nowhere, and beside the mood it would make no sense.
 */
export function goesWith(mood: Mood, ret: number): boolean {
  const way = Math.sign(sample(mood) ?? 0);
  return way === 0 || getFormattedNumberSign(pct(ret)) === way;
}

/** How deep the day lies in its mood's band, from 0 to 1. Sideways runs from −1 (rising) to 1 (falling). */
export function depth(mood: Mood, ret: number | null | undefined, sens?: string): number {
  const { flat, crash, rally } = thresholds(sens);
  const change = ret ?? 0;
  const shares = {
    gold: (change - rally) / rally,
    sun: (change - flat) / (rally - flat),
    clouds: -change / flat,
    rain: (-change - flat) / (crash - flat),
    storm: (-change - crash) / crash,
  };
  return clamp(shares[mood], mood === 'clouds' ? -1 : 0, 1);
}
