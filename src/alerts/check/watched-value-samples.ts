/**
 * The values that rules on sharp moves watch: at most one sample a minute for the last 25 hours. The samples are stored
 * with `store.saveBig`, so that they don't use up the diary's storage quota.
 */
import type { EpochMilliseconds } from '../../diary/types';
import { store } from '../../foundation/store';
import { isOlderThan } from '../../foundation/time/age';
import { HOUR, MINUTE } from '../../foundation/time/durations';
import { isRecord } from '../../foundation/type-guards';

export type WatchedValueSample = [start: EpochMilliseconds, low: number, high: number, last: number];

interface StoredSamples {
  v: 1;
  /** The samples of each watched value, oldest first. */
  s: Record<string, WatchedValueSample[] | undefined>;
  /** The source of each value's samples, for example an exchange, or the holdings of a portfolio. */
  of: Record<string, string | undefined>;
}

/** Followed by the portfolio's id, because each portfolio has samples of its own. */
export const PORTFOLIO_SERIES_PREFIX = 'pf:';
export const RUBLE_SERIES_KEY = 'fx';

const RECORD_NAME = 'qz-jump';
const MAX_SAMPLE_AGE = 25 * HOUR;
const SAVE_INTERVAL = 2 * MINUTE;
/**
 * If a portfolio's holdings change while no samples are recorded for longer than this, the market may have moved a lot
 * in the meantime, too. The earlier samples then can't be scaled to the new holdings.
 */
const MAX_SCALING_GAP = 5 * MINUTE;

let samples: StoredSamples | null = null;
let loading: Promise<void> | undefined;
let savedAt = 0;

const isSample = (value: unknown): boolean =>
  Array.isArray(value) && value.length === 4 && value.every(Number.isFinite);

async function readSamples(): Promise<void> {
  const storedRecord = await store.loadBig<Partial<StoredSamples>>(RECORD_NAME);
  const { s, of }: Partial<StoredSamples> = storedRecord?.v === 1 ? storedRecord : {};
  const validSeries = Object.entries(isRecord(s) ? s : {}).filter(
    ([, list]) => Array.isArray(list) && list.every(isSample),
  );
  samples = { v: 1, s: Object.fromEntries(validSeries), of: isRecord(of) ? of : {} };
}

/** Reads the stored samples once; later calls return the same promise. */
export function loadWatchedValueSamples(): Promise<void> {
  return (loading ??= readSamples());
}

export function areWatchedValueSamplesLoaded(): boolean {
  return samples !== null;
}

/**
 * Returns the recorded samples of a value. Samples from another source are left out: another exchange's price, or other
 * holdings of the portfolio.
 */
export function getWatchedValueSamples(seriesKey: string, sourceSignature: string): readonly WatchedValueSample[] {
  const storedSource = samples?.of[seriesKey] ?? sourceSignature;
  return (storedSource === sourceSignature && samples?.s[seriesKey]) || [];
}

export function startOfMinute(time: EpochMilliseconds): EpochMilliseconds {
  return time - (time % MINUTE);
}

/**
 * Returns the earlier samples with which a new value can be compared. Samples from another source are dropped. But when
 * a portfolio's holdings have changed, its samples are scaled so that the last one equals the new value: a deposit, for
 * example, is no move of the market, and the moves before it still count.
 */
function findComparableSamples(seriesKey: string, sourceSignature: string, value: number): WatchedValueSample[] {
  const series = samples?.s[seriesKey] ?? [];
  const last = series.at(-1);
  if (!last || (samples?.of[seriesKey] ?? sourceSignature) === sourceSignature) return series;
  if (!seriesKey.startsWith(PORTFOLIO_SERIES_PREFIX) || isOlderThan(last[0], MAX_SCALING_GAP)) return [];
  const factor = value / last[3];
  return series.map(([start, low, high, end]) => [start, low * factor, high * factor, end * factor]);
}

export function addWatchedValueSample(
  seriesKey: string,
  sourceSignature: string,
  value: number,
  now: EpochMilliseconds,
): void {
  if (!samples || !Number.isFinite(value) || value <= 0) return;
  const series = findComparableSamples(seriesKey, sourceSignature, value);
  samples.s[seriesKey] = series;
  samples.of[seriesKey] = sourceSignature;

  const start = startOfMinute(now);
  // Samples with a later time are removed, because the device's clock was set back.
  while ((series.at(-1)?.[0] ?? 0) > start) series.pop();
  const last = series.at(-1);
  if (last?.[0] === start)
    series[series.length - 1] = [start, Math.min(last[1], value), Math.max(last[2], value), value];
  else series.push([start, value, value, value]);
  while ((series[0]?.[0] ?? now) < now - MAX_SAMPLE_AGE) series.shift();
}

/**
 * Removes all samples from memory. Called when there are no alert rules, so that samples that nobody needs aren't
 * stored again.
 */
export function clearWatchedValueSamples(): void {
  if (samples) samples = { v: 1, s: {}, of: {} };
}

/** Stores the samples if this tab is the leader. Every tab records samples, because any tab can become the leader. */
export function saveWatchedValueSamples(): void {
  if (!samples || !store.leads()) return;
  savedAt = Date.now();
  for (const [key, series] of Object.entries(samples.s)) {
    if (!isOlderThan(series?.at(-1)?.[0], MAX_SAMPLE_AGE)) continue;
    delete samples.s[key];
    delete samples.of[key];
  }
  void store.saveBig(RECORD_NAME, samples);
}

export function saveWatchedValueSamplesIfDue(): void {
  if (isOlderThan(savedAt, SAVE_INTERVAL)) saveWatchedValueSamples();
}
