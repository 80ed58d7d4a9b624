/** How many candles an asset chart asks for, and which of them it opens on. */
import { clamp } from '../../../foundation/helpers';
import { DAY } from '../../../foundation/time/durations';
import { align, CAL_FROM, type ChartTimeframe, TF } from '../../../market/bars/timeframes';
import { countPointsBefore } from '../../model/points';
import type { Candle, ViewOptions } from '../../model/types';
import { TF_VIEW } from '../timeframes';

/** With fewer of its bars than this share, a span was mostly outside trading hours. */
const SPARSE = 0.35;
const STRETCH = 500;

/** What the indicators ask of the past: so many candles before the first one in sight, or all since midnight UTC. */
export interface RequiredHistory {
  reach: number;
  wholeDays: boolean;
}

/** A little more than is shown before `end`, and what the indicators need. */
export function getHistoryStart(tf: ChartTimeframe, end: number, { reach, wholeDays }: RequiredHistory): number {
  const { ms, cal, live } = TF[tf];
  if (cal) return CAL_FROM;
  const from = end - ms * (clamp(Math.round((TF_VIEW[tf] / ms) * 1.25) + 40, 200, 700) + reach);
  return wholeDays && !live && ms < DAY ? align(from, '1D') : from;
}

/** Where the next candles of a replay end; null at the present. Years of minutes would be millions of them. */
export function getNextChunkEnd(tf: ChartTimeframe, from: number): number | null {
  const end = align(from + STRETCH * TF[tf].ms, tf);
  return end < Date.now() ? end : null;
}

export function getInitialView(tf: ChartTimeframe, candles: readonly Candle[]): ViewOptions {
  const from = Date.now() - TF_VIEW[tf];
  const bars = Math.round(TF_VIEW[tf] / TF[tf].ms);
  const sparse = bars > 10 && candles.length - countPointsBefore(candles, from) < SPARSE * bars;
  return { range: { from: sparse ? (candles[Math.max(0, candles.length - bars)]?.t ?? from) : from } };
}
