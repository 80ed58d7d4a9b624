/** The average of a pair made on the device, from one small request to each exchange that lists it. */
import { isOlderThan, isCoolingDown } from '../../foundation/time/age';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { valueAtPath } from '../../foundation/untrusted';
import { isPrice, isPriced, type PricedAverage } from './average';
import { keepOpen, recentOpen } from './recent-opens';
import type { ExchangeId } from '../exchanges/exchanges';
import { keepAverage } from './last-averages';
import { outlierExchanges } from './page-outlier-exchanges';
import { Untraded } from '../exchanges/adapters/adapter';
import { exchangeTicker } from '../exchanges/one-exchange';
import { type PairVenues, pairVenues } from '../exchanges/pair-lists';
import { snapshot } from '../exchanges/snapshots';
import { within } from '../asking/waiting';

type Venue = PairVenues['listings'][number];

interface VenueQuote {
  p: number | null;
  open: number | null;
  at: number;
}

const QUOTE_MS = 4000;
const REST_MS = 60_000;
const WAIT_MS = 6000;
/** An exchange asked for more pairs than this within the time gives its whole list instead. */
const SINGLE_PAIRS = 8;
const DEMAND_MS = 30_000;
const LIST_AGE_MS = 20_000;
const LIST_OPEN_MS = 300_000;

/** By "<exchange>:<symbol>". */
const quotes = new Map<string, VenueQuote>();
const inFlight = new Map<string, Promise<VenueQuote>>();
const restUntil = new Map<string, number>();
/** The venues that answered last that they have no price: those are not silent. */
const untraded = new Set<string>();
const demand = new Map<ExchangeId, Map<string, number>>();

// The device was offline: that was no fault of the exchanges'.
QZ.on('net:online', () => restUntil.clear());

async function askQuote(ex: ExchangeId, sym: string): Promise<VenueQuote> {
  const venue = `${ex}:${sym}`;
  const { p, open } = await exchangeTicker({ ex, sym }).finally(() => inFlight.delete(venue));
  const quote = { p, open: isPrice(open) ? open : null, at: Date.now() };
  quotes.set(venue, quote);
  if (quote.open !== null) keepOpen(ex, sym, quote.open);
  return quote;
}

function pairQuote(ex: ExchangeId, sym: string): Promise<VenueQuote> {
  const venue = `${ex}:${sym}`;
  const kept = quotes.get(venue);
  const pending = inFlight.get(venue);
  if (pending) return pending;
  if (kept && !isOlderThan(kept.at, QUOTE_MS)) return Promise.resolve(kept);
  const asked = askQuote(ex, sym);
  inFlight.set(venue, asked);
  return asked;
}

async function listQuote(ex: ExchangeId, sym: string, pair: string): Promise<VenueQuote> {
  const row = (await snapshot(ex, LIST_AGE_MS)).rows.find(({ canonical }) => canonical === pair);
  if (row && !row.stale && row.p === null) throw new Untraded(ex);
  if (!row || !isPrice(row.p)) throw new Error(ex);
  return { p: row.p, open: isPrice(row.open) ? row.open : recentOpen(ex, sym, LIST_OPEN_MS), at: row.at };
}

/** How many pairs this exchange was asked for lately, this one included. */
function countDemand(ex: ExchangeId, pair: string): number {
  const pairs = demand.get(ex) ?? new Map<string, number>();
  demand.set(ex, pairs);
  pairs.set(pair, Date.now());
  for (const [other, at] of pairs) if (isOlderThan(at, DEMAND_MS)) pairs.delete(other);
  return pairs.size;
}

function rest(venue: string): void {
  restUntil.set(venue, Date.now() + REST_MS);
}

async function venueQuote({ ex, sym }: Venue, pair: string, hot: boolean): Promise<VenueQuote | null> {
  const venue = `${ex}:${sym}`;
  if (isCoolingDown(restUntil.get(venue), REST_MS)) return null;
  const many = !hot && countDemand(ex, pair) > SINGLE_PAIRS;
  try {
    const quote = await (many ? listQuote(ex, sym, pair) : pairQuote(ex, sym));
    restUntil.delete(venue);
    untraded.delete(venue);
    return quote;
  } catch (error) {
    // Some refuse the request for a pair that they have closed.
    if (error instanceof Untraded || valueAtPath(error, 'status') === 400) untraded.add(venue);
    else untraded.delete(venue);
    rest(venue);
    return null;
  }
}

export async function deviceAverage(pair: string, hot: boolean): Promise<PricedAverage> {
  const { listings, failures } = await pairVenues(pair);
  const answers = await within(
    listings.map((venue) => venueQuote(venue, pair, hot)),
    WAIT_MS,
  );
  const silent: ExchangeId[] = [];
  const rows = listings.map(({ ex, sym }, place) => {
    const answer = answers[place];
    if (answer === undefined) rest(`${ex}:${sym}`);
    if (!answer && !untraded.has(`${ex}:${sym}`)) silent.push(ex);
    return { ex, sym, p: answer?.p ?? null, open: answer?.open ?? null, at: answer?.at ?? null };
  });
  const traded = rows.filter(({ ex, sym }) => !untraded.has(`${ex}:${sym}`));
  const quote = keepAverage(pair, outlierExchanges.mean(pair, rows), new Set([...failures, ...silent]), traded);
  if (!isPriced(quote)) throw new Error(T('Нет доступных сопоставимых котировок'));
  return quote;
}
