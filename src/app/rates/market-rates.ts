/** The market's exchange rates of the dollar at the end of past days. */
import { type KnownRate, DAYS_AWAY_OF_UNFINISHED_DAY } from '../../diary/days/merge-day-records';
import type { Day, ExchangerQuote, EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { addDays, getEndOfDay, getToday } from '../../foundation/time/days';
import { DAY, HOUR } from '../../foundation/time/durations';
import { getTimeframeLengthMs } from '../../market/bars/timeframes';
import { MAX_BANK_HOLIDAY_DAYS } from '../../market/rates/parse-bank-answer';
import { cb } from '../../market/rates/cb';
import { yahoo } from '../../market/shares/yahoo';
import { forwardFillRates } from './forward-fill-rates';

/**
 * For how many past days hourly rates are used. These days get the rate at the user's midnight. Older days get the rate
 * at midnight in London.
 */
const DAYS_WITH_HOURLY_RATES = 400;
/**
 * For how many past days the market's rates at each quarter of an hour are used. Exchangers' quotes are compared with
 * these rates. If any of the quotes is older, hourly rates are used for all of them.
 */
const DAYS_WITH_QUARTER_HOURLY_RATES = 31;
/**
 * The maximum age of a rate that is used for a later moment. Trading never pauses for this long, even at a weekend with
 * holidays.
 */
const LONGEST_CLOSURE = 5 * DAY;

/** Whether a moment is at a weekend, when nothing is traded and the last rate holds. */
const isWeekend = (moment: number): boolean => [0, 6].includes(new Date(moment - 1).getUTCDay());

/**
 * Fetches the market's rates at the given moments, which may be in any order. Moments without a rate are missing in the
 * result.
 */
async function fetchRatesAt(
  code: string,
  moments: readonly EpochMilliseconds[],
): Promise<Map<EpochMilliseconds, KnownRate>> {
  const rates = new Map<EpochMilliseconds, KnownRate>();
  if (moments.length === 0) return rates;
  // Hourly rates aren't exact enough for moments between full hours of UTC, such as midnight in some time zones.
  const tf = moments.every((moment) => moment % HOUR === 0) ? '1h' : '15m';
  const length = getTimeframeLengthMs(tf);
  const rows = await yahoo.history(
    `${code}=X`,
    tf,
    Math.min(...moments) - DAY - LONGEST_CLOSURE,
    Math.max(...moments) + LONGEST_CLOSURE,
  );
  for (const moment of moments) {
    const place = rows.findLastIndex(([t]) => t + length <= moment);
    const [t, , , , rate] = rows[place] ?? [];
    if (!t || !rate || moment - t > LONGEST_CLOSURE) continue;
    // The moment can be in the future, because a device farther east may have closed a day that isn't over here yet.
    const isClosedAtWeekend = moment <= Date.now() && isWeekend(moment);
    const isSettled = place + 1 < rows.length || t + 2 * length > moment || isClosedAtWeekend;
    rates.set(moment, { rate, away: isSettled ? 0 : DAYS_AWAY_OF_UNFINISHED_DAY });
  }
  return rates;
}

/** Adds the market's rate at the moment of each quote, if the quote was stored without it. */
export async function addMarketRatesToExchangerQuotes<Quote extends ExchangerQuote>(
  currency: string,
  quotes: readonly Quote[],
): Promise<Quote[]> {
  const momentsWithoutRate = quotes.flatMap(({ market, at }) => (market || !at ? [] : at));
  // Rates for each quarter of an hour are used if the source still has them, because a rate can change a lot within an
  // hour.
  const step = momentsWithoutRate.some((at) => isOlderThan(at, DAYS_WITH_QUARTER_HOURLY_RATES * DAY)) ? HOUR : HOUR / 4;
  const nearest = (moment: EpochMilliseconds): EpochMilliseconds => Math.round(moment / step) * step;
  const then = await fetchRatesAt(currency, momentsWithoutRate.map(nearest)).catch(() => null);
  return quotes.map((quote) => {
    const market = quote.market ?? (quote.at && then?.get(nearest(quote.at))?.rate);
    return market ? { ...quote, market } : quote;
  });
}

async function fetchFromHourlyRates(code: string, days: readonly Day[]): Promise<Map<Day, KnownRate>> {
  const rates = await fetchRatesAt(code, days.map(getEndOfDay));
  return new Map(
    days.flatMap((day) => {
      const known = rates.get(getEndOfDay(day));
      return known ? [[day, known]] : [];
    }),
  );
}

/** Whether the day is over in UTC, and therefore also in London. Until then, its daily rate may still change. */
const isOver = (day: Day): boolean => Date.parse(day) + DAY <= Date.now();

async function fetchFromDailyRates(code: string, days: readonly Day[]): Promise<Map<Day, KnownRate>> {
  const [first, last] = [days[0], days.at(-1)];
  if (!first || !last) return new Map();
  const closes = forwardFillRates(days, await cb.closes(code, addDays(first, -MAX_BANK_HOLIDAY_DAYS), last));
  return new Map(
    [...closes].map(([day, rate]) => [day, { rate, away: isOver(day) ? 0 : DAYS_AWAY_OF_UNFINISHED_DAY }]),
  );
}

/**
 * Returns the market's exchange rates at the end of the given days. Days without a known rate are missing in the
 * result. `days` must be in ascending order. Days that are too old for hourly rates, or that the hourly rates lack, get
 * London's closing rate. `canUseLondonClose` tells whether recent days may also get it if the request for hourly rates
 * fails.
 */
export async function fetchMarketExchangeRates(
  currency: string,
  days: readonly Day[],
  canUseLondonClose = true,
): Promise<Map<Day, KnownRate>> {
  const since = addDays(getToday(), -DAYS_WITH_HOURLY_RATES);
  const recentDays = days.filter((day) => day >= since);
  const recent = await fetchFromHourlyRates(currency, recentDays).catch(() => null);
  const isLeft = (day: Day): boolean => !recent?.has(day) && (canUseLondonClose || recent !== null || day < since);
  return new Map([...(recent ?? []), ...(await fetchFromDailyRates(currency, days.filter(isLeft)).catch(() => []))]);
}
