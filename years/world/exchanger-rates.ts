/**
 * The ruble rate of exchangers, the services that change money through bank cards. It is a little above the market's
 * rate.
 */
import { getMarketRate, getOfficialRate } from './currencies';

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;

/** Returns the exchangers' rate divided by the market's rate, which varies between about 1.015 and 1.035. */
function getExchangerMargin(timestamp: number): number {
  const date = timestamp / DAY_MS;
  return 1.025 + 0.008 * Math.sin(date / 40) + 0.001 * Math.sin(2.3 * date);
}

export function getExchangerRate(timestamp: number): number {
  // The rate changes slightly during the day, so that two devices rarely receive the same quote.
  return getMarketRate('RUB', timestamp) * getExchangerMargin(timestamp) * (1 + 0.0003 * Math.sin(timestamp / HOUR_MS));
}

/** The exchangers' rate in rubles per dollar, as a device received it at the time `at`. */
export interface ReceivedQuote {
  at: number;
  rate: number;
}

/**
 * What the right rate of a past day depends on, apart from the quotes. `endsOf` returns the moments at which a day
 * ended in the user's time zones.
 */
export interface KnownMarket {
  now: number;
  endsOf: (day: string) => readonly number[];
  /**
   * Whether the source of market rates was unavailable at any time in the last hour. The app may then have used a quote
   * as it is, or converted it to another day by the change in the central bank's rate.
   */
  isSilent: boolean;
}

/**
 * Returns the ruble rates that are right for a past day: the market's rate at midnight, raised by the exchangers'
 * margin on the nearest day with quotes. If two days are equally near, the margins of both are right.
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
