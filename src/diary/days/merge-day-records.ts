/**
 * What is known of a closed day, and how it gets better: a price that the market closed at takes the place of one that
 * was merely seen that day, of two that were seen the one nearer to midnight stays, and any takes the place of none.
 * Nothing here ever gets worse, unless something shows that it was wrong.
 */
import { BITCOIN_PRICE_KEY } from '../document/assets';
import { createAmounts } from '../document/computed-diary';
import { dayEndMs } from '../../foundation/time/days';
import type { StoredPrices, Day, DayRecord, EpochMilliseconds } from '../types';

export interface KnownPrice {
  /** Dollars for a unit. */
  p: number;
  /** The market's close. Otherwise a price that was seen on the day, perhaps long before its end. */
  final: boolean;
  /** Of a price that was merely seen: the moment of which it is. Earlier versions didn't note it. */
  at?: EpochMilliseconds | undefined;
}

/** Two prices that differ by less say the same: none is worth a new record. */
const SAME = 1e-6;

/** Whether one tells better than the other what something cost at the day's end. */
export function isBetterPrice(one: KnownPrice, than: KnownPrice): boolean {
  if (one.final || than.final) return !than.final;
  return (one.at ?? 0) > (than.at ?? 0) && Math.abs(one.p / than.p - 1) > SAME;
}

/** The better of two answers; of equally good ones the first. */
export function pickBetterPrice(one: KnownPrice | null, other: KnownPrice | null): KnownPrice | null {
  return one && !(other && isBetterPrice(other, one)) ? one : other;
}

export interface KnownClose extends KnownPrice {
  d: Day;
  id: string;
}

/** Of bitcoin itself a day has a price whether or not any is held. Where it was merely seen, nothing that was seen takes its place. */
const closeOf = ({ assets, btcPx = null }: DayRecord, id: string): StoredPrices[string] | undefined =>
  id === BITCOIN_PRICE_KEY ? { p: btcPx, at: Infinity } : assets?.[id];

export function getKnownPrice(day: DayRecord, id: string): KnownPrice | null {
  const asset = closeOf(day, id);
  const p = asset ? Number(asset.p) || 0 : 0;
  if (!(p > 0)) return null;
  return day.awaits?.includes(id) ? { p, final: false, ...(asset?.at && { at: asset.at }) } : { p, final: true };
}

/** Nobody can tell its price of that day better. */
export function hasFinalPrice(day: DayRecord, id: string): boolean {
  return Number(closeOf(day, id)?.p) > 0 && !day.awaits?.includes(id);
}

function withAwaited(day: DayRecord, id: string, awaited: boolean): DayRecord {
  const { awaits = [], ...others } = day;
  const ids = awaits.filter((other) => other !== id);
  if (awaited) ids.push(id);
  return ids.length > 0 ? { ...day, awaits: ids } : others;
}

/** As a day stores it: the market's close needs no moment. */
export function toStoredPrice({ p, final, at }: KnownPrice): StoredPrices[string] {
  return final || !at ? { p } : { p, at };
}

/** Whoever closed a day before it was over hadn't seen its midnight, whatever his clock said. */
export function withoutPriceTimes(day: DayRecord): DayRecord {
  const assets: StoredPrices = Object.create(null);
  for (const [id, { at: _, ...close }] of Object.entries(day.assets ?? {})) assets[id] = close;
  return { ...day, ...(day.assets && { assets }) };
}

/** With those of the prices that are better than its own. Of two equally good ones the one that is there stays. */
export function withBetterPrices(
  day: DayRecord,
  prices: readonly (KnownPrice & { id: string })[],
  quotedIn: AssetsByCurrency,
): DayRecord {
  let better = day;
  let assets: StoredPrices | null = null;
  for (const told of prices) {
    const { id, p, final } = told;
    const known = getKnownPrice(better, id);
    if (!(p > 0) || (known && !isBetterPrice(told, known))) continue;
    if (id !== BITCOIN_PRICE_KEY) {
      assets ??= Object.assign(Object.create(null) as StoredPrices, day.assets);
      const { at: _, ...held } = assets[id] ?? {};
      assets[id] = { ...held, ...toStoredPrice(told) };
      better = { ...better, assets };
    }
    const isBitcoin = id === BITCOIN_PRICE_KEY || quotedIn('BTC').includes(id);
    better = withAwaited({ ...better, ...(isBitcoin && { btcPx: p }) }, id, !final);
  }
  return better;
}

/** A price that was merely seen was one in other units. */
export function withAdjustedPrice(day: DayRecord, id: string, p: number): DayRecord {
  const close = day.assets?.[id];
  if (!close || close.p === p) return day;
  return { ...day, assets: Object.assign(Object.create(null) as StoredPrices, day.assets, { [id]: { ...close, p } }) };
}

/** Something shows that a close may be wrong: the next that the market tells takes its place, and nothing that was merely seen. */
export function withPriceRecheck(day: DayRecord, id: string): DayRecord {
  if (!getKnownPrice(day, id)?.final) return day;
  const assets = Object.assign(Object.create(null) as StoredPrices, day.assets);
  assets[id] = { p: null, ...assets[id], at: dayEndMs(day.d) };
  return withAwaited({ ...day, assets }, id, true);
}

export interface KnownRate {
  /** Units of the currency for one dollar. */
  rate: number;
  /** What exchangers took for a dollar: then they were heard on the day itself. Otherwise the rate was reckoned. */
  buy?: number | null | undefined;
  /** Reckoned by what they said so many days before or afterwards, or else `NEVER_HEARD` or `NOT_OVER`. */
  away?: number | undefined;
}

/** The assets that are quoted in a currency, or are that money: what a dollar costs in it decides their closes in dollars. */
export type AssetsByCurrency = (code: string) => readonly string[];

/** In place of the days between, for what was reckoned without a word of the exchangers. */
export const NO_EXCHANGER_QUOTE = 100_000;

/** In place of the days between, for a rate that was asked for before its day was over: it goes on changing till then. */
export const UNFINISHED_DAY_RATE = 0.5;

export function getKnownRate({ fx, fxBuy, fxs, fxb, fxAway }: DayRecord, code: string): KnownRate | null {
  const [rate, buy] = code === 'RUB' ? [fx, fxBuy] : [fxs?.[code], fxb?.[code]];
  return rate && rate > 0 ? { rate, buy, away: fxAway?.[code] } : null;
}

function isBetter({ buy, away = Infinity }: KnownRate, known: KnownRate): boolean {
  return !known.buy && (Boolean(buy) || away < (known.away ?? 0));
}

function withAway(day: DayRecord, code: string, away: number | undefined): DayRecord {
  const { fxAway = {}, ...others } = day;
  const rates = Object.entries(fxAway).filter(([other]) => other !== code);
  if (away) rates.push([code, away]);
  return rates.length > 0 ? { ...day, fxAway: createAmounts(Object.fromEntries(rates)) } : others;
}

/** Whatever the day said before. A share keeps its price in its own currency. */
export function withRate(
  day: DayRecord,
  code: string,
  { rate, buy, away }: KnownRate,
  quotedIn: AssetsByCurrency,
): DayRecord {
  const known = getKnownRate(day, code);
  const assets = Object.assign(Object.create(null) as StoredPrices, day.assets);
  for (const id of known ? quotedIn(code) : []) {
    const close = assets[id];
    if (known && close?.p) assets[id] = { ...close, p: close.p * (known.rate / rate) };
  }
  const rates =
    code === 'RUB'
      ? { fx: rate, ...(buy && { fxBuy: buy }) }
      : {
          fxs: createAmounts({ ...day.fxs, [code]: rate }),
          ...(buy && { fxb: createAmounts({ ...day.fxb, [code]: buy }) }),
        };
  return withAway({ ...day, ...(day.assets && { assets }), ...rates }, code, buy ? undefined : away);
}

/**
 * The same for rates: what exchangers said replaces what was reckoned, and what they said nearer by replaces what was
 * reckoned from further away.
 */
export function withBetterRate(day: DayRecord, code: string, better: KnownRate, quotedIn: AssetsByCurrency): DayRecord {
  const known = getKnownRate(day, code);
  return !(better.rate > 0) || (known && !isBetter(better, known)) ? day : withRate(day, code, better, quotedIn);
}

/**
 * Counts the ways in which days were closed so far. Of a day that was closed in an earlier one, whoever brings it, what the app
 * had found by itself is looked up once more: shares had the price of the last look or the close of another session, and rates the
 * word of another day. Pages of 29 December 2026 and before correct every day that has another number than theirs: while such a page
 * may be open beside this one, a new number costs two uploads at each start.
 */
const RULES = 3;

/** Also of a later version, which knows better. */
export const hasCurrentRules = ({ rules = 0 }: DayRecord): boolean => rules >= RULES;

export const withCurrentRules = (day: DayRecord): DayRecord => ({ ...day, rules: RULES });

export function withoutRulesVersion(day: DayRecord): DayRecord {
  const { rules, ...old } = day;
  return rules === undefined ? day : old;
}

/** Whoever joined it with what was closed in an earlier way knows it no better than that. */
function asOldAs(other: DayRecord, day: DayRecord): DayRecord {
  const rules = Math.min(other.rules ?? 0, day.rules ?? 0);
  if (hasCurrentRules(other) || rules === day.rules) return day;
  return rules > 0 ? { ...day, rules } : withoutRulesVersion(day);
}

/** Any rate that its source tells takes the place of this one, unless exchangers said it on the day itself. */
export function withRateRecheck(day: DayRecord, code: string): DayRecord {
  const known = getKnownRate(day, code);
  return known && !known.buy ? withAway(day, code, NO_EXCHANGER_QUOTE) : day;
}

/**
 * A day with whatever another record of it knows better. Of equally good figures the day's own stay.
 * `ids`: the other's assets whose prices count; `nameOf`: how they are called here.
 */
export function withBetterFigures(
  day: DayRecord,
  other: DayRecord,
  quotedIn: AssetsByCurrency,
  ids: readonly string[] = Object.keys(other.assets ?? {}),
  nameOf = (id: string): string => id,
): DayRecord {
  let better = day;
  const factors = new Map<string, number>();
  for (const code of ['RUB', ...Object.keys(other.fxs ?? {})]) {
    const theirs = getKnownRate(other, code);
    if (!theirs) continue;
    better = withBetterRate(better, code, theirs, quotedIn);
    const factor = theirs.rate / (getKnownRate(better, code)?.rate ?? theirs.rate);
    if (factor !== 1) for (const id of quotedIn(code)) factors.set(id, factor);
  }
  const prices = [...ids, BITCOIN_PRICE_KEY].flatMap((theirs) => {
    const id = nameOf(theirs);
    const known = hasFinalPrice(better, id) ? null : getKnownPrice(other, theirs);
    return known ? [{ ...known, id, p: known.p * (factors.get(id) ?? 1) }] : [];
  });
  return asOldAs(other, withBetterPrices(better, prices, quotedIn));
}

/** One record of two that were made of the same day. Of equally good figures the first one's stay. */
export function mergeDayRecords(first: DayRecord, other: DayRecord, quotedIn: AssetsByCurrency): DayRecord {
  const best = withBetterFigures(first, other, quotedIn);
  return other.ohlc && !best.ohlc ? { ...best, ohlc: other.ohlc } : best;
}
