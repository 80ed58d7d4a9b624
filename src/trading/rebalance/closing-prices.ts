/** Loads past closing prices from the app server and caches them. */
import { server } from '../../account/server';
import { sortAndDedupeByTime } from '../../foundation/lists';
import { splitTimeRange } from '../../market/bars/paged-candles';
import { type RebalanceTimeframe, REBALANCE_TIMEFRAMES, parseRebalanceTimeframe } from './timeframes';
import type { ClosingPricesByPair, ValueHistory } from './types';

const CANDLES_PER_REQUEST = 4900;
const REQUEST_LIMIT = 5000;
const MAX_CACHED_PERIODS = 4;

/** Closing prices by timeframe and period, and then by pair. The period that was used last is at the end. */
const cache = new Map<string, Map<string, ValueHistory>>();

/**
 * Returns the cached closing prices of a period by pair. The caller loads missing pairs and adds them to the returned
 * map. A period whose last candle is still open isn't cached, so its map is always empty.
 */
function getCachedClosingPrices(tf: RebalanceTimeframe, from: number, to: number): Map<string, ValueHistory> {
  const name = `${tf}|${from}|${to}`;
  const cachedCloses = cache.get(name) ?? new Map<string, ValueHistory>();
  cache.delete(name);
  if (to + REBALANCE_TIMEFRAMES[tf].ms < Date.now()) cache.set(name, cachedCloses);
  for (const old of [...cache.keys()].slice(0, -MAX_CACHED_PERIODS)) cache.delete(old);
  return cachedCloses;
}

async function fetchClosingPrices(
  pair: string,
  tf: RebalanceTimeframe,
  from: number,
  to: number,
): Promise<ValueHistory> {
  const closes: { t: number; close: number }[] = [];
  for (const page of splitTimeRange({ from, to }, CANDLES_PER_REQUEST * REBALANCE_TIMEFRAMES[tf].ms)) {
    const rows = await server.candles(pair, tf, page.from, page.to < to ? page.to - 1 : to, REQUEST_LIMIT);
    for (const [t, , , , close] of rows) if (t >= from && t <= to && close > 0) closes.push({ t, close });
  }
  // If a candle occurs twice, its first row counts.
  return sortAndDedupeByTime(closes.toReversed()).map(({ t, close }) => [t, close]);
}

/**
 * Returns the closing prices by pair (`px`), from the cache or the app server. `bad` lists the pairs without any price
 * or with a failed request. The promise never rejects.
 */
export async function loadClosingPrices(
  symbols: readonly string[],
  from: number,
  to: number,
  timeframe: string,
): Promise<{ px: ClosingPricesByPair; bad: string[] }> {
  const tf = parseRebalanceTimeframe(timeframe);
  const cachedCloses = getCachedClosingPrices(tf, from, to);
  const closesByPair: Record<string, ValueHistory> = Object.create(null);
  await Promise.all(
    symbols.map(async (pair) => {
      const closes = cachedCloses.get(pair) ?? (await fetchClosingPrices(pair, tf, from, to).catch(() => null));
      if (closes) cachedCloses.set(pair, closes);
      if (closes?.length) closesByPair[pair] = closes;
    }),
  );
  return { px: closesByPair, bad: symbols.filter((pair) => !closesByPair[pair]) };
}
