/**
 * Averages the candles of several exchanges on the device. This is needed when the server's average is slow or
 * unavailable, and for timeframes that the server doesn't offer, such as seconds and months.
 */
import { T } from '../../foundation/i18n';
import { parseMexcTimeframe } from '../bars/intervals';
import { getLastAverageQuote } from './last-averages';
import { outlierExchanges } from './page-outlier-exchanges';
import { fetchAverageCandles, preferFastExchanges } from './average-candles';
import { EXCHANGE_LIST } from '../exchanges/exchanges';
import { fetchExchangeCandles } from '../exchanges/one-exchange';
import { exchangeAdapters } from '../exchanges/page-adapters';
import { type PairVenues, findExchangesListingPair } from '../exchanges/pair-lists';
import { isExchangeBlocked } from '../exchanges/blocked-exchanges';
import type { Candles } from '../types';
import type { TimeRange } from '../bars/paged-candles';

type Venue = PairVenues['listings'][number];
export type OnFirstCandles = (candles: Candles) => void;

/**
 * Selects the exchanges whose candles are averaged for a pair. Exchanges whose price is or may be an outlier are left
 * out. Of the others, those that the pair's latest average price includes are preferred. Exchanges that refuse the
 * user's region are used only if there are no others.
 */
function selectUsableVenues(pair: string, venues: readonly Venue[]): readonly Venue[] {
  const listings = venues.filter(({ ex }) => !outlierExchanges.listUnconfirmed(pair).includes(ex));
  const accepted = getLastAverageQuote(pair)?.venues ?? [];
  const agreeing = listings.filter(({ ex }) => accepted.includes(ex));
  const wanted = agreeing.length > 0 ? agreeing : listings;
  const serving = wanted.filter(({ ex }) => !isExchangeBlocked(ex));
  return serving.length > 0 ? serving : wanted;
}

function callOnce(draw: OnFirstCandles | undefined): OnFirstCandles {
  let waiting = draw;
  return (candles) => {
    if (!waiting || candles.length === 0) return;
    const drawFirst = waiting;
    waiting = undefined;
    try {
      drawFirst(candles);
    } catch (error) {
      console.error('first candles', error);
    }
  };
}

/**
 * Whether an exchange that lists the pair was unreachable at the last price request. It may have candles that the
 * others lack.
 */
function hasUnreachableVenue(pair: string, listings: readonly Venue[]): boolean {
  const unreachable = getLastAverageQuote(pair)?.failures ?? [];
  return listings.some(({ ex }) => unreachable.includes(ex) && !isExchangeBlocked(ex));
}

/**
 * Calculates the candles of a pair's average price from those of the exchanges. Throws if there are none, so that a
 * chart can show the reason. If `quiet` is set and it is certain that nothing was traded, an empty list is returned
 * instead.
 */
export async function fetchAverageCandlesFromExchanges(
  pair: string,
  timeframe: string,
  range: TimeRange,
  { quiet, onFirst }: { quiet?: boolean; onFirst?: OnFirstCandles | undefined } = {},
): Promise<Candles> {
  const { listings, failures } = await findExchangesListingPair(pair);
  const venues = preferFastExchanges(
    selectUsableVenues(pair, listings),
    parseMexcTimeframe(timeframe),
    range,
    exchangeAdapters,
  );
  const drawFirst = callOnce(onFirst);
  const candles = await fetchAverageCandles(
    venues,
    parseMexcTimeframe(timeframe),
    range,
    exchangeAdapters,
    async (venue) => {
      const list = await fetchExchangeCandles(venue, timeframe, range.from, range.to);
      drawFirst(list);
      return list;
    },
  );
  if (candles.length > 0 || (quiet && !candles.partial && !hasUnreachableVenue(pair, listings))) return candles;
  // As on the server, a pair counts as unlisted if most exchanges responded and none of them lists it.
  const unlisted = listings.length === 0 && failures.length < EXCHANGE_LIST.length / 2;
  throw Object.assign(new Error(T('Нет доступных сопоставимых котировок')), unlisted && { code: 'bad_symbol' });
}
