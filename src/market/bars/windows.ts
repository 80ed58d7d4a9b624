/** Reading a long range in windows of one page each. */
import { byTime } from '../../foundation/lists';
import { DAY } from '../../foundation/time/durations';
import { failed, pool } from '../asking/pool';
import type { Candle, Candles } from '../types';

export interface Range {
  from: number;
  to: number;
}

export function cut({ from, to }: Range, step: number): Range[] {
  const windows: Range[] = [];
  for (let start = from; start < to; start += step) windows.push({ from: start, to: Math.min(to, start + step) });
  return windows;
}

export type AskCandles = (window: Range) => Promise<readonly Candle[]>;

/** An exchange may cut a page short: what is left of the window is then asked again. */
async function wholeWindow(ask: AskCandles, { from, to }: Range, length: number): Promise<Candles> {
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
export async function joinWindows(
  range: Range,
  windows: readonly Range[],
  atOnce: number,
  ask: (window: Range) => Promise<Candles>,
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
function holdsCandle({ from, to }: Range, length: number): boolean {
  return length > DAY || Math.floor((to - 1) / length) * length >= from;
}

/** Candles over any range from a source that serves `perPage` of them at a time. */
export function pagedCandles(
  range: Range,
  { length, perPage, atOnce }: { length: number; perPage: number; atOnce: number },
  ask: AskCandles,
): Promise<Candles> {
  const windows = cut(range, perPage * length).filter((window) => holdsCandle(window, length));
  return joinWindows(range, windows, atOnce, (window) => wholeWindow(ask, window, length));
}
