/** What a dollar costs in roubles: the market's price, and the exchangers' a little above it. */
import { marketAt, setOn } from './currencies';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** What exchangers add to the market's price: between 1.5 and 3.5 %, a little more or less from day to day. */
function distance(moment: number): number {
  const date = moment / DAY;
  return 1.025 + 0.008 * Math.sin(date / 40) + 0.001 * Math.sin(2.3 * date);
}

export function roublesAt(moment: number): number {
  // They move a little all day: so two devices have hardly ever heard the same.
  return marketAt('RUB', moment) * distance(moment) * (1 + 0.0003 * Math.sin(moment / HOUR));
}

/** What somebody heard of the exchangers. */
export interface ReceivedRate {
  at: number;
  rate: number;
}

/** What can be known of the market. */
export interface Known {
  now: number;
  endsOf: (day: string) => readonly number[];
  /** It tells nothing: a word stays as it was said, and on other days it goes along with the bank's. */
  isSilent: boolean;
}

/**
 * Of a whole day, for somebody who heard the exchangers on certain days: on any other day they stood as far from the market
 * as on the nearest of them. Two may be as near.
 */
export function roublesOn(
  day: string,
  heard: ReadonlyMap<string, readonly ReceivedRate[]>,
  { now, endsOf, isSilent }: Known,
): number[] {
  const date = Date.parse(day);
  let least = Infinity;
  let nearest: readonly (ReceivedRate & { on: string })[] = [];
  for (const [on, words] of heard) {
    const away = Math.abs(Date.parse(on) - date);
    if (away <= least) nearest = [...(away < least ? [] : nearest), ...words.map((word) => ({ ...word, on }))];
    least = Math.min(least, away);
  }
  return nearest.flatMap(({ at, rate, on }) => {
    const paidAt = (end: number): number => (marketAt('RUB', Math.min(end, now)) * rate) / marketAt('RUB', at);
    const byMarket = [...endsOf(day), date + DAY].map(paidAt);
    if (!isSilent) return byMarket;
    const moves = setOn('RUB', day, now) / setOn('RUB', on, now);
    return [...byMarket, ...[rate, ...endsOf(on).map(paidAt)].map((units) => units * moves)];
  });
}
