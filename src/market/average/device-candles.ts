/** Candles of the average made on the device. */
import { T } from '../../foundation/i18n';
import { parseMexcTimeframe } from '../bars/intervals';
import { aggregateInfo } from './last-averages';
import { outlierExchanges } from './page-outlier-exchanges';
import { fetchAverageCandles, selectFastVenues } from './average-candles';
import { LIST } from '../exchanges/exchanges';
import { fetchExchangeCandles } from '../exchanges/one-exchange';
import { adapters } from '../exchanges/page-adapters';
import { type PairVenues, findPairVenues } from '../exchanges/pair-lists';
import { blocked } from '../exchanges/blocked-exchanges';
import type { Candles } from '../types';
import type { TimeRange } from '../bars/paged-candles';

type Venue = PairVenues['listings'][number];
export type OnFirstCandles = (candles: Candles) => void;

/** A venue whose price strays is left out of the candles too, and so is one that refuses this place. */
function usable(pair: string, listed: readonly Venue[]): readonly Venue[] {
  const listings = listed.filter(({ ex }) => !outlierExchanges.of(pair).includes(ex));
  const accepted = aggregateInfo(pair)?.venues ?? [];
  const agreeing = listings.filter(({ ex }) => accepted.includes(ex));
  const wanted = agreeing.length > 0 ? agreeing : listings;
  const serving = wanted.filter(({ ex }) => !blocked(ex));
  return serving.length > 0 ? serving : wanted;
}

function once(draw: OnFirstCandles | undefined): OnFirstCandles {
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

/** An exchange that lists the pair was silent a moment ago: it wasn't asked, and may know what the others don't. */
function someUnheard(pair: string, listings: readonly Venue[]): boolean {
  const silent = aggregateInfo(pair)?.failures ?? [];
  return listings.some(({ ex }) => silent.includes(ex) && !blocked(ex));
}

/** `quiet`: a time without trades is an empty answer, as it is to the server; a chart is told that there is nothing. */
export async function fetchDeviceAverageCandles(
  pair: string,
  tf: string,
  range: TimeRange,
  { quiet, onFirst }: { quiet?: boolean; onFirst?: OnFirstCandles | undefined } = {},
): Promise<Candles> {
  const { listings, failures } = await findPairVenues(pair);
  const venues = selectFastVenues(usable(pair, listings), parseMexcTimeframe(tf), range, adapters);
  const drawFirst = once(onFirst);
  const candles = await fetchAverageCandles(venues, parseMexcTimeframe(tf), range, adapters, async (venue) => {
    const list = await fetchExchangeCandles(venue, tf, range.from, range.to);
    drawFirst(list);
    return list;
  });
  if (candles.length > 0 || (quiet && !candles.partial && !someUnheard(pair, listings))) return candles;
  // As the server says it: most exchanges answered, and none of them has the pair.
  const unlisted = listings.length === 0 && failures.length < LIST.length / 2;
  throw Object.assign(new Error(T('Нет доступных сопоставимых котировок')), unlisted && { code: 'bad_symbol' });
}
