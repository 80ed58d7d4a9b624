/**
 * The complete price lists of the exchanges. Each has thousands of pairs, so the lists are shared and cached for a
 * short time.
 */
import { on } from '../../foundation/bus';
import { isOlderThan } from '../../foundation/time/age';
import { getCommonPairSymbol, type ExchangeId, EXCHANGE_LIST } from './exchanges';
import type { ListedPair } from './adapters/adapter';
import { exchangeAdapters } from './page-adapters';
import { requestUnlessBlocked } from './blocked-exchanges';

export interface ListedPrice {
  ex: ExchangeId;
  sym: string;
  canonical: string;
  p: number | null;
  open: number | null;
  at: number;
  /**
   * Whether the time that the exchange reports for this price differs from the device's time by two minutes or more.
   * Such a price isn't used.
   */
  stale: boolean;
}

export interface ExchangePriceList {
  ex: ExchangeId;
  at: number;
  rows: ListedPrice[];
  error: boolean;
}

export const PRICE_LIST_MAX_AGE_MS = 10_000;
const STALE_MS = 120_000;

const lastPriceLists = new Map<ExchangeId, ExchangePriceList>();
const inFlight = new Map<ExchangeId, Promise<ExchangePriceList>>();
type Listener = (exchange: ExchangeId, rows: readonly ListedPrice[]) => void;
const listeners: Listener[] = [];

// Without a connection all requests fail, so those that failed say nothing about the exchanges.
on('server:conn', (isConnected) => {
  if (!isConnected) return;
  for (const [exchange, { error }] of lastPriceLists) if (error) lastPriceLists.delete(exchange);
});

/** Calls the listener after every request for a price list. The list is empty if the request failed. */
export function onExchangePriceList(listener: Listener): void {
  listeners.push(listener);
}

function createRows(exchange: ExchangeId, { sym, p, open, at }: ListedPair, now: number): ListedPrice[] {
  const canonical = getCommonPairSymbol(exchange, sym);
  if (!canonical) return [];
  const time = at && at > 0 ? at : now;
  const stale = Math.abs(time - now) >= STALE_MS;
  return [{ ex: exchange, sym, canonical, p: stale ? null : p, open: stale ? null : (open ?? null), at: time, stale }];
}

async function requestPriceList(exchange: ExchangeId): Promise<ExchangePriceList> {
  let snapshot: ExchangePriceList;
  try {
    const pairs = await requestUnlessBlocked(exchange, () => exchangeAdapters[exchange].symbols());
    const at = Date.now();
    snapshot = { ex: exchange, at, rows: pairs.flatMap((pair) => createRows(exchange, pair, at)), error: false };
  } catch {
    snapshot = { ex: exchange, at: Date.now(), rows: [], error: true };
  }
  lastPriceLists.set(exchange, snapshot);
  inFlight.delete(exchange);
  for (const listener of listeners) listener(exchange, snapshot.rows);
  return snapshot;
}

/**
 * Returns the price list of an exchange. Never fails: a failed request returns an empty list with `error`, which is
 * cached as long as a successful one.
 */
export function getExchangePriceList(
  exchange: ExchangeId,
  maxAgeMs = PRICE_LIST_MAX_AGE_MS,
): Promise<ExchangePriceList> {
  const pending = inFlight.get(exchange);
  if (pending) return pending;
  const cached = lastPriceLists.get(exchange);
  if (cached && !isOlderThan(cached.at, maxAgeMs)) return Promise.resolve(cached);
  const fresh = requestPriceList(exchange);
  inFlight.set(exchange, fresh);
  return fresh;
}

export function getAllExchangePriceLists(maxAgeMs?: number): Promise<ExchangePriceList[]> {
  return Promise.all(EXCHANGE_LIST.map(([ex]) => getExchangePriceList(ex, maxAgeMs)));
}
