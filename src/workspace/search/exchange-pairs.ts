/**
 * Loads all USDT pairs of the exchanges for the search. The lists are long and exchanges limit requests, so the lists
 * are cached.
 */
import { normalizeForSearch } from '../../foundation/text/letter-case';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { ex, type MarketPair } from '../../market/ex';
import { AVERAGE_EXCHANGE, DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { getTokenType, type InstrumentType, formatTokenTicker, getTokenDescription } from './instrument-types';

export interface ExchangePair {
  src: string;
  sym: string;
  base: string;
  p: number | null;
  kind: InstrumentType;
  name: string;
  sub: string;
  /** The texts to search in, normalised by `normalizeForSearch`. */
  searchText: Record<'name' | 'sub', string>;
}

const LIST_CACHE_DURATION = 10 * MINUTE;

const requests = new Map<string, { at: number; answer: Promise<MarketPair[]> }>();

/**
 * Returns the trading pairs of an exchange, from the cache or newly loaded. If the request fails, the list is empty,
 * and the next call requests it again.
 */
async function loadPairList(source: string): Promise<MarketPair[]> {
  let request = requests.get(source);
  if (!request || isOlderThan(request.at, LIST_CACHE_DURATION)) {
    request = { at: Date.now(), answer: ex.symbols(source).catch(() => []) };
    requests.set(source, request);
  }
  const list = await request.answer;
  if (list.length === 0 && requests.get(source) === request) requests.delete(source);
  return list;
}

/**
 * Returns one pair for each coin: the pair on the default exchange or, if there is none, the pair with the average
 * price of all exchanges.
 */
export function pickOnePairPerCoin(
  exchangePairs: readonly MarketPair[],
  averagePairs: readonly MarketPair[],
): ExchangePair[] {
  const pairs = new Map<string, ExchangePair>();
  const addPair = (src: string, { sym, base: listedBase, p }: MarketPair): void => {
    const base = (listedBase ?? '').toUpperCase();
    if (!base || pairs.has(base)) return;
    const [name, sub] = [formatTokenTicker(base), getTokenDescription(base)];
    const searchText = { name: normalizeForSearch(name), sub: normalizeForSearch(sub) };
    pairs.set(base, { src, sym, base, p, kind: getTokenType(base), name, sub, searchText });
  };
  for (const entry of exchangePairs) addPair(DEFAULT_EXCHANGE, entry);
  for (const entry of averagePairs) addPair(AVERAGE_EXCHANGE, entry);
  return [...pairs.values()];
}

export async function loadExchangePairs(): Promise<ExchangePair[]> {
  const [exchangePairs, averagePairs] = await Promise.all([
    loadPairList(DEFAULT_EXCHANGE),
    loadPairList(AVERAGE_EXCHANGE),
  ]);
  return pickOnePairPerCoin(exchangePairs, averagePairs);
}
