/** Candles of the average from those of the exchanges; the server makes them by this very code. */
import { MINUTE } from '../../foundation/time/durations';
import type { Adapter } from '../exchanges/adapters/adapter';
import { meanCandles } from './average';
import type { ExchangeId } from '../exchanges/exchanges';
import { intervalMs } from '../bars/intervals';
import type { Candles, Timeframe } from '../types';
import { settle } from '../asking/waiting';
import type { Range } from '../bars/windows';

interface Venue {
  ex: ExchangeId;
}
type Adapters = Readonly<Record<ExchangeId, Adapter>>;

const WAIT_MS = 7000;
/** A venue that would need more requests than this is left out while enough others serve. */
const LIGHT_REQUESTS = 12;
const ENOUGH_LIGHT = 3;

export function lightVenues<V extends Venue>(
  venues: readonly V[],
  tf: Timeframe,
  { from, to }: Range,
  adapters: Adapters,
): readonly V[] {
  const candles = (to - from) / (intervalMs(tf) ?? MINUTE);
  const light = venues.filter(({ ex }) => {
    const adapter = adapters[ex];
    return adapter.latestOnly || candles / (adapter.perPage?.(tf, from) ?? adapter.max) <= LIGHT_REQUESTS;
  });
  return light.length >= ENOUGH_LIGHT ? light : venues;
}

/** The earliest moment that an exchange still serves. */
function reach({ latestOnly, back, max }: Adapter, tf: Timeframe): number {
  const candles = latestOnly ? max : back;
  return candles ? Date.now() - candles * (intervalMs(tf) ?? MINUTE) : -Infinity;
}

/** Doesn't wait for the slowest. Empty when nobody gave a usable candle. */
export async function candlesOfVenues<V extends Venue>(
  venues: readonly V[],
  tf: Timeframe,
  { from }: Range,
  adapters: Adapters,
  ask: (venue: V) => Promise<Candles>,
): Promise<Candles> {
  const lists = await settle(venues.map(ask), WAIT_MS);
  const candles: Candles = meanCandles(
    tf,
    lists.map((list) => list ?? []),
  );
  // A gap says that nothing was traded only when somebody who reaches back so far answered in full,
  // and an empty answer only when all of them did: the coin may be new at the one that answered.
  const reaching = venues.map(({ ex }) => reach(adapters[ex], tf) <= from);
  const witnesses = lists.filter((_, place) => reaching[place] || !reaching.includes(true));
  const inFull = witnesses.filter((list) => list && !list.partial).length;
  const whole = inFull > 0 && (candles.length > 0 || inFull === witnesses.length);
  if (!whole) candles.partial = true;
  return candles;
}
