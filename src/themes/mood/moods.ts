/**
 * The market's mood: today's change of the portfolio, sorted into five classes. Most themes show the mood, for example
 * as weather.
 */
import { clamp } from '../../foundation/helpers';
import { formatPercent, getFormattedNumberSign } from '../../foundation/text/numbers';

/** The moods, from the strongest rise of the portfolio to the strongest fall. */
export const MOODS = ['gold', 'sun', 'clouds', 'rain', 'storm'] as const;
export type Mood = (typeof MOODS)[number];

export const isMood = (code: unknown): code is Mood => MOODS.some((mood) => mood === code);

/**
 * The day's changes at which the mood changes, as positive fractions: a change smaller than `flat` is sideways, a rise
 * of at least `rally` is "gold", a fall of at least `crash` is "storm".
 */
export interface MoodThresholds {
  flat: number;
  crash: number;
  rally: number;
}

/** The thresholds of the moods for each sensitivity that the user can choose. */
export const MOOD_SENSITIVITIES = {
  high: { flat: 0.005, crash: 0.025, rally: 0.03 },
  normal: { flat: 0.01, crash: 0.04, rally: 0.04 },
  low: { flat: 0.02, crash: 0.07, rally: 0.07 },
} as const satisfies Record<string, MoodThresholds>;

const BY_NAME = new Map<unknown, MoodThresholds>(Object.entries(MOOD_SENSITIVITIES));

/**
 * Returns the thresholds of the moods for a sensitivity. The stored value may be any text; an unknown one counts as
 * "normal".
 */
export const getMoodThresholds = (sensitivity: unknown): MoodThresholds =>
  BY_NAME.get(sensitivity) ?? MOOD_SENSITIVITIES.normal;

/** How far the day's change must go past a threshold before the mood changes, as a share of `flat`. */
const HYSTERESIS = 0.15;

function rawMode(change: number, { flat, crash, rally }: MoodThresholds): Mood {
  if (change >= rally) return 'gold';
  if (change >= flat) return 'sun';
  if (change > -flat) return 'clouds';
  return change > -crash ? 'rain' : 'storm';
}

/**
 * Returns the mood for a day's change, or "clouds" if the change isn't known. `shown` is the mood that is shown now.
 * Near a threshold it stays, so that the scene doesn't flicker.
 */
export function getMoodOfChange(change: number | null | undefined, sensitivity?: string, shown?: Mood | null): Mood {
  if (typeof change !== 'number' || !Number.isFinite(change)) return 'clouds';
  const limits = getMoodThresholds(sensitivity);
  const band = HYSTERESIS * limits.flat;
  if (shown && (rawMode(change + band, limits) === shown || rawMode(change - band, limits) === shown)) return shown;
  return rawMode(change, limits);
}

/** Returns a day's change that is typical of a mood, as a fraction, or null if `mood` isn't a known mood. */
export function getTypicalChange(mood: string, sensitivity?: string): number | null {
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
  const way = Math.sign(getTypicalChange(mood) ?? 0);
  return way === 0 || getFormattedNumberSign(formatPercent(change)) === way;
}

/**
 * Returns how far the day's change has gone into the range of its mood, from 0 to 1. In the mood "clouds" the result
 * runs from −1 (rising) to 1 (falling).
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
