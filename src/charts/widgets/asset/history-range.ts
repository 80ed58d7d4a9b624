/** Which candles an asset chart loads, and which of them are in view when it opens. */
import { clamp } from '../../../foundation/helpers';
import { DAY } from '../../../foundation/time/durations';
import { getCandleStart, EARLIEST_CANDLE_TIME, type ChartTimeframe, TIMEFRAMES } from '../../../market/bars/timeframes';
import { countPointsBefore } from '../../model/points';
import type { Candle, ViewOptions } from '../../model/types';
import { VISIBLE_RANGES } from '../timeframes';

/**
 * If less than this share of the expected candles exists, the market was mostly closed. The chart then opens with a
 * fixed number of candles instead of a fixed time range.
 */
const MIN_TRADING_SHARE = 0.35;
const REPLAY_CHUNK_CANDLES = 500;

/**
 * The history that the enabled indicators need: `warmUpCandles` before the first visible candle, and the whole first
 * day if an indicator starts at midnight UTC.
 */
export interface RequiredHistory {
  warmUpCandles: number;
  needsWholeDays: boolean;
}

/**
 * Returns the time from which candles are loaded. Besides the candles that are in view when the chart opens, some older
 * ones are loaded, and those that the indicators need. Monthly and yearly charts load all candles since 2010.
 */
export function getHistoryStartTime(
  timeframe: ChartTimeframe,
  endTime: number,
  { warmUpCandles, needsWholeDays }: RequiredHistory,
): number {
  const { ms, cal, live } = TIMEFRAMES[timeframe];
  if (cal) return EARLIEST_CANDLE_TIME;
  const from =
    endTime - ms * (clamp(Math.round((VISIBLE_RANGES[timeframe] / ms) * 1.25) + 40, 200, 700) + warmUpCandles);
  return needsWholeDays && !live && ms < DAY ? getCandleStart(from, '1D') : from;
}

/**
 * Returns the end time of the next part of the candles that a replay loads, or null if this part reaches the present.
 * The candles are loaded in parts, because years of one-minute candles would be millions.
 */
export function getNextReplayChunkEndTime(timeframe: ChartTimeframe, startTime: number): number | null {
  const end = getCandleStart(startTime + REPLAY_CHUNK_CANDLES * TIMEFRAMES[timeframe].ms, timeframe);
  return end < Date.now() ? end : null;
}

export function getInitialChartView(timeframe: ChartTimeframe, candles: readonly Candle[]): ViewOptions {
  const from = Date.now() - VISIBLE_RANGES[timeframe];
  const bars = Math.round(VISIBLE_RANGES[timeframe] / TIMEFRAMES[timeframe].ms);
  const isSparse = bars > 10 && candles.length - countPointsBefore(candles, from) < MIN_TRADING_SHARE * bars;
  return { range: { from: isSparse ? (candles[Math.max(0, candles.length - bars)]?.t ?? from) : from } };
}
