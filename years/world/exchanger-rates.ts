/** The exchangers' ruble rate, which lies a little above the market's. */
import { getMarketRate, getOfficialRate } from './currencies';

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;

/** The factor between the exchangers' rate and the market's, between about 1.015 and 1.035. */
function getExchangerMargin(timestamp: number): number {
  const date = timestamp / DAY_MS;
  return 1.025 + 0.008 * Math.sin(date / 40) + 0.001 * Math.sin(2.3 * date);
}

export function getExchangerRate(timestamp: number): number {
  // The rate changes slightly during the day, so that two devices rarely receive the same quote.
  return getMarketRate('RUB', timestamp) * getExchangerMargin(timestamp) * (1 + 0.0003 * Math.sin(timestamp / HOUR_MS));
}

/** A quote of the exchangers that a device has received. */
export interface ReceivedQuote {
  at: number;
  rate: number;
}

/** What the app can know of the market at a moment. */
export interface KnownMarket {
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
export function listPossibleExchangerRates(
  day: string,
  quotesByDay: ReadonlyMap<string, readonly ReceivedQuote[]>,
  { now, endsOf, isSilent }: KnownMarket,
): number[] {
  const date = Date.parse(day);
  let least = Infinity;
  let nearest: readonly (ReceivedQuote & { on: string })[] = [];
  for (const [on, quotes] of quotesByDay) {
    const away = Math.abs(Date.parse(on) - date);
    if (away <= least) nearest = [...(away < least ? [] : nearest), ...quotes.map((quote) => ({ ...quote, on }))];
    least = Math.min(least, away);
  }
  return nearest.flatMap(({ at, rate, on }) => {
    const paidAt = (end: number): number =>
      (getMarketRate('RUB', Math.min(end, now)) * rate) / getMarketRate('RUB', at);
    const byMarket = [...endsOf(day), date + DAY_MS].map(paidAt);
    if (!isSilent) return byMarket;
    const moves = getOfficialRate('RUB', day, now) / getOfficialRate('RUB', on, now);
    return [...byMarket, ...[rate, ...endsOf(on).map(paidAt)].map((units) => units * moves)];
  });
}
