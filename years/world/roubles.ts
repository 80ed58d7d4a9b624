/** What a dollar costs in roubles: the market's price, and the exchangers' a little above it. */
import { marketAt } from './currencies';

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
export interface Heard {
  at: number;
  rate: number;
  /** Nobody told what the market paid at that moment. */
  isBlind?: boolean;
}

/** Then any price of that day is as good. */
const momentsOf = ({ at, isBlind }: Heard): number[] =>
  Array.from({ length: isBlind ? 24 : 1 }, (_, hours) => at + hours * HOUR);

/**
 * Of a whole day, for somebody who heard the exchangers on certain days: on any other day they stood as far from the market
 * as on the nearest of them. Two may be as near.
 */
export function roublesOn(
  day: string,
  ends: readonly number[],
  heard: ReadonlyMap<string, readonly Heard[]>,
): number[] {
  const date = Date.parse(day);
  let least = Infinity;
  let nearest: readonly Heard[] = [];
  for (const [other, words] of heard) {
    const away = Math.abs(Date.parse(other) - date);
    if (away <= least) nearest = away < least ? words : [...nearest, ...words];
    least = Math.min(least, away);
  }
  return nearest.flatMap((word) => [
    ...(word.isBlind && !least ? [word.rate] : []),
    ...momentsOf(word).flatMap((moment) =>
      [...ends, date + DAY].map((end) => (marketAt('RUB', end) * word.rate) / marketAt('RUB', moment)),
    ),
  ]);
}
