/**
 * Loads all USDT pairs of the exchanges for the search. The lists are long and exchanges limit requests, so the lists
 * are cached.
 */
import { normalizeForSearch } from '../../foundation/text/letter-case';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { ex, type PairEntry } from '../../market/ex';
import { AVERAGE_EXCHANGE, DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { baseKind, type InstrumentType, tokenName, tokenSub } from './instrument-types';

export interface ExchangePair {
  src: string;
  sym: string;
  base: string;
  p: number | null;
  kind: InstrumentType;
  name: string;
  sub: string;
  /** The texts to search in, normalised by `normalizeForSearch`. */
  sought: Record<'name' | 'sub', string>;
}

const FRESH = 10 * MINUTE;

const asked = new Map<string, { at: number; answer: Promise<PairEntry[]> }>();

/** Returns a cached or new list. A failed request counts as an empty list and is repeated at the next search. */
async function listOf(source: string): Promise<PairEntry[]> {
  let request = asked.get(source);
  if (!request || isOlderThan(request.at, FRESH)) {
    request = { at: Date.now(), answer: ex.symbols(source).catch(() => []) };
    asked.set(source, request);
  }
  const list = await request.answer;
  if (list.length === 0 && asked.get(source) === request) asked.delete(source);
  return list;
}

/** Returns one pair for each coin: that of the default exchange, or else the average of all exchanges. */
export function mergePairs(exchangePairs: readonly PairEntry[], averagePairs: readonly PairEntry[]): ExchangePair[] {
  const pairs = new Map<string, ExchangePair>();
  const addPair = (src: string, { sym, base: listedBase, p }: PairEntry): void => {
    const base = (listedBase ?? '').toUpperCase();
    if (!base || pairs.has(base)) return;
    const [name, sub] = [tokenName(base), tokenSub(base)];
    const searchText = { name: normalizeForSearch(name), sub: normalizeForSearch(sub) };
    pairs.set(base, { src, sym, base, p, kind: baseKind(base), name, sub, sought: searchText });
  };
  for (const entry of exchangePairs) addPair(DEFAULT_EXCHANGE, entry);
  for (const entry of averagePairs) addPair(AVERAGE_EXCHANGE, entry);
  return [...pairs.values()];
}

export async function loadExchangePairs(): Promise<ExchangePair[]> {
  const [exchangePairs, averagePairs] = await Promise.all([listOf(DEFAULT_EXCHANGE), listOf(AVERAGE_EXCHANGE)]);
  return mergePairs(exchangePairs, averagePairs);
}
