/** Averages the candles of several exchanges. The server uses this code too. */
import { MINUTE } from '../../foundation/time/durations';
import type { ExchangeAdapter } from '../exchanges/adapters/adapter';
import { calculateAverageCandles } from './average';
import type { ExchangeId } from '../exchanges/exchanges';
import { getFixedTimeframeLengthMs } from '../bars/intervals';
import type { Candles, Timeframe } from '../types';
import { waitForMostResults } from '../requests/time-limits';
import type { TimeRange } from '../bars/paged-candles';

interface Venue {
  ex: ExchangeId;
}
type Adapters = Readonly<Record<ExchangeId, ExchangeAdapter>>;

const WAIT_MS = 7000;
/**
 * The greatest number of requests that an exchange should need for the candles. Exchanges that need more are left out
 * if at least `ENOUGH_LIGHT` others remain.
 */
const LIGHT_REQUESTS = 12;
const ENOUGH_LIGHT = 3;

export function preferFastExchanges<V extends Venue>(
  venues: readonly V[],
  tf: Timeframe,
  { from, to }: TimeRange,
  adapters: Adapters,
): readonly V[] {
  const candles = (to - from) / (getFixedTimeframeLengthMs(tf) ?? MINUTE);
  const light = venues.filter(({ ex }) => {
    const adapter = adapters[ex];
    return adapter.latestOnly || candles / (adapter.perPage?.(tf, from) ?? adapter.max) <= LIGHT_REQUESTS;
  });
  return light.length >= ENOUGH_LIGHT ? light : venues;
}

/** Returns the earliest moment for which an exchange still has candles; -Infinity if there is no limit. */
function getEarliestServedTime({ latestOnly, back, max }: ExchangeAdapter, tf: Timeframe): number {
  const candles = latestOnly ? max : back;
  return candles ? Date.now() - candles * (getFixedTimeframeLengthMs(tf) ?? MINUTE) : -Infinity;
}

/**
 * Returns the candles of the exchanges' average price, normally without waiting for the slowest exchange. Empty when no
 * exchange returned a usable candle.
 */
export async function fetchAverageCandles<V extends Venue>(
  venues: readonly V[],
  tf: Timeframe,
  { from }: TimeRange,
  adapters: Adapters,
  fetchVenueCandles: (venue: V) => Promise<Candles>,
): Promise<Candles> {
  const lists = await waitForMostResults(venues.map(fetchVenueCandles), WAIT_MS);
  const candles: Candles = calculateAverageCandles(
    tf,
    lists.map((list) => list ?? []),
  );
  // A gap means that nothing was traded only when an exchange whose history reaches back that far sent a complete
  // response. An empty result means so only when all such exchanges did, because the coin may be new at the one that
  // responded.
  const reaching = venues.map(({ ex }) => getEarliestServedTime(adapters[ex], tf) <= from);
  const conclusiveLists = lists.filter((_, place) => reaching[place] || !reaching.includes(true));
  const inFull = conclusiveLists.filter((list) => list && !list.partial).length;
  const isComplete = inFull > 0 && (candles.length > 0 || inFull === conclusiveLists.length);
  if (!isComplete) candles.partial = true;
  return candles;
}
