/**
 * Exchange rates of the dollar at the end of past days, from the source that also gives the current rate
 * (`rate-source.ts`). Exchangers don't report past rates. They differ from the market by a few per cent, so their rate
 * on other days is estimated from the market's.
 */
import {
  type KnownRate,
  getKnownRate,
  NO_EXCHANGER_QUOTE,
  UNFINISHED_DAY_RATE,
} from '../../diary/days/merge-day-records';
import { findLastIndexUpTo } from '../../diary/document/search-by-day';
import { engine } from '../../diary/engine';
import type { Day, DayRecord, ExchangerQuote } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { addDays, dayNow, diffDays } from '../../foundation/time/days';
import { DAY, HOUR } from '../../foundation/time/durations';
import { withTimeout } from '../../foundation/time/waiting';
import type { OfficialRate } from '../../market/rates/cb';
import { shouldKeepWaiting } from '../keep-waiting';
import { fetchBankRates, MAX_DAILY_RATE_REQUESTS } from './bank-rates';
import { fxError } from './fx-errors';
import { addMarketRatesToQuotes, fetchMarketRates } from './market-rates';
import { fetchLatestRate, type KnownRateSource, MARKET_RATE_SOURCE, SLOW_BANK_TIMEOUT, sourceOf } from './rate-source';

interface HeardDay extends ExchangerQuote {
  d: Day;
}

type Rates = ReadonlyMap<Day, KnownRate>;

/** The days with a quote from exchangers, including today. */
function heardDays(code: string): HeardDay[] {
  const quoteDays = new Map<Day, ExchangerQuote>();
  for (const day of engine.get()?.days ?? []) {
    const known = getKnownRate(day, code);
    if (known?.buy) quoteDays.set(day.d, { rate: known.rate });
  }
  for (const [day, rates] of Object.entries(engine.heardSoFar())) if (rates[code]) quoteDays.set(day, rates[code]);
  return [...quoteDays].map(([d, one]) => ({ ...one, d })).toSorted((a, b) => (a.d < b.d ? -1 : 1));
}

/**
 * The quote nearest to a day. Of two equally near ones the later is used, because it may be today's, on which today's
 * change is based.
 */
function nearest(quoteDays: readonly HeardDay[], day: Day): HeardDay | undefined {
  const place = findLastIndexUpTo(quoteDays, day);
  const [before, after] = [quoteDays[place], quoteDays[place + 1]];
  if (!before || !after) return before ?? after;
  return diffDays(before.d, day) < diffDays(day, after.d) ? before : after;
}

const awayFrom = (quoteDays: HeardDay | undefined, day: Day): number =>
  quoteDays ? Math.abs(diffDays(quoteDays.d, day)) : NO_EXCHANGER_QUOTE;

/** Whether the day is over in UTC. Every source has published its rate by then. */
const isSettled = (day: Day): boolean => Date.parse(day) + DAY <= Date.now();

/** In UTC. By this time every bank has published its rate of the day, or publishes none because of a holiday. */
const BANKS_SPEAK_BY = 18 * HOUR;

const hasBankSpoken = (day: Day): boolean => Date.parse(day) + BANKS_SPEAK_BY <= Date.now();

/**
 * Whether the bank has published a day's rate after the day was closed. In time zones far east of the bank, a day ends
 * before that.
 */
export function hasNewerBankRate(currency: string, day: DayRecord): boolean {
  const { value } = engine.fxLive(currency).cb ?? {};
  const isByBank = engine.fiatCfg(currency).src === 'cbr' && !isByMarket(currency);
  const isOpen = isByBank && day.fxAway?.[currency] === UNFINISHED_DAY_RATE && !isSettled(day.d);
  return isOpen && Boolean(value) && value !== getKnownRate(day, currency)?.rate;
}

/**
 * Returns a function that tells whether a better rate of a closed day is available now: an exchangers' quote closer to
 * the day, or a rate that its source has published since.
 */
export function createRateUpdateCheck(currency: string): (day: DayRecord) => boolean {
  if (engine.fiatCfg(currency).src !== 'bestchange')
    return (day) =>
      ([UNFINISHED_DAY_RATE, NO_EXCHANGER_QUOTE].includes(day.fxAway?.[currency] ?? 0) && isSettled(day.d)) ||
      hasNewerBankRate(currency, day);
  const quoteDays = heardDays(currency);
  return (day) => {
    const { away = 0 } = (day.fxAway && getKnownRate(day, currency)) || {};
    return away > awayFrom(nearest(quoteDays, day.d), day.d);
  };
}

/** Whether the first quote from exchangers may arrive in a moment. It is needed to estimate all other days. */
export function isAwaitingExchangerQuotes(currency: string): boolean {
  const isMissing =
    engine.fiatCfg(currency).src === 'bestchange' && !fxError(currency, 'best') && heardDays(currency).length === 0;
  return shouldKeepWaiting(`${currency} exchangers`, isMissing);
}

const isByMarket = (code: string): boolean => (engine.fxLive(code).cb?.src ?? sourceOf(code)) === MARKET_RATE_SOURCE;

/**
 * Banks are asked for each day separately, so only this many past days are requested from them over time. Older days
 * keep the market's rates.
 */
const DAYS_OF_BANK = 400;

/**
 * Fetches a bank's rates. Until the bank has published a day's rate it returns that of the day before, which is
 * therefore marked as unfinished.
 */
async function setRates(code: string, days: readonly Day[]): Promise<Map<Day, KnownRate>> {
  const open = days.filter((day) => !hasBankSpoken(day));
  const asked = new Set([...days, ...open.map((day) => addDays(day, -1))]);
  const set = await fetchBankRates(code, [...asked].toSorted());
  const isOldRate = (day: Day): boolean => [undefined, set.get(day)].includes(set.get(addDays(day, -1)));
  return new Map(
    days.flatMap((day) => {
      const rate = set.get(day);
      return rate ? [[day, { rate, away: open.includes(day) && isOldRate(day) ? UNFINISHED_DAY_RATE : 0 }]] : [];
    }),
  );
}

/**
 * Fetches the official rates. The market's rates are used while the bank doesn't answer, and at first for long periods.
 */
async function officialRates(code: string, days: readonly Day[]): Promise<Rates> {
  if (sourceOf(code) === MARKET_RATE_SOURCE) return fetchMarketRates(code, days);
  const isSilent = isByMarket(code);
  const asked = setRates(code, days);
  const rates = await (isSilent ? withTimeout(asked, SLOW_BANK_TIMEOUT).catch(() => new Map<Day, KnownRate>()) : asked);
  const left = days.filter((day) => !rates.has(day));
  const standIn =
    left.length > MAX_DAILY_RATE_REQUESTS || isSilent ? await fetchMarketRates(code, left) : new Map<Day, KnownRate>();
  const since = addDays(dayNow(), -DAYS_OF_BANK);
  for (const [day, { rate }] of standIn) rates.set(day, { rate, away: day >= since ? UNFINISHED_DAY_RATE : 0 });
  return rates;
}

/** Fetches a currency's rates on the given days from one source. */
type Course = (code: string, days: readonly Day[]) => Promise<Rates>;

/**
 * Marks estimates that are based on a bank's rates. A bank sets its rate once a day and not at midnight, so they are
 * worse than any estimate based on the market.
 */
const BY_BANK = 1000;

const byBank: Course = async (code, days) =>
  new Map([...(await fetchBankRates(code, days))].map(([day, rate]) => [day, { rate, away: BY_BANK }]));

/** The days of quotes that were stored without that source's rate. */
const unnoted = (quoteDays: readonly HeardDay[], fetchRates: Course): Day[] =>
  quoteDays.flatMap(({ d, market }) => (market && fetchRates === fetchMarketRates ? [] : d));

/** The ratio of an exchangers' quote to that source's rate at the same time. */
function distance({ d, rate, market }: HeardDay, fetchRates: Course, then: Rates): number {
  return rate / ((fetchRates === fetchMarketRates && market) || (then.get(d)?.rate ?? NaN));
}

/**
 * Estimates the exchangers' current rate, assuming that they differ from the market as much as at their last quote.
 * Null if there is no quote yet. `knownSource` is the source of the stored rate.
 */
export async function estimateExchangerRate(
  currency: string,
  knownSource: KnownRateSource | null,
): Promise<(OfficialRate & { beside: number }) | null> {
  const [last] = await addMarketRatesToQuotes(currency, heardDays(currency).slice(-1));
  if (!last) return null;
  const now = await fetchLatestRate(currency, knownSource, MARKET_RATE_SOURCE);
  const fetchRates = now.src === MARKET_RATE_SOURCE ? fetchMarketRates : byBank;
  const beside = now.value * distance(last, fetchRates, await fetchRates(currency, unnoted([last], fetchRates)));
  // The market's rate alone would be wrong by a few per cent, so the old estimate is better.
  if (!(beside > 0)) throw new Error(T('нет ответа'));
  return { ...now, beside };
}

async function reckoned(
  code: string,
  days: readonly Day[],
  quoteDays: readonly HeardDay[],
  fetchRates: Course,
): Promise<Rates> {
  const nearestQuotes = new Map(days.map((day) => [day, nearest(quoteDays, day)]));
  const used = [...new Set(nearestQuotes.values())].flatMap((one) => one ?? []);
  const sourceRates = await fetchRates(code, [...new Set([...days, ...unnoted(used, fetchRates)])].toSorted());
  const rates = new Map<Day, KnownRate>();
  for (const [day, nearestQuote] of nearestQuotes) {
    const { rate = NaN, away = 0 } = sourceRates.get(day) ?? {};
    const value = nearestQuote ? rate * distance(nearestQuote, fetchRates, sourceRates) : NaN;
    if (value > 0) rates.set(day, { rate: value, away: awayFrom(nearestQuote, day) + away });
  }
  return rates;
}

/**
 * The market's rates give the best estimate, since they move with the exchangers all day. The bank's daily rates are
 * used where they are missing.
 */
async function exchangersRates(code: string, days: readonly Day[], quoteDays: readonly HeardDay[]): Promise<Rates> {
  const rates = await reckoned(code, days, quoteDays, fetchMarketRates);
  const left = days.filter((day) => !rates.has(day));
  return left.length === 0 || sourceOf(code) === MARKET_RATE_SOURCE
    ? rates
    : new Map([...rates, ...(await reckoned(code, left, quoteDays, byBank))]);
}

/**
 * Units of the currency for one dollar. The given days have to be in ascending order. Days without a rate are missing
 * in the result.
 */
export async function fetchPastRates(currency: string, days: readonly Day[]): Promise<Rates> {
  const { src, manual } = engine.fiatCfg(currency);
  // The user's own rate applies to every day.
  if (src === 'manual' && manual) return new Map(days.map((day) => [day, { rate: manual }]));
  if (days.length === 0 || isAwaitingExchangerQuotes(currency)) return new Map();
  const quoteDays = src === 'bestchange' ? heardDays(currency) : [];
  if (quoteDays.length > 0) return exchangersRates(currency, days, await addMarketRatesToQuotes(currency, quoteDays));
  const official = await officialRates(currency, days);
  if (src !== 'bestchange') return official;
  return new Map([...official].map(([day, { rate }]) => [day, { rate, away: NO_EXCHANGER_QUOTE }]));
}
