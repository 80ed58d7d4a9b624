/** Requests prices, candles and pairs from a single exchange. */
import { isOlderThan } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import type { Ticker } from './adapters/adapter';
import { baseOf, isExchangeId, isTokenizedShare, type MarketName, NAMES } from './exchanges';
import { parseMexcTimeframe } from '../bars/intervals';
import { adapters } from './page-adapters';
import { guarded } from './blocked-exchanges';
import type { Candles } from '../types';
import { fetchVenueCandles } from './venue-candles';

export interface PairEntry {
  sym: string;
  base: string;
  p: number | null;
  /** Whether the coin is a tokenised share. */
  stock: boolean;
  /** The exchanges that an average was made from. */
  venues?: string[];
}

const DIRECTORY_MS = 6 * HOUR;
const directories = new Map<string, { at: number; pairs: PairEntry[] }>();

function adapterOf(exchange: string) {
  if (!isExchangeId(exchange)) throw new Error(exchange);
  return adapters[exchange];
}

export function fetchExchangeTicker({ ex, sym }: MarketName): Promise<Ticker> {
  return guarded(ex, () => adapterOf(ex).ticker(sym));
}

export function fetchExchangePrice({ ex, sym }: MarketName): Promise<number> {
  return guarded(ex, async () => {
    const adapter = adapterOf(ex);
    return adapter.price ? adapter.price(sym) : (await adapter.ticker(sym)).p;
  });
}

export function fetchExchangeCandles(
  { ex, sym }: MarketName,
  timeframe: string,
  from: number,
  to: number,
): Promise<Candles> {
  return guarded(ex, async () =>
    fetchVenueCandles(adapterOf(ex), NAMES[ex] ?? ex, sym, parseMexcTimeframe(timeframe), from, to),
  );
}

/** Returns the exchange's pairs against USDT. */
export async function fetchExchangePairs(exchange: string): Promise<PairEntry[]> {
  const known = directories.get(exchange);
  if (known && !isOlderThan(known.at, DIRECTORY_MS)) return known.pairs;
  const listed = await guarded(exchange, async () => adapterOf(exchange).symbols());
  const pairs = listed.flatMap(({ sym, p }) => {
    if (!/USDT$/i.test(sym.replace(/[-_]/, ''))) return [];
    const base = baseOf(exchange, sym);
    return [{ sym, base, p, stock: isTokenizedShare(base) }];
  });
  directories.set(exchange, { at: Date.now(), pairs });
  return pairs;
}
