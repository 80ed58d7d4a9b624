/** Requests prices, candles and pairs from a single exchange. The average of all exchanges is in `average/`. */
import { isOlderThan } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import type { Ticker } from './adapters/adapter';
import { getCoinOfPair, isExchangeId, isTokenizedShare, type ParsedMarketKey, EXCHANGE_NAMES } from './exchanges';
import { parseMexcTimeframe } from '../bars/intervals';
import { exchangeAdapters } from './page-adapters';
import { requestUnlessBlocked } from './blocked-exchanges';
import type { Candles } from '../types';
import { fetchCandlesFromAdapter } from './venue-candles';

export interface MarketPair {
  sym: string;
  base: string;
  p: number | null;
  /** Whether the coin is a tokenised share. */
  stock: boolean;
  /**
   * The exchanges from whose prices the pair's average price was calculated. Missing for a pair of a single exchange.
   */
  venues?: string[];
}

const PAIR_LIST_MAX_AGE_MS = 6 * HOUR;
const pairLists = new Map<string, { at: number; pairs: MarketPair[] }>();

function getAdapter(exchange: string) {
  if (!isExchangeId(exchange)) throw new Error(exchange);
  return exchangeAdapters[exchange];
}

export function fetchExchangeTicker({ ex, sym }: ParsedMarketKey): Promise<Ticker> {
  return requestUnlessBlocked(ex, () => getAdapter(ex).ticker(sym));
}

export function fetchExchangePrice({ ex, sym }: ParsedMarketKey): Promise<number> {
  return requestUnlessBlocked(ex, async () => {
    const adapter = getAdapter(ex);
    return adapter.price ? adapter.price(sym) : (await adapter.ticker(sym)).p;
  });
}

export function fetchExchangeCandles(
  { ex, sym }: ParsedMarketKey,
  timeframe: string,
  from: number,
  to: number,
): Promise<Candles> {
  return requestUnlessBlocked(ex, async () =>
    fetchCandlesFromAdapter(getAdapter(ex), EXCHANGE_NAMES[ex] ?? ex, sym, parseMexcTimeframe(timeframe), from, to),
  );
}

/** Returns the exchange's pairs against USDT. The list is cached for six hours, so its prices may be old. */
export async function fetchExchangeUsdtPairs(exchange: string): Promise<MarketPair[]> {
  const known = pairLists.get(exchange);
  if (known && !isOlderThan(known.at, PAIR_LIST_MAX_AGE_MS)) return known.pairs;
  const listed = await requestUnlessBlocked(exchange, async () => getAdapter(exchange).symbols());
  const pairs = listed.flatMap(({ sym, p }) => {
    if (!/USDT$/i.test(sym.replace(/[-_]/, ''))) return [];
    const base = getCoinOfPair(exchange, sym);
    return [{ sym, base, p, stock: isTokenizedShare(base) }];
  });
  pairLists.set(exchange, { at: Date.now(), pairs });
  return pairs;
}
