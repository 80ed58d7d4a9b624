/** Downloads candles of any range from one exchange, in several requests when needed. The server uses this code too. */
import type { ExchangeAdapter } from './adapters/adapter';
import { getFixedTimeframeLengthMs } from '../bars/intervals';
import type { Candles } from '../types';
import { fetchPagedCandles } from '../bars/paged-candles';

const WINDOWS_AT_ONCE = 6;

export async function fetchCandlesFromAdapter(
  adapter: ExchangeAdapter,
  exchangeName: string,
  symbol: string,
  timeframe: string,
  from: number,
  to: number,
): Promise<Candles> {
  const length = getFixedTimeframeLengthMs(timeframe);
  if (!length || !adapter.iv[timeframe]) throw new Error(`${exchangeName}: ${timeframe}`);
  if (!(from < to)) return [];
  if (adapter.latestOnly) return adapter.klines(symbol, timeframe, from, to);
  const perPage = adapter.perPage?.(timeframe, from) ?? adapter.max;
  return fetchPagedCandles(
    { from, to },
    { length, perPage, atOnce: adapter.maxParallelRequests ?? WINDOWS_AT_ONCE },
    (window) => adapter.klines(symbol, timeframe, window.from, window.to),
  );
}
