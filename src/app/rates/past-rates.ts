/**
 * What a dollar cost in a currency at the end of past days: one answer for whoever asks, by the source that tells it now
 * (`rate-source.ts`). Exchangers can't be asked afterwards: they stand some per cent beside the market, also on the days on
 * which nobody heard them.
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

/** The days on which the exchangers were heard, today included. */
function heardDays(code: string): HeardDay[] {
  const heard = new Map<Day, ExchangerQuote>();
  for (const day of engine.get()?.days ?? []) {
    const known = getKnownRate(day, code);
    if (known?.buy) heard.set(day.d, { rate: known.rate });
  }
  for (const [day, rates] of Object.entries(engine.heardSoFar())) if (rates[code]) heard.set(day, rates[code]);
  return [...heard].map(([d, one]) => ({ ...one, d })).toSorted((a, b) => (a.d < b.d ? -1 : 1));
}

/** Of two the later one: it may be today's, which the day's change is counted with. */
function nearest(heard: readonly HeardDay[], day: Day): HeardDay | undefined {
  const place = findLastIndexUpTo(heard, day);
  const [before, after] = [heard[place], heard[place + 1]];
  if (!before || !after) return before ?? after;
  return diffDays(before.d, day) < diffDays(day, after.d) ? before : after;
}

const awayFrom = (heard: HeardDay | undefined, day: Day): number =>
  heard ? Math.abs(diffDays(heard.d, day)) : NO_EXCHANGER_QUOTE;

/** By then it is over everywhere, and every source has told its rate. */
const isSettled = (day: Day): boolean => Date.parse(day) + DAY <= Date.now();

/** UTC. By this hour each bank has told its rate, and on a day of rest it tells none. */
const BANKS_SPEAK_BY = 18 * HOUR;

const hasBankSpoken = (day: Day): boolean => Date.parse(day) + BANKS_SPEAK_BY <= Date.now();

/** Far east of its bank a day ends before that has spoken on it. Now it has. */
export function hasNewerBankRate(code: string, day: DayRecord): boolean {
  const { value } = engine.fxLive(code).cb ?? {};
  const isByBank = engine.fiatCfg(code).src === 'cbr' && !isByMarket(code);
  const isOpen = isByBank && day.fxAway?.[code] === UNFINISHED_DAY_RATE && !isSettled(day.d);
  return isOpen && Boolean(value) && value !== getKnownRate(day, code)?.rate;
}

/**
 * Answers whether by now more is known of a day's rate than when it was reckoned: the exchangers were heard nearer by, or
 * its source may have told it. Reckoned by the exchangers it stays among those that they told, whoever counts since.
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

/** Nobody has ever heard the exchangers, and in a moment they may tell how far from all others they stand. */
export function isAwaitingExchangerQuotes(code: string): boolean {
  const isMissing = engine.fiatCfg(code).src === 'bestchange' && !fxError(code, 'best') && heardDays(code).length === 0;
  return shouldKeepWaiting(`${code} exchangers`, isMissing);
}

const isByMarket = (code: string): boolean => (engine.fxLive(code).cb?.src ?? sourceOf(code)) === MARKET_RATE_SOURCE;

/** A bank tells them day by day: of so many it is asked in time, of earlier ones the market's rates stay. */
const DAYS_OF_BANK = 400;

/** Until it has spoken on a day, a bank answers with the rate of the day before: that one doesn't hold for good. */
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

/** While a bank is silent, the market stands in for it, today as well as then. It also does for long spans, at first. */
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

/** How the currency moved: what it cost on those days, by one source. */
type Course = (code: string, days: readonly Day[]) => Promise<Rates>;

/** It speaks once a day, and not at midnight: worse than the market, however far away the exchangers' word then is. */
const BY_BANK = 1000;

const byBank: Course = async (code, days) =>
  new Map([...(await fetchBankRates(code, days))].map(([day, rate]) => [day, { rate, away: BY_BANK }]));

/** Those of which it isn't noted what that source said then. */
const unnoted = (heard: readonly HeardDay[], course: Course): Day[] =>
  heard.flatMap(({ d, market }) => (market && course === fetchMarketRates ? [] : d));

/** How far the exchangers stood from that source when they were heard, as a factor. */
function distance({ d, rate, market }: HeardDay, course: Course, then: Rates): number {
  return rate / ((course === fetchMarketRates && market) || (then.get(d)?.rate ?? NaN));
}

/**
 * What a dollar costs now if the exchangers stand where they did when they were heard last; null where nobody has heard them yet.
 * `known`: what was told before.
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
  // Some per cent away from them no rate is better than an old one.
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

/** The market moves with the exchangers all day long; a bank speaks once a day, and stands in for it. */
async function exchangersRates(code: string, days: readonly Day[], heard: readonly HeardDay[]): Promise<Rates> {
  const rates = await reckoned(code, days, heard, fetchMarketRates);
  const left = days.filter((day) => !rates.has(day));
  return left.length === 0 || sourceOf(code) === MARKET_RATE_SOURCE
    ? rates
    : new Map([...rates, ...(await reckoned(code, left, heard, byBank))]);
}

/** Units of the currency for one dollar. `days` ascend; one whose rate can't be had is missing. */
export async function fetchPastRates(code: string, days: readonly Day[]): Promise<Rates> {
  const { src, manual } = engine.fiatCfg(code);
  // The person's word for every day.
  if (src === 'manual' && manual) return new Map(days.map((day) => [day, { rate: manual }]));
  if (days.length === 0 || isAwaitingExchangerQuotes(code)) return new Map();
  const heard = src === 'bestchange' ? heardDays(code) : [];
  if (heard.length > 0) return exchangersRates(code, days, await addMarketRatesToQuotes(code, heard));
  const official = await officialRates(code, days);
  if (src !== 'bestchange') return official;
  return new Map([...official].map(([day, { rate }]) => [day, { rate, away: NO_EXCHANGER_QUOTE }]));
}
