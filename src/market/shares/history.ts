/** Requests candles from TradingView. Only the Android app can do this. */
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { parseJson } from '../../foundation/storage/parse-json';
import { getValueAtPath, recordOrEmpty } from '../../foundation/type-guards';
import { type IntervalCodes, parseText } from '../exchanges/adapters/adapter';

/** The time in milliseconds, and the open, high, low and close. These candles have no volume. */
export type TradingViewCandleRow = [t: number, o: number, h: number, l: number, c: number];

export interface TradingViewHistoryRequest {
  key: string;
  /** The TradingView ticker. */
  sym: string;
  tf: string;
  bars: number;
}

export const TRADINGVIEW_TIMEFRAMES: IntervalCodes = {
  '1m': '1',
  '5m': '5',
  '15m': '15',
  '30m': '30',
  '1h': '60',
  '4h': '240',
  '1D': '1D',
  '1W': '1W',
};
const LIMIT_MS = 15_000;
const MIN_BARS = 2;
const MAX_BARS = 5000;

/** Thrown when candles are requested from TradingView outside the Android app. */
export class AndroidAppRequiredError extends Error {
  constructor() {
    super(T('История TradingView доступна в приложении Android'));
  }
}

function isRow(row: unknown): row is TradingViewCandleRow {
  return Array.isArray(row) && row.length >= 5 && row.slice(0, 5).every(Number.isFinite);
}

export async function fetchTradingViewHistory(
  jobs: readonly TradingViewHistoryRequest[],
): Promise<Record<string, TradingViewCandleRow[] | { error: string }>> {
  if (!native.has('tvHistory')) throw new AndroidAppRequiredError();
  const requests = jobs.map(({ key, sym, tf, bars }) => ({
    key,
    sym,
    tf: TRADINGVIEW_TIMEFRAMES[tf] ?? tf,
    bars: Math.min(MAX_BARS, Math.max(MIN_BARS, Math.round(bars))),
  }));
  const result = await native.call('tvHistory', JSON.stringify(requests), LIMIT_MS);
  if (result.status < 0) throw new Error(result.text || 'TradingView');
  const results = Object.create(null) as Record<string, TradingViewCandleRow[] | { error: string }>;
  for (const [key, answer] of Object.entries(recordOrEmpty(parseJson(result.text)))) {
    const rows = getValueAtPath(answer, 'rows');
    results[key] = Array.isArray(rows)
      ? rows.filter(isRow)
      : { error: parseText(getValueAtPath(answer, 'error')) || 'TradingView' };
  }
  return results;
}
