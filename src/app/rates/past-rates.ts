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
  const heard = new Map<Day, ExchangerQuote>();
  for (const day of engine.get()?.days ?? []) {
    const known = getKnownRate(day, code);
    if (known?.buy) heard.set(day.d, { rate: known.rate });
  }
  for (const [day, rates] of Object.entries(engine.heardSoFar())) if (rates[code]) heard.set(day, rates[code]);
  return [...heard].map(([d, one]) => ({ ...one, d })).toSorted((a, b) => (a.d < b.d ? -1 : 1));
}

/**
 * The quote nearest to a day. Of two equally near ones the later is used, because it may be today's, on which today's
 * change is based.
 */
function nearest(heard: readonly HeardDay[], day: Day): HeardDay | undefined {
  const place = findLastIndexUpTo(heard, day);
  const [before, after] = [heard[place], heard[place + 1]];
  if (!before || !after) return before ?? after;
  return diffDays(before.d, day) < diffDays(day, after.d) ? before : after;
}

const awayFrom = (heard: HeardDay | undefined, day: Day): number =>
  heard ? Math.abs(diffDays(heard.d, day)) : NO_EXCHANGER_QUOTE;

/** Whether the day is over in UTC. Every source has published its rate by then. */
const isSettled = (day: Day): boolean => Date.parse(day) + DAY <= Date.now();

/** In UTC. By this time every bank has published its rate of the day, or publishes none because of a holiday. */
const BANKS_SPEAK_BY = 18 * HOUR;

const hasBankSpoken = (day: Day): boolean => Date.parse(day) + BANKS_SPEAK_BY <= Date.now();

/**
 * Whether the bank has published a day's rate after the day was closed. In time zones far east of the bank, a day ends
 * before that.
 */
export function hasNewerBankRate(code: string, day: DayRecord): boolean {
  const { value } = engine.fxLive(code).cb ?? {};
  const isByBank = engine.fiatCfg(code).src === 'cbr' && !isByMarket(code);
  const isOpen = isByBank && day.fxAway?.[code] === UNFINISHED_DAY_RATE && !isSettled(day.d);
  return isOpen && Boolean(value) && value !== getKnownRate(day, code)?.rate;
}

/**
 * Returns a function that tells whether a better rate of a closed day is available now: an exchangers' quote closer to
 * the day, or a rate that its source has published since.
 */
export function createRateUpdateCheck(code: string): (day: DayRecord) => boolean {
  if (engine.fiatCfg(code).src !== 'bestchange')
    return (day) =>
      ([UNFINISHED_DAY_RATE, NO_EXCHANGER_QUOTE].includes(day.fxAway?.[code] ?? 0) && isSettled(day.d)) ||
      hasNewerBankRate(code, day);
  const heard = heardDays(code);
  return (day) => {
    const { away = 0 } = (day.fxAway && getKnownRate(day, code)) || {};
    return away > awayFrom(nearest(heard, day.d), day.d);
  };
}

/** Whether the first quote from exchangers may arrive in a moment. It is needed to estimate all other days. */
export function isAwaitingExchangerQuotes(code: string): boolean {
  const isMissing = engine.fiatCfg(code).src === 'bestchange' && !fxError(code, 'best') && heardDays(code).length === 0;
  return shouldKeepWaiting(`${code} exchangers`, isMissing);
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
const unnoted = (heard: readonly HeardDay[], course: Course): Day[] =>
  heard.flatMap(({ d, market }) => (market && course === fetchMarketRates ? [] : d));

/** The ratio of an exchangers' quote to that source's rate at the same time. */
function distance({ d, rate, market }: HeardDay, course: Course, then: Rates): number {
  return rate / ((course === fetchMarketRates && market) || (then.get(d)?.rate ?? NaN));
}

/**
 * Estimates the exchangers' current rate, assuming that they differ from the market as much as at their last quote.
 * Null if there is no quote yet. `knownSource` is the source of the stored rate.
 */
export async function estimateExchangerRate(
  code: string,
  known: KnownRateSource | null,
): Promise<(OfficialRate & { beside: number }) | null> {
  const [last] = await addMarketRatesToQuotes(code, heardDays(code).slice(-1));
  if (!last) return null;
  const now = await fetchLatestRate(code, known, MARKET_RATE_SOURCE);
  const course = now.src === MARKET_RATE_SOURCE ? fetchMarketRates : byBank;
  const beside = now.value * distance(last, course, await course(code, unnoted([last], course)));
  // The market's rate alone would be wrong by a few per cent, so the old estimate is better.
  if (!(beside > 0)) throw new Error(T('нет ответа'));
  return { ...now, beside };
}

async function reckoned(
  code: string,
  days: readonly Day[],
  heard: readonly HeardDay[],
  course: Course,
): Promise<Rates> {
  const beside = new Map(days.map((day) => [day, nearest(heard, day)]));
  const used = [...new Set(beside.values())].flatMap((one) => one ?? []);
  const then = await course(code, [...new Set([...days, ...unnoted(used, course)])].toSorted());
  const rates = new Map<Day, KnownRate>();
  for (const [day, near] of beside) {
    const { rate = NaN, away = 0 } = then.get(day) ?? {};
    const value = near ? rate * distance(near, course, then) : NaN;
    if (value > 0) rates.set(day, { rate: value, away: awayFrom(near, day) + away });
  }
  return rates;
}

/**
 * The market's rates give the best estimate, since they move with the exchangers all day. The bank's daily rates are
 * used where they are missing.
 */
async function exchangersRates(code: string, days: readonly Day[], heard: readonly HeardDay[]): Promise<Rates> {
  const rates = await reckoned(code, days, heard, fetchMarketRates);
  const left = days.filter((day) => !rates.has(day));
  return left.length === 0 || sourceOf(code) === MARKET_RATE_SOURCE
    ? rates
    : new Map([...rates, ...(await reckoned(code, left, heard, byBank))]);
}

/**
 * Units of the currency for one dollar. The given days have to be in ascending order. Days without a rate are missing
 * in the result.
 */
export async function fetchPastRates(code: string, days: readonly Day[]): Promise<Rates> {
  const { src, manual } = engine.fiatCfg(code);
  // The user's own rate applies to every day.
  if (src === 'manual' && manual) return new Map(days.map((day) => [day, { rate: manual }]));
  if (days.length === 0 || isAwaitingExchangerQuotes(code)) return new Map();
  const heard = src === 'bestchange' ? heardDays(code) : [];
  if (heard.length > 0) return exchangersRates(code, days, await addMarketRatesToQuotes(code, heard));
  const official = await officialRates(code, days);
  if (src !== 'bestchange') return official;
  return new Map([...official].map(([day, { rate }]) => [day, { rate, away: NO_EXCHANGER_QUOTE }]));
}
