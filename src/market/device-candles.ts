/** Candles of the average made on the device from those of the exchanges. */
import { T } from '../foundation/i18n';
import type { Adapter } from './adapters/adapter';
import { meanCandles } from './average';
import { fromMexc, intervalMs } from './intervals';
import { aggregateInfo } from './last-averages';
import { exchangeCandles } from './one-exchange';
import { adapters } from './page-adapters';
import { type PairVenues, pairVenues } from './pair-lists';
import { blocked } from './refusals';
import type { Candles } from './types';
import { settle } from './waiting';
import type { Range } from './windows';

type Venue = PairVenues['listings'][number];
export type DrawFirst = (candles: Candles) => void;

const WAIT_MS = 7000;
/** A venue that would need more requests than this is left out while enough others serve. */
const LIGHT_REQUESTS = 12;
const ENOUGH_LIGHT = 3;

/** The earliest moment that an exchange still serves. */
function reach({ latestOnly, back, max }: Adapter, length: number): number {
  const candles = latestOnly ? max : back;
  return candles ? Date.now() - candles * length : -Infinity;
}

/** A venue whose price strays is left out of the candles too. */
function chosen(pair: string, listings: readonly Venue[], { from, to }: Range, length: number): readonly Venue[] {
  const accepted = aggregateInfo(pair)?.venues ?? [];
  const agreeing = listings.filter(({ ex }) => accepted.includes(ex));
  const wanted = agreeing.length > 0 ? agreeing : listings;
  const serving = wanted.filter(({ ex }) => !blocked(ex));
  const usable = serving.length > 0 ? serving : wanted;
  const light = usable.filter(({ ex }) => {
    const { latestOnly, max } = adapters[ex];
    return latestOnly || (to - from) / length / max <= LIGHT_REQUESTS;
  });
  return light.length >= ENOUGH_LIGHT ? light : usable;
}

function once(draw: DrawFirst | undefined): DrawFirst {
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

export async function deviceCandles(pair: string, tf: string, range: Range, onFirst?: DrawFirst): Promise<Candles> {
  const length = intervalMs(fromMexc(tf)) ?? 60_000;
  const venues = chosen(pair, (await pairVenues(pair)).listings, range, length);
  const drawFirst = once(onFirst);
  const lists = await settle(venues.map(async (venue) => {
    const candles = await exchangeCandles(venue, tf, range.from, range.to);
    drawFirst(candles);
    return candles;
  }), WAIT_MS);

  const candles: Candles = meanCandles(fromMexc(tf), lists.map((list) => list ?? []));
  if (candles.length === 0) throw new Error(T('Нет доступных сопоставимых котировок'));
  // A gap says that nothing was traded only when somebody who reaches back so far answered in full.
  const reaching = venues.map(({ ex }) => reach(adapters[ex], length) <= range.from);
  const whole = lists.some((list, place) => list && !list.partial && (reaching[place] || !reaching.includes(true)));
  if (!whole) candles.partial = true;
  return candles;
}
