/** The exchangers' ruble rate, which lies a little above the market's. */
import { marketAt, setOn } from './currencies';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** The factor between the exchangers' rate and the market's, between about 1.015 and 1.035. */
function distance(timestamp: number): number {
  const date = timestamp / DAY;
  return 1.025 + 0.008 * Math.sin(date / 40) + 0.001 * Math.sin(2.3 * date);
}

export function roublesAt(timestamp: number): number {
  // The rate changes slightly during the day, so that two devices rarely receive the same quote.
  return marketAt('RUB', timestamp) * distance(timestamp) * (1 + 0.0003 * Math.sin(timestamp / HOUR));
}

/** A quote of the exchangers that a device has received. */
export interface ReceivedRate {
  at: number;
  rate: number;
}

/** What the app can know of the market at a moment. */
export interface Known {
  now: number;
  endsOf: (day: string) => readonly number[];
  /**
   * Whether the source of market rates is unavailable. Quotes are then used as they are, or adjusted by the bank's rate
   * for other days.
   */
  isSilent: boolean;
}

/**
 * The ruble rates that are right for a past day: the market's rate at midnight plus the exchangers' margin of the
 * nearest day with quotes. Two days may be equally near.
 */
export function roublesOn(
  day: string,
  quotesByDay: ReadonlyMap<string, readonly ReceivedRate[]>,
  { now, endsOf, isSilent }: Known,
): number[] {
  const date = Date.parse(day);
  let least = Infinity;
  let nearest: readonly (ReceivedRate & { on: string })[] = [];
  for (const [on, quotes] of quotesByDay) {
    const away = Math.abs(Date.parse(on) - date);
    if (away <= least) nearest = [...(away < least ? [] : nearest), ...quotes.map((quote) => ({ ...quote, on }))];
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
