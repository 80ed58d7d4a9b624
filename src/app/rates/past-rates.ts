/**
 * Exchange rates of the dollar at the end of past days, from the source that also gives the current rate
 * (`rate-source.ts`). Exchangers don't report past rates. They differ from the market by a few per cent, so their rate
 * on other days is estimated from the market's.
 */
import {
  type KnownRate,
  getKnownExchangeRate,
  DAYS_AWAY_WITHOUT_QUOTE,
  DAYS_AWAY_OF_UNFINISHED_DAY,
} from '../../diary/days/merge-day-records';
import { findLastIndexUpTo } from '../../diary/document/search-by-day';
import { engine } from '../../diary/engine';
import type { Day, DayRecord, ExchangerQuote } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { addDays, getToday, countDaysBetween } from '../../foundation/time/days';
import { DAY, HOUR } from '../../foundation/time/durations';
import { withTimeout } from '../../foundation/time/waiting';
import type { OfficialRate } from '../../market/rates/cb';
import { shouldKeepWaitingForValue } from '../keep-waiting';
import { fetchBankExchangeRates, MAX_DAILY_RATE_REQUESTS } from './bank-rates';
import { getExchangeRateError } from './fx-errors';
import { addMarketRatesToExchangerQuotes, fetchMarketExchangeRates } from './market-rates';
import {
  fetchLatestExchangeRate,
  type KnownRateSource,
  MARKET_RATE_SOURCE,
  SLOW_BANK_TIMEOUT,
  getBankOrMarketRateSource,
} from './rate-source';

interface QuoteDay extends ExchangerQuote {
  d: Day;
}

type Rates = ReadonlyMap<Day, KnownRate>;

/** The days with a quote from exchangers, including today. */
function listQuoteDays(code: string): QuoteDay[] {
  const quoteDays = new Map<Day, ExchangerQuote>();
  for (const day of engine.get()?.days ?? []) {
    const known = getKnownExchangeRate(day, code);
    if (known?.buy) quoteDays.set(day.d, { rate: known.rate });
  }
  for (const [day, rates] of Object.entries(engine.heardSoFar())) if (rates[code]) quoteDays.set(day, rates[code]);
  return [...quoteDays].map(([d, one]) => ({ ...one, d })).toSorted((a, b) => (a.d < b.d ? -1 : 1));
}

/**
 * Returns the quote whose day is nearest to `day`. If an earlier and a later quote are equally near, returns the later
 * one, because it may be today's quote, from which today's change is calculated.
 */
function findNearestQuote(quoteDays: readonly QuoteDay[], day: Day): QuoteDay | undefined {
  const place = findLastIndexUpTo(quoteDays, day);
  const [before, after] = [quoteDays[place], quoteDays[place + 1]];
  if (!before || !after) return before ?? after;
  return countDaysBetween(before.d, day) < countDaysBetween(day, after.d) ? before : after;
}

const countDaysApart = (quoteDays: QuoteDay | undefined, day: Day): number =>
  quoteDays ? Math.abs(countDaysBetween(quoteDays.d, day)) : DAYS_AWAY_WITHOUT_QUOTE;

/** Whether the day is over in UTC. Every source has published its rate by then. */
const isOverInUtc = (day: Day): boolean => Date.parse(day) + DAY <= Date.now();

/**
 * The time of day in UTC by which every bank has published its rate of the day, or publishes none because of a holiday.
 */
const BANKS_PUBLISH_BY = 18 * HOUR;

const hasBankPublished = (day: Day): boolean => Date.parse(day) + BANKS_PUBLISH_BY <= Date.now();

/**
 * Whether the bank has published a day's rate after the day was closed. In time zones far east of the bank, a day ends
 * before the bank publishes its rate.
 */
export function hasNewerCentralBankRate(currency: string, day: DayRecord): boolean {
  const { value } = engine.fxLive(currency).cb ?? {};
  const isByBank = engine.fiatCfg(currency).src === 'cbr' && !isMarketRateUsed(currency);
  const isOpen = isByBank && day.fxAway?.[currency] === DAYS_AWAY_OF_UNFINISHED_DAY && !isOverInUtc(day.d);
  return isOpen && Boolean(value) && value !== getKnownExchangeRate(day, currency)?.rate;
}

/**
 * Returns a function that tells whether a closed day can now get a more reliable exchange rate than its stored one. If
 * the rates come from exchangers, this is so when they have a quote from a nearer day, or when the stored rate was
 * estimated from a bank's rate or from a preliminary one. Otherwise it is so when a newer rate may have been published
 * since, or when the stored rate was marked to be looked up again.
 */
export function createCheckForMoreReliableRate(currency: string): (day: DayRecord) => boolean {
  if (engine.fiatCfg(currency).src !== 'bestchange')
    return (day) =>
      ([DAYS_AWAY_OF_UNFINISHED_DAY, DAYS_AWAY_WITHOUT_QUOTE].includes(day.fxAway?.[currency] ?? 0) &&
        isOverInUtc(day.d)) ||
      hasNewerCentralBankRate(currency, day);
  const quoteDays = listQuoteDays(currency);
  return (day) => {
    const { away = 0 } = (day.fxAway && getKnownExchangeRate(day, currency)) || {};
    return away > countDaysApart(findNearestQuote(quoteDays, day.d), day.d);
  };
}

/**
 * Whether the app should wait a moment longer for the first exchanger quote of a currency. Without a quote, the
 * exchangers' rates on past days can't be estimated.
 */
export function isAwaitingExchangerQuotes(currency: string): boolean {
  const isMissing =
    engine.fiatCfg(currency).src === 'bestchange' &&
    !getExchangeRateError(currency, 'best') &&
    listQuoteDays(currency).length === 0;
  return shouldKeepWaitingForValue(`${currency} exchangers`, isMissing);
}

const isMarketRateUsed = (code: string): boolean =>
  (engine.fxLive(code).cb?.src ?? getBankOrMarketRateSource(code)) === MARKET_RATE_SOURCE;

/**
 * If a bank's rate is missing, the market's rate may be stored instead. For this many past days, the bank's rate is
 * requested again later. Older days keep the market's rate, because most banks are asked for each day separately.
 */
const MAX_BANK_DAYS = 400;

/**
 * Fetches a bank's rates. For a day whose rate isn't published yet, the bank returns the rate of the day before. Such a
 * rate is marked as unfinished, so that it is requested again later.
 */
async function fetchRatesOfBank(code: string, days: readonly Day[]): Promise<Map<Day, KnownRate>> {
  const open = days.filter((day) => !hasBankPublished(day));
  const asked = new Set([...days, ...open.map((day) => addDays(day, -1))]);
  const set = await fetchBankExchangeRates(code, [...asked].toSorted());
  const isOldRate = (day: Day): boolean => [undefined, set.get(day)].includes(set.get(addDays(day, -1)));
  return new Map(
    days.flatMap((day) => {
      const rate = set.get(day);
      return rate
        ? [[day, { rate, away: open.includes(day) && isOldRate(day) ? DAYS_AWAY_OF_UNFINISHED_DAY : 0 }]]
        : [];
    }),
  );
}

/**
 * Fetches a currency's exchange rates on past days from its rate source, usually a central bank. Days without a bank
 * rate get the market rate if the bank has failed before, or if more than `MAX_DAILY_RATE_REQUESTS` days are missing.
 */
async function fetchOfficialRates(code: string, days: readonly Day[]): Promise<Rates> {
  if (getBankOrMarketRateSource(code) === MARKET_RATE_SOURCE) return fetchMarketExchangeRates(code, days);
  const hasBankFailed = isMarketRateUsed(code);
  const bankRequest = fetchRatesOfBank(code, days);
  const rates = await (hasBankFailed
    ? withTimeout(bankRequest, SLOW_BANK_TIMEOUT).catch(() => new Map<Day, KnownRate>())
    : bankRequest);
  const daysWithoutRate = days.filter((day) => !rates.has(day));
  const marketRates =
    daysWithoutRate.length > MAX_DAILY_RATE_REQUESTS || hasBankFailed
      ? await fetchMarketExchangeRates(code, daysWithoutRate)
      : new Map<Day, KnownRate>();
  const since = addDays(getToday(), -MAX_BANK_DAYS);
  for (const [day, { rate }] of marketRates)
    rates.set(day, { rate, away: day >= since ? DAYS_AWAY_OF_UNFINISHED_DAY : 0 });
  return rates;
}

/** Fetches a currency's rates on past days from one source, which is either the market or the bank. */
type RateFetcher = (code: string, days: readonly Day[]) => Promise<Rates>;

/**
 * Added to the `away` of an exchanger rate that was estimated from a bank's rate. `away` is the number of days to the
 * quote behind the estimate, and the estimate with the smaller `away` wins. An estimate from market rates is therefore
 * always preferred.
 */
const BANK_ESTIMATE_AGE = 1000;

const fetchBankRatesAsEstimates: RateFetcher = async (code, days) =>
  new Map(
    [...(await fetchBankExchangeRates(code, days))].map(([day, rate]) => [day, { rate, away: BANK_ESTIMATE_AGE }]),
  );

/**
 * Returns the days on which the exchangers' quote was stored without the rate of the data source that `fetchRates`
 * uses. These rates must be fetched.
 */
const listDaysWithoutSourceRate = (quoteDays: readonly QuoteDay[], fetchRates: RateFetcher): Day[] =>
  quoteDays.flatMap(({ d, market }) => (market && fetchRates === fetchMarketExchangeRates ? [] : d));

/**
 * The ratio of an exchangers' quote to the rate of the given data source at the same time; NaN if that rate is unknown.
 */
function getRatioToSource({ d, rate, market }: QuoteDay, fetchRates: RateFetcher, then: Rates): number {
  return rate / ((fetchRates === fetchMarketExchangeRates && market) || (then.get(d)?.rate ?? NaN));
}

/**
 * Fetches a currency's current rate from the market or a bank (`value`), and estimates the exchangers' current rate
 * from it (`beside`). The ratio between the two rates is assumed to be the same as at the exchangers' last quote.
 * Returns null if there is no quote yet. `knownSource` is the source of the stored rate.
 */
export async function estimateCurrentExchangerRate(
  currency: string,
  knownSource: KnownRateSource | null,
): Promise<(OfficialRate & { beside: number }) | null> {
  const [last] = await addMarketRatesToExchangerQuotes(currency, listQuoteDays(currency).slice(-1));
  if (!last) return null;
  const now = await fetchLatestExchangeRate(currency, knownSource, MARKET_RATE_SOURCE);
  const fetchRates = now.src === MARKET_RATE_SOURCE ? fetchMarketExchangeRates : fetchBankRatesAsEstimates;
  const beside =
    now.value *
    getRatioToSource(last, fetchRates, await fetchRates(currency, listDaysWithoutSourceRate([last], fetchRates)));
  // Without the ratio nothing can be estimated. The error keeps the old estimate, because the market's or the bank's
  // own rate would be wrong by a few per cent.
  if (!(beside > 0)) throw new Error(T('нет ответа'));
  return { ...now, beside };
}

async function estimateRates(
  code: string,
  days: readonly Day[],
  quoteDays: readonly QuoteDay[],
  fetchRates: RateFetcher,
): Promise<Rates> {
  const nearestQuotes = new Map(days.map((day) => [day, findNearestQuote(quoteDays, day)]));
  const used = [...new Set(nearestQuotes.values())].flatMap((one) => one ?? []);
  const sourceRates = await fetchRates(
    code,
    [...new Set([...days, ...listDaysWithoutSourceRate(used, fetchRates)])].toSorted(),
  );
  const rates = new Map<Day, KnownRate>();
  for (const [day, nearestQuote] of nearestQuotes) {
    const { rate = NaN, away = 0 } = sourceRates.get(day) ?? {};
    const value = nearestQuote ? rate * getRatioToSource(nearestQuote, fetchRates, sourceRates) : NaN;
    if (value > 0) rates.set(day, { rate: value, away: countDaysApart(nearestQuote, day) + away });
  }
  return rates;
}

/**
 * Estimates the exchangers' rates on past days. The market's rates give the best estimate, since they move with the
 * exchangers all day. The bank's daily rates are used for days without a market rate.
 */
async function estimatePastExchangerRates(
  code: string,
  days: readonly Day[],
  quoteDays: readonly QuoteDay[],
): Promise<Rates> {
  const rates = await estimateRates(code, days, quoteDays, fetchMarketExchangeRates);
  const left = days.filter((day) => !rates.has(day));
  return left.length === 0 || getBankOrMarketRateSource(code) === MARKET_RATE_SOURCE
    ? rates
    : new Map([...rates, ...(await estimateRates(code, left, quoteDays, fetchBankRatesAsEstimates))]);
}

/**
 * Fetches exchange rates of the dollar on past days, in units of the currency for one dollar. The given days have to be
 * in ascending order. Days without a rate are missing in the result.
 */
export async function fetchPastExchangeRates(currency: string, days: readonly Day[]): Promise<Rates> {
  const { src, manual } = engine.fiatCfg(currency);
  // A rate that the user has entered by hand applies to all these days.
  if (src === 'manual' && manual) return new Map(days.map((day) => [day, { rate: manual }]));
  if (days.length === 0 || isAwaitingExchangerQuotes(currency)) return new Map();
  const quoteDays = src === 'bestchange' ? listQuoteDays(currency) : [];
  if (quoteDays.length > 0)
    return estimatePastExchangerRates(currency, days, await addMarketRatesToExchangerQuotes(currency, quoteDays));
  const official = await fetchOfficialRates(currency, days);
  if (src !== 'bestchange') return official;
  return new Map([...official].map(([day, { rate }]) => [day, { rate, away: DAYS_AWAY_WITHOUT_QUOTE }]));
}
