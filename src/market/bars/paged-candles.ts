/** Reading a long range in windows of one page each. */
import { byTime } from '../../foundation/lists';
import { DAY } from '../../foundation/time/durations';
import { failed, pool } from '../requests/job-pool';
import type { Candle, Candles } from '../types';

export interface TimeRange {
  from: number;
  to: number;
}

export function cut({ from, to }: TimeRange, step: number): TimeRange[] {
  const windows: TimeRange[] = [];
  for (let start = from; start < to; start += step) windows.push({ from: start, to: Math.min(to, start + step) });
  return windows;
}

export type FetchCandles = (window: TimeRange) => Promise<readonly Candle[]>;

/** An exchange may cut a page short: what is left of the window is then asked again. */
async function wholeWindow(ask: FetchCandles, { from, to }: TimeRange, length: number): Promise<Candles> {
  const candles: Candles = [];
  for (let start = from; ;) {
    let page: readonly Candle[];
    try {
      page = await ask({ from: start, to });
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
 * The answers of all windows as one list with from ≤ t < to. A failed window makes it partial; it fails
 * when every window did, or when the first failure isn't one to bear.
 */
export async function fetchCandlesInWindows(
  range: TimeRange,
  windows: readonly TimeRange[],
  atOnce: number,
  ask: (window: TimeRange) => Promise<Candles>,
  bearable: (error: unknown) => boolean = () => true,
): Promise<Candles> {
  const answers = await pool(windows, atOnce, ask);
  const failure = answers.find(failed);
  if (failure && (answers.every(failed) || !bearable(failure.error))) throw failure.error;
  const inside: Candles = [];
  let partial = false;
  for (const answer of answers) {
    partial ||= failed(answer) || answer.partial === true;
    if (failed(answer)) continue;
    for (const candle of answer) if (candle.t >= range.from && candle.t < range.to) inside.push(candle);
  }
  const joined: Candles = byTime(inside);
  if (partial) joined.partial = true;
  return joined;
}

/** Whether any candle begins in it. Weeks have no common beginning. */
function holdsCandle({ from, to }: TimeRange, length: number): boolean {
  return length > DAY || Math.floor((to - 1) / length) * length >= from;
}

/** Candles over any range from a source that serves `perPage` of them at a time. */
export function fetchPagedCandles(
  range: TimeRange,
  { length, perPage, atOnce }: { length: number; perPage: number; atOnce: number },
  ask: FetchCandles,
): Promise<Candles> {
  const windows = cut(range, perPage * length).filter((window) => holdsCandle(window, length));
  return fetchCandlesInWindows(range, windows, atOnce, (window) => wholeWindow(ask, window, length));
}
