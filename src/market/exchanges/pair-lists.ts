/** Stores on the device which exchange lists which pairs, so that the exchanges' complete lists are rarely needed. */
import { isOlderThan } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { store } from '../../foundation/store';
import { sleep } from '../../foundation/time/waiting';
import { getCommonPairSymbol, type ExchangeId, isExchangeId, EXCHANGE_LIST } from './exchanges';
import {
  onExchangePriceList,
  getExchangePriceList,
  PRICE_LIST_MAX_AGE_MS,
  type ListedPrice,
  getAllExchangePriceLists,
} from './price-lists';
import { getResultsWithin } from '../requests/time-limits';

interface PairList {
  at: number;
  /**
   * The exchange's own symbol for each pair, such as "BTC-USDT", by the name that all exchanges share, such as
   * "BTCUSDT".
   */
  symbols: Map<string, string>;
}

interface Stored {
  v: 1;
  x: Record<string, { at: number; l: string[] }>;
}

export interface PairVenues {
  listings: { ex: ExchangeId; sym: string; included: true }[];
  /** The exchanges whose list of pairs isn't known, so they may have the pair too. */
  failures: ExchangeId[];
}

const FILE = 'qz-pairs';
const RENEW_MS = 6 * HOUR;
/**
 * How old a cached price list may be, in milliseconds, to tell which pairs an exchange lists. An older list is
 * downloaded again.
 */
const LIST_AGE_MS = 600_000;
const WRITE_MS = 4000;
const REFRESH_MS = 60_000;
const BETWEEN_MS = 2500;
/**
 * If the pair lists of at least this many exchanges are stored, a pair found in them needs no request. With fewer
 * stored lists, the exchanges' current lists are loaded first.
 */
const ENOUGH = 5;
const FIRST_WAIT_MS = 3000;
const LAST_WAIT_MS = 9000;

let lists: Map<ExchangeId, PairList> | undefined;
let writing: ReturnType<typeof setTimeout> | undefined;
let refreshedAt = -Infinity;
let refreshing = false;

function createPairList(ex: ExchangeId, at: number, symbols: Iterable<string>): PairList {
  const list: PairList = { at, symbols: new Map() };
  for (const sym of symbols) {
    const pair = getCommonPairSymbol(ex, sym);
    if (pair) list.symbols.set(pair, sym);
  }
  return list;
}

function loadPairLists(): Map<ExchangeId, PairList> {
  if (lists) return lists;
  lists = new Map();
  const stored = store.loadAux(FILE) as Partial<Stored> | null;
  if (stored?.v !== 1 || typeof stored.x !== 'object') return lists;
  for (const [ex, entry] of Object.entries(stored.x ?? {})) {
    if (!isExchangeId(ex) || !Array.isArray(entry?.l)) continue;
    const list = createPairList(
      ex,
      Number(entry.at) || 0,
      entry.l.filter((sym) => typeof sym === 'string'),
    );
    if (list.symbols.size > 0) lists.set(ex, list);
  }
  return lists;
}

function savePairLists(): void {
  const x = Object.fromEntries(
    [...loadPairLists()].map(([ex, { at, symbols }]) => [ex, { at, l: [...symbols.values()] }]),
  );
  store.saveAux(FILE, { v: 1, x } satisfies Stored);
}

/** Stores the pairs of an exchange. If the request failed or returned no usable pair, the old list stays. */
function storePairList(ex: ExchangeId, rows: readonly ListedPrice[]): void {
  if (rows.length === 0) return;
  loadPairLists().set(
    ex,
    createPairList(
      ex,
      Date.now(),
      rows.map((row) => row.sym),
    ),
  );
  clearTimeout(writing);
  writing = setTimeout(savePairLists, WRITE_MS);
}
onExchangePriceList(storePairList);

/** Loads missing and old pair lists in the background, one exchange at a time. */
async function refreshOldLists(): Promise<void> {
  if (refreshing || !isOlderThan(refreshedAt, REFRESH_MS)) return;
  refreshing = true;
  refreshedAt = Date.now();
  for (const [ex] of EXCHANGE_LIST) {
    if (!isOlderThan(loadPairLists().get(ex)?.at, RENEW_MS)) continue;
    await getExchangePriceList(ex, LIST_AGE_MS);
    await sleep(BETWEEN_MS);
  }
  refreshing = false;
}

function findKnownVenues(pair: string): PairVenues {
  const venues: PairVenues = { listings: [], failures: [] };
  for (const [ex] of EXCHANGE_LIST) {
    const list = loadPairLists().get(ex);
    const sym = list?.symbols.get(pair);
    if (!list) venues.failures.push(ex);
    else if (sym) venues.listings.push({ ex, sym, included: true });
  }
  return venues;
}

/**
 * Returns the exchanges that list a pair. If the pair lists of most exchanges are stored and one of them has the pair,
 * the stored lists are used at once. Otherwise the function first waits a limited time for the exchanges' lists.
 */
export async function findExchangesListingPair(pair: string): Promise<PairVenues> {
  const enough = loadPairLists().size >= ENOUGH;
  let venues = findKnownVenues(pair);
  if (enough && venues.listings.length > 0) {
    void refreshOldLists();
    return venues;
  }
  const look = async (maxAgeMs: number, waitMs: number) => {
    await getResultsWithin([getAllExchangePriceLists(maxAgeMs)], waitMs);
    return findKnownVenues(pair);
  };
  venues = await look(enough ? LIST_AGE_MS : PRICE_LIST_MAX_AGE_MS, FIRST_WAIT_MS);
  return enough || venues.listings.length > 0 ? venues : look(PRICE_LIST_MAX_AGE_MS, LAST_WAIT_MS);
}
