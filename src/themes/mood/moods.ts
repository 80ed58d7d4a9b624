/** The market's mood: today's change of the portfolio, sorted into five classes. Every animated theme shows it. */
import { clamp } from '../../foundation/helpers';
import { pct, getFormattedNumberSign } from '../../foundation/text/numbers';

/** From the best to the worst. */
export const MODES = ['gold', 'sun', 'clouds', 'rain', 'storm'] as const;
export type Mood = (typeof MODES)[number];

/** Whether a value is the name of a mood. */
export const isMood = (code: unknown): code is Mood => MODES.some((mood) => mood === code);

/** The borders between the moods, as fractions of the day's change. */
export interface MoodThresholds {
  flat: number;
  crash: number;
  rally: number;
}

/** The borders for each setting of the sensitivity. */
export const SENS = {
  high: { flat: 0.005, crash: 0.025, rally: 0.03 },
  normal: { flat: 0.01, crash: 0.04, rally: 0.04 },
  low: { flat: 0.02, crash: 0.07, rally: 0.07 },
} as const satisfies Record<string, MoodThresholds>;

const BY_NAME = new Map<unknown, MoodThresholds>(Object.entries(SENS));

/** Returns the borders for a sensitivity. The stored value may be any text; an unknown one counts as "normal". */
export const getMoodThresholds = (sensitivity: unknown): MoodThresholds => BY_NAME.get(sensitivity) ?? SENS.normal;

/** How far the change must go past a border before the mood changes, as a share of `flat`. */
const HYSTERESIS = 0.15;

function rawMode(change: number, { flat, crash, rally }: MoodThresholds): Mood {
  if (change >= rally) return 'gold';
  if (change >= flat) return 'sun';
  if (change > -flat) return 'clouds';
  return change > -crash ? 'rain' : 'storm';
}

/**
 * Returns the mood for a day's change. `shown` is the mood until now: near a border it stays, so that the scene doesn't
 * flicker.
 */
export function classify(change: number | null | undefined, sensitivity?: string, shown?: Mood | null): Mood {
  if (typeof change !== 'number' || !Number.isFinite(change)) return 'clouds';
  const limits = getMoodThresholds(sensitivity);
  const band = HYSTERESIS * limits.flat;
  if (shown && (rawMode(change + band, limits) === shown || rawMode(change - band, limits) === shown)) return shown;
  return rawMode(change, limits);
}

/** Returns a change that is typical of a mood: the middle of its range. */
export function sample(mood: string, sensitivity?: string): number | null {
  if (!isMood(mood)) return null;
  const { flat, crash, rally } = getMoodThresholds(sensitivity);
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
 * Whether a day's change, rounded as the page shows it, fits the mood. The mood follows the change in dollars; in
 * another currency the portfolio may have gone the other way, and the mood would contradict the figure beside it.
 */
export function isMoodMatchingChange(mood: Mood, change: number): boolean {
  const way = Math.sign(sample(mood) ?? 0);
  return way === 0 || getFormattedNumberSign(pct(change)) === way;
}

/**
 * How deep the day's change lies in the range of its mood, from 0 to 1. On a sideways day it runs from −1 (rising) to 1
 * (falling).
 */
export function getMoodDepth(mood: Mood, ret: number | null | undefined, sensitivity?: string): number {
  const { flat, crash, rally } = getMoodThresholds(sensitivity);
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
