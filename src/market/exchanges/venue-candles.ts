/** One exchange's candles over any range; the server reads its sources the same way. */
import type { Adapter } from './adapters/adapter';
import { intervalMs } from '../bars/intervals';
import type { Candles } from '../types';
import { pagedCandles } from '../bars/windows';

const WINDOWS_AT_ONCE = 6;

export async function venueCandles(
  adapter: Adapter,
  exchange: string,
  symbol: string,
  tf: string,
  from: number,
  to: number,
): Promise<Candles> {
  const length = intervalMs(tf);
  if (!length || !adapter.iv[tf]) throw new Error(`${exchange}: ${tf}`);
  if (!(from < to)) return [];
  if (adapter.latestOnly) return adapter.klines(symbol, tf, from, to);
  const perPage = adapter.perPage?.(tf, from) ?? adapter.max;
  return pagedCandles({ from, to }, { length, perPage, atOnce: adapter.atOnce ?? WINDOWS_AT_ONCE }, (window) =>
    adapter.klines(symbol, tf, window.from, window.to),
  );
}
