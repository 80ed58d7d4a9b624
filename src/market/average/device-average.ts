/**
 * Calculates the average price of a pair on the device, from the current prices at the exchanges that list the pair.
 */
import { isOlderThan, isCoolingDown } from '../../foundation/time/age';
import { T } from '../../foundation/i18n';
import { on } from '../../foundation/bus';
import { getValueAtPath } from '../../foundation/type-guards';
import { isValidPrice, hasAveragePrice, type PricedAverage } from './average';
import { storePrice24HoursAgo, getPrice24HoursAgo } from './prices-24-hours-ago';
import type { ExchangeId } from '../exchanges/exchanges';
import { createAndStoreAverageQuote } from './last-averages';
import { outlierExchanges } from './page-outlier-exchanges';
import { PairNoLongerTradedError } from '../exchanges/adapters/adapter';
import { fetchExchangeTicker } from '../exchanges/one-exchange';
import { type PairVenues, findExchangesListingPair } from '../exchanges/pair-lists';
import { getExchangePriceList } from '../exchanges/price-lists';
import { getResultsWithin } from '../requests/time-limits';

type Venue = PairVenues['listings'][number];

interface VenueQuote {
  p: number | null;
  open: number | null;
  at: number;
}

const QUOTE_MS = 4000;
const COOLDOWN_MS = 60_000;
const TIMEOUT_MS = 6000;
/**
 * The number of pairs that are requested one by one from an exchange within `DEMAND_MS`. Beyond this number, the
 * exchange's complete price list is normally requested instead.
 */
const SINGLE_PAIRS = 8;
const DEMAND_MS = 30_000;
const LIST_AGE_MS = 20_000;
const LIST_OPEN_MS = 300_000;

/** The latest quotes by "<exchange>:<symbol>". */
const quotes = new Map<string, VenueQuote>();
const inFlight = new Map<string, Promise<VenueQuote>>();
const cooldownUntil = new Map<string, number>();
/**
 * Pairs that an exchange lists but doesn't trade any more, as "<exchange>:<symbol>". Such an exchange has responded, so
 * it doesn't count as unreachable.
 */
const untradedVenues = new Set<string>();
const requestedPairs = new Map<ExchangeId, Map<string, number>>();

// The device was offline, so the failed requests say nothing about the exchanges.
on('net:online', () => cooldownUntil.clear());

async function requestQuote(ex: ExchangeId, sym: string): Promise<VenueQuote> {
  const venue = `${ex}:${sym}`;
  const { p, open } = await fetchExchangeTicker({ ex, sym }).finally(() => inFlight.delete(venue));
  const quote = { p, open: isValidPrice(open) ? open : null, at: Date.now() };
  quotes.set(venue, quote);
  if (quote.open !== null) storePrice24HoursAgo(ex, sym, quote.open);
  return quote;
}

function getPairQuote(ex: ExchangeId, sym: string): Promise<VenueQuote> {
  const venue = `${ex}:${sym}`;
  const cached = quotes.get(venue);
  const pending = inFlight.get(venue);
  if (pending) return pending;
  if (cached && !isOlderThan(cached.at, QUOTE_MS)) return Promise.resolve(cached);
  const request = requestQuote(ex, sym);
  inFlight.set(venue, request);
  return request;
}

async function getQuoteFromList(ex: ExchangeId, sym: string, pair: string): Promise<VenueQuote> {
  const row = (await getExchangePriceList(ex, LIST_AGE_MS)).rows.find(({ canonical }) => canonical === pair);
  if (row && !row.stale && row.p === null) throw new PairNoLongerTradedError(ex);
  if (!row || !isValidPrice(row.p)) throw new Error(ex);
  return { p: row.p, open: isValidPrice(row.open) ? row.open : getPrice24HoursAgo(ex, sym, LIST_OPEN_MS), at: row.at };
}

/** Returns how many different pairs were requested from an exchange within the last `DEMAND_MS`, including this one. */
function countRequestedPairs(ex: ExchangeId, pair: string): number {
  const pairs = requestedPairs.get(ex) ?? new Map<string, number>();
  requestedPairs.set(ex, pairs);
  pairs.set(pair, Date.now());
  for (const [other, at] of pairs) if (isOlderThan(at, DEMAND_MS)) pairs.delete(other);
  return pairs.size;
}

function startCooldown(venue: string): void {
  cooldownUntil.set(venue, Date.now() + COOLDOWN_MS);
}

async function fetchVenueQuote(
  { ex, sym }: Venue,
  pair: string,
  shouldRequestIndividually: boolean,
): Promise<VenueQuote | null> {
  const venue = `${ex}:${sym}`;
  if (isCoolingDown(cooldownUntil.get(venue), COOLDOWN_MS)) return null;
  const many = !shouldRequestIndividually && countRequestedPairs(ex, pair) > SINGLE_PAIRS;
  try {
    const quote = await (many ? getQuoteFromList(ex, sym, pair) : getPairQuote(ex, sym));
    cooldownUntil.delete(venue);
    untradedVenues.delete(venue);
    return quote;
  } catch (error) {
    // Some exchanges respond with status 400 for a pair that isn't traded any more.
    if (error instanceof PairNoLongerTradedError || getValueAtPath(error, 'status') === 400) untradedVenues.add(venue);
    else untradedVenues.delete(venue);
    startCooldown(venue);
    return null;
  }
}

/**
 * Averages a pair's current prices at the exchanges. `shouldRequestIndividually` is set for pairs on open charts. Their
 * prices are never taken from an exchange's complete price list, which is some seconds old.
 */
export async function fetchAverageFromExchanges(
  pair: string,
  shouldRequestIndividually: boolean,
): Promise<PricedAverage> {
  const { listings, failures } = await findExchangesListingPair(pair);
  const answers = await getResultsWithin(
    listings.map((venue) => fetchVenueQuote(venue, pair, shouldRequestIndividually)),
    TIMEOUT_MS,
  );
  const unreachable: ExchangeId[] = [];
  const rows = listings.map(({ ex, sym }, place) => {
    const answer = answers[place];
    if (answer === undefined) startCooldown(`${ex}:${sym}`);
    if (!answer && !untradedVenues.has(`${ex}:${sym}`)) unreachable.push(ex);
    return { ex, sym, p: answer?.p ?? null, open: answer?.open ?? null, at: answer?.at ?? null };
  });
  const traded = rows.filter(({ ex, sym }) => !untradedVenues.has(`${ex}:${sym}`));
  const quote = createAndStoreAverageQuote(
    pair,
    outlierExchanges.averageWithoutOutliers(pair, rows),
    new Set([...failures, ...unreachable]),
    traded,
  );
  if (!hasAveragePrice(quote)) throw new Error(T('Нет доступных сопоставимых котировок'));
  return quote;
}
