/**
 * Downloads the candles of a long period in several requests, because a source returns only a limited number of candles
 * at a time.
 */
import { sortAndDedupeByTime } from '../../foundation/lists';
import { DAY } from '../../foundation/time/durations';
import { isFailedJob, runJobsInParallel } from '../requests/job-pool';
import type { Candle, Candles } from '../types';

export interface TimeRange {
  from: number;
  to: number;
}

export function splitTimeRange({ from, to }: TimeRange, stepMs: number): TimeRange[] {
  const windows: TimeRange[] = [];
  for (let start = from; start < to; start += stepMs) windows.push({ from: start, to: Math.min(to, start + stepMs) });
  return windows;
}

export type FetchCandles = (window: TimeRange) => Promise<readonly Candle[]>;

/**
 * Downloads all candles of a window. An exchange may return fewer candles than requested, so the missing rest is
 * requested separately. If that fails, the candles received so far are returned and marked as partial.
 */
async function fetchWholeWindow(fetchCandles: FetchCandles, { from, to }: TimeRange, length: number): Promise<Candles> {
  const candles: Candles = [];
  for (let start = from; ;) {
    let page: readonly Candle[];
    try {
      page = await fetchCandles({ from: start, to });
    } catch (error) {
      if (candles.length === 0) throw error;
      candles.partial = true;
      return candles;
    }
    for (const candle of page) candles.push(candle);
    const last = page.reduce((latest, { t }) => Math.max(latest, t), -Infinity);
    if (last < start || last + length >= to - 1) return candles;
    start = last + length;
  }
}

/**
 * Downloads the candles of several time windows and returns those within `range`. If some windows fail or are
 * incomplete, the result is marked as partial. Throws if all windows fail, or if `isTolerableError` returns false for
 * the first error.
 */
export async function fetchCandlesInWindows(
  range: TimeRange,
  windows: readonly TimeRange[],
  maxParallelRequests: number,
  fetchWindow: (window: TimeRange) => Promise<Candles>,
  isTolerableError: (error: unknown) => boolean = () => true,
): Promise<Candles> {
  const answers = await runJobsInParallel(windows, maxParallelRequests, fetchWindow);
  const failure = answers.find(isFailedJob);
  if (failure && (answers.every(isFailedJob) || !isTolerableError(failure.error))) throw failure.error;
  const inside: Candles = [];
  let partial = false;
  for (const answer of answers) {
    partial ||= isFailedJob(answer) || answer.partial === true;
    if (isFailedJob(answer)) continue;
    for (const candle of answer) if (candle.t >= range.from && candle.t < range.to) inside.push(candle);
  }
  const joined: Candles = sortAndDedupeByTime(inside);
  if (partial) joined.partial = true;
  return joined;
}

/**
 * Whether a candle of this length can begin in the window. Always true for candles longer than a day, because exchanges
 * begin their weeks on different days.
 */
function canContainCandle({ from, to }: TimeRange, length: number): boolean {
  return length > DAY || Math.floor((to - 1) / length) * length >= from;
}

/** Downloads the candles of any range from a source that returns at most `perPage` candles for each request. */
export function fetchPagedCandles(
  range: TimeRange,
  { length, perPage, atOnce }: { length: number; perPage: number; atOnce: number },
  fetchCandles: FetchCandles,
): Promise<Candles> {
  const windows = splitTimeRange(range, perPage * length).filter((window) => canContainCandle(window, length));
  return fetchCandlesInWindows(range, windows, atOnce, (window) => fetchWholeWindow(fetchCandles, window, length));
}
