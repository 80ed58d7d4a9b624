/**
 * Updates the prices and exchange rates of closed days. A market close replaces a live price of that day, of two live
 * prices the one nearer to midnight stays, and any price replaces a missing one. A figure is replaced by a worse one
 * only if something shows that it was wrong.
 */
import { BITCOIN_PRICE_KEY } from '../document/assets';
import { createAmounts } from '../document/computed-diary';
import { dayEndMs } from '../../foundation/time/days';
import type { StoredPrices, Day, DayRecord, EpochMilliseconds } from '../types';

/** A price of an asset on one day. */
export interface KnownPrice {
  /** Dollars for a unit. */
  p: number;
  /**
   * Whether the price is the market's close. Otherwise it is a live price of that day, perhaps from long before its
   * end.
   */
  final: boolean;
  /** The time of a live price. Earlier versions didn't store it. */
  at?: EpochMilliseconds | undefined;
}

/**
 * Two prices count as equal when they differ by a smaller part than this. No record is rewritten for such a difference.
 */
const SAME = 1e-6;

/** Whether `price` tells the asset's price at the end of the day better than `other`. */
export function isBetterPrice(one: KnownPrice, than: KnownPrice): boolean {
  if (one.final || than.final) return !than.final;
  return (one.at ?? 0) > (than.at ?? 0) && Math.abs(one.p / than.p - 1) > SAME;
}

/** The better of two prices, or the first one if both are equally good. */
export function pickBetterPrice(one: KnownPrice | null, other: KnownPrice | null): KnownPrice | null {
  return one && !(other && isBetterPrice(other, one)) ? one : other;
}

export interface KnownClose extends KnownPrice {
  d: Day;
  id: string;
}

/**
 * The stored price of an asset, or of bitcoin itself, whose price a day has even if none is held. The infinite time
 * keeps other live prices from replacing a live price of bitcoin.
 */
const closeOf = ({ assets, btcPx = null }: DayRecord, id: string): StoredPrices[string] | undefined =>
  id === BITCOIN_PRICE_KEY ? { p: btcPx, at: Infinity } : assets?.[id];

/** The price that a day has of an asset, or null. */
export function getKnownPrice(day: DayRecord, id: string): KnownPrice | null {
  const asset = closeOf(day, id);
  const p = asset ? Number(asset.p) || 0 : 0;
  if (!(p > 0)) return null;
  return day.awaits?.includes(id) ? { p, final: false, ...(asset?.at && { at: asset.at }) } : { p, final: true };
}

/** Whether a day has the market's close of an asset, which no other price can improve. */
export function hasFinalPrice(day: DayRecord, id: string): boolean {
  return Number(closeOf(day, id)?.p) > 0 && !day.awaits?.includes(id);
}

function withAwaited(day: DayRecord, id: string, awaited: boolean): DayRecord {
  const { awaits = [], ...others } = day;
  const ids = awaits.filter((other) => other !== id);
  if (awaited) ids.push(id);
  return ids.length > 0 ? { ...day, awaits: ids } : others;
}

/** A price in the form in which a day stores it. The market's close needs no time. */
export function toStoredPrice({ p, final, at }: KnownPrice): StoredPrices[string] {
  return final || !at ? { p } : { p, at };
}

/**
 * Removes the times of a day's live prices. A day that was closed too early can't have prices of its midnight, whatever
 * the clock showed.
 */
export function withoutPriceTimes(day: DayRecord): DayRecord {
  const assets: StoredPrices = Object.create(null);
  for (const [id, { at: _, ...close }] of Object.entries(day.assets ?? {})) assets[id] = close;
  return { ...day, ...(day.assets && { assets }) };
}

/**
 * Returns the day with those of the given prices that are better than its own. An equally good price doesn't replace
 * the existing one.
 */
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

/** Replaces a live price that turned out to be in the units of before or after a share split. */
export function withAdjustedPrice(day: DayRecord, id: string, p: number): DayRecord {
  const close = day.assets?.[id];
  if (!close || close.p === p) return day;
  return { ...day, assets: Object.assign(Object.create(null) as StoredPrices, day.assets, { [id]: { ...close, p } }) };
}

/** Marks a close as possibly wrong. The next close from the market replaces it, but a live price doesn't. */
export function withPriceRecheck(day: DayRecord, id: string): DayRecord {
  if (!getKnownPrice(day, id)?.final) return day;
  const assets = Object.assign(Object.create(null) as StoredPrices, day.assets);
  assets[id] = { p: null, ...assets[id], at: dayEndMs(day.d) };
  return withAwaited({ ...day, assets }, id, true);
}

/** The exchange rate of a currency on one day. */
export interface KnownRate {
  /** Units of the currency for one dollar. */
  rate: number;
  /** Units that exchangers charged for one dollar. Present only if they quoted it on the day itself. */
  buy?: number | null | undefined;
  /**
   * For a rate estimated from an exchanger quote of another day: how many days away that quote is.
   * `DAYS_AWAY_WITHOUT_QUOTE` and `DAYS_AWAY_OF_UNFINISHED_DAY` have special meanings.
   */
  away?: number | undefined;
}

/**
 * Lists the ids of the assets that are quoted in a currency or are that currency. Their dollar prices depend on the
 * currency's exchange rate.
 */
export type AssetsByCurrency = (code: string) => readonly string[];

/** The value of `away` for a rate that was estimated without any exchanger quote. */
export const NO_EXCHANGER_QUOTE = 100_000;

/** The value of `away` for a rate that was requested before its day was over and may still change. */
export const UNFINISHED_DAY_RATE = 0.5;

/** The exchange rate that a day has of a currency, or null. */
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

/**
 * Sets an exchange rate of a day, whatever it was before. The dollar prices of assets in that currency are converted,
 * so that their prices in their own currency stay the same.
 */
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
 * Sets an exchange rate of a day if it is better than the existing one. A quote of the day itself replaces an estimate,
 * and an estimate from a nearer quote replaces one from further away.
 */
export function withBetterRate(day: DayRecord, code: string, better: KnownRate, quotedIn: AssetsByCurrency): DayRecord {
  const known = getKnownRate(day, code);
  return !(better.rate > 0) || (known && !isBetter(better, known)) ? day : withRate(day, code, better, quotedIn);
}

/**
 * The version of the rules by which the app closes days. Figures that the app found for a day under an earlier version
 * are looked up again.
 * Raising this number has a cost: pages built on or before 29 December 2026 rewrite every day that has another number
 * than theirs. While such a page may be open beside this one, the number causes two uploads at each start.
 */
const RULES = 3;

/** Whether a day was closed by the current rules or by those of a later version. */
export const hasCurrentRules = ({ rules = 0 }: DayRecord): boolean => rules >= RULES;

export const withCurrentRules = (day: DayRecord): DayRecord => ({ ...day, rules: RULES });

export function withoutRulesVersion(day: DayRecord): DayRecord {
  const { rules, ...old } = day;
  return rules === undefined ? day : old;
}

/**
 * A day that was merged with a record of older rules gets the older version, so that its figures are looked up again.
 */
function asOldAs(other: DayRecord, day: DayRecord): DayRecord {
  const rules = Math.min(other.rules ?? 0, day.rules ?? 0);
  if (hasCurrentRules(other) || rules === day.rules) return day;
  return rules > 0 ? { ...day, rules } : withoutRulesVersion(day);
}

/**
 * Marks an exchange rate as unreliable, so that any rate from its source replaces it. A quote that exchangers gave on
 * the day itself stays.
 */
export function withRateRecheck(day: DayRecord, code: string): DayRecord {
  const known = getKnownRate(day, code);
  return known && !known.buy ? withAway(day, code, NO_EXCHANGER_QUOTE) : day;
}

/**
 * Returns the day with all prices and rates that another record of the same day knows better. Of equally good figures
 * the day's own stay.
 * `otherAssetIds` are the assets of the other record whose prices count, and `getAssetId` turns their ids into those of
 * this diary.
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

/** Merges two records of the same day into one. Of equally good figures those of the first record stay. */
export function mergeDayRecords(first: DayRecord, other: DayRecord, quotedIn: AssetsByCurrency): DayRecord {
  const best = withBetterFigures(first, other, quotedIn);
  return other.ohlc && !best.ohlc ? { ...best, ohlc: other.ohlc } : best;
}
