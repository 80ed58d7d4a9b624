/**
 * Updates the prices and exchange rates of closed days. Any price replaces a missing one, a later live price replaces
 * an earlier one, and the market's close replaces every live price. A less reliable figure replaces a more reliable one
 * only if something shows that the latter was wrong.
 * The same functions are used to close a day, to correct it later, to merge the diary with that of another device, and
 * to build combined portfolios. So every device ends with the same figures.
 */
import { BITCOIN_PRICE_KEY } from '../document/assets';
import { createAmounts } from '../document/computed-diary';
import { getEndOfDay } from '../../foundation/time/days';
import type { StoredPrices, Day, DayRecord, EpochMilliseconds } from '../types';

/** The price of an asset on one day, and how reliable it is. */
export interface KnownPrice {
  /** The price of one unit in dollars. */
  p: number;
  /**
   * Whether the price is the market's close. Otherwise it is a live price of that day, perhaps from long before its
   * end, or a close that may be wrong and is looked up again.
   */
  final: boolean;
  /** The time of a live price. Earlier versions didn't store it. */
  at?: EpochMilliseconds | undefined;
}

/**
 * Two live prices whose relative difference is smaller than this count as equal, so that such a difference doesn't
 * cause a closed day to be rewritten.
 */
const PRICE_TOLERANCE = 1e-6;

/**
 * Whether `price` is a more reliable closing price of the asset than `other`: the market's close, or else the later
 * live price.
 */
export function isMoreReliableClosingPrice(price: KnownPrice, other: KnownPrice): boolean {
  if (price.final || other.final) return !other.final;
  return (price.at ?? 0) > (other.at ?? 0) && Math.abs(price.p / other.p - 1) > PRICE_TOLERANCE;
}

/** Returns the more reliable of two prices, or the first one if both are equally reliable. */
export function pickMoreReliableClosingPrice(first: KnownPrice | null, other: KnownPrice | null): KnownPrice | null {
  return first && !(other && isMoreReliableClosingPrice(other, first)) ? first : other;
}

export interface KnownClosingPrice extends KnownPrice {
  d: Day;
  id: string;
}

/**
 * Returns the stored price of an asset on a day. `BITCOIN_PRICE_KEY` stands for the price of bitcoin itself, which a
 * day has even if no bitcoin is held. This price is stored without a time, so it gets an infinite one, and no live
 * price counts as later.
 */
const getStoredClose = ({ assets, btcPx = null }: DayRecord, assetId: string): StoredPrices[string] | undefined =>
  assetId === BITCOIN_PRICE_KEY ? { p: btcPx, at: Infinity } : assets?.[assetId];

/** Returns the stored price of an asset and whether it is final, or null if there is none. */
export function getKnownPrice(day: DayRecord, assetId: string): KnownPrice | null {
  const asset = getStoredClose(day, assetId);
  const p = asset ? Number(asset.p) || 0 : 0;
  if (!(p > 0)) return null;
  return day.awaits?.includes(assetId) ? { p, final: false, ...(asset?.at && { at: asset.at }) } : { p, final: true };
}

/** Whether a day has the market's close of an asset, which no other price can improve. */
export function hasFinalPrice(day: DayRecord, assetId: string): boolean {
  return Number(getStoredClose(day, assetId)?.p) > 0 && !day.awaits?.includes(assetId);
}

function withAwaitedMark(day: DayRecord, assetId: string, isAwaited: boolean): DayRecord {
  const { awaits = [], ...others } = day;
  const ids = awaits.filter((other) => other !== assetId);
  if (isAwaited) ids.push(assetId);
  return ids.length > 0 ? { ...day, awaits: ids } : others;
}

/**
 * Converts a price to the form in which a day stores it. A live price is stored with its time if that is known, the
 * market's closing price without one.
 */
export function toStoredPrice({ p, final, at }: KnownPrice): StoredPrices[string] {
  return final || !at ? { p } : { p, at };
}

/**
 * Removes the times of a day's live prices, so that they never count as later than other live prices. This is used for
 * the earlier record of a day that is closed again, because the device's clock may have been wrong when these times
 * were stored.
 */
export function removeLivePriceTimestamps(day: DayRecord): DayRecord {
  const assets: StoredPrices = Object.create(null);
  for (const [id, { at: _, ...close }] of Object.entries(day.assets ?? {})) assets[id] = close;
  return { ...day, ...(day.assets && { assets }) };
}

/**
 * Returns the day with the given prices added where the day has no price or a less reliable one. An equally reliable
 * price doesn't replace the existing one.
 */
export function withMoreReliablePrices(
  day: DayRecord,
  prices: readonly (KnownPrice & { id: string })[],
  listAssetIdsInCurrency: AssetsByCurrencyLookup,
): DayRecord {
  let better = day;
  let assets: StoredPrices | null = null;
  for (const newPrice of prices) {
    const { id, p, final } = newPrice;
    const known = getKnownPrice(better, id);
    if (!(p > 0) || (known && !isMoreReliableClosingPrice(newPrice, known))) continue;
    if (id !== BITCOIN_PRICE_KEY) {
      assets ??= Object.assign(Object.create(null) as StoredPrices, day.assets);
      const { at: _, ...held } = assets[id] ?? {};
      assets[id] = { ...held, ...toStoredPrice(newPrice) };
      better = { ...better, assets };
    }
    const isBitcoin = id === BITCOIN_PRICE_KEY || listAssetIdsInCurrency('BTC').includes(id);
    better = withAwaitedMark({ ...better, ...(isBitcoin && { btcPx: p }) }, id, !final);
  }
  return better;
}

/**
 * Replaces the stored price of an asset by one that was adjusted for a share split. The time of the price stays, and a
 * live price stays a live price.
 */
export function withSplitAdjustedAssetPrice(day: DayRecord, assetId: string, adjustedPrice: number): DayRecord {
  const storedPrice = day.assets?.[assetId];
  if (!storedPrice || storedPrice.p === adjustedPrice) return day;
  return {
    ...day,
    assets: Object.assign(Object.create(null) as StoredPrices, day.assets, {
      [assetId]: { ...storedPrice, p: adjustedPrice },
    }),
  };
}

/** Marks a close as possibly wrong. The next close from the market replaces it, but a live price doesn't. */
export function withPriceMarkedForRecheck(day: DayRecord, assetId: string): DayRecord {
  if (!getKnownPrice(day, assetId)?.final) return day;
  const assets = Object.assign(Object.create(null) as StoredPrices, day.assets);
  assets[assetId] = { p: null, ...assets[assetId], at: getEndOfDay(day.d) };
  return withAwaitedMark({ ...day, assets }, assetId, true);
}

/** The exchange rate of a currency on one day. */
export interface KnownRate {
  /** Units of the currency for one dollar. */
  rate: number;
  /** Units of the currency that exchangers charged for one dollar. Present only if they quoted it on the day itself. */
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
export type AssetsByCurrencyLookup = (currency: string) => readonly string[];

/**
 * A special value of `KnownRate.away`, which otherwise tells how many days away the exchanger quote is from which a
 * rate was estimated. This value means that the rate was estimated without any quote, or that it was marked to be
 * looked up again.
 */
export const DAYS_AWAY_WITHOUT_QUOTE = 100_000;

/**
 * The value of `KnownRate.away` for an exchange rate that was requested before its day was over and may still change.
 */
export const DAYS_AWAY_OF_UNFINISHED_DAY = 0.5;

/** Returns the exchange rate that is stored for a currency on a day, or null if there is none. */
export function getKnownExchangeRate({ fx, fxBuy, fxs, fxb, fxAway }: DayRecord, currency: string): KnownRate | null {
  const [rate, buy] = currency === 'RUB' ? [fx, fxBuy] : [fxs?.[currency], fxb?.[currency]];
  return rate && rate > 0 ? { rate, buy, away: fxAway?.[currency] } : null;
}

function isMoreReliableRate({ buy, away = Infinity }: KnownRate, known: KnownRate): boolean {
  return !known.buy && (Boolean(buy) || away < (known.away ?? 0));
}

function withDaysAway(day: DayRecord, currency: string, daysAway: number | undefined): DayRecord {
  const { fxAway = {}, ...others } = day;
  const rates = Object.entries(fxAway).filter(([other]) => other !== currency);
  if (daysAway) rates.push([currency, daysAway]);
  return rates.length > 0 ? { ...day, fxAway: createAmounts(Object.fromEntries(rates)) } : others;
}

/**
 * Sets an exchange rate of a day, whatever it was before. The dollar prices of assets in that currency are converted,
 * so that their prices in their own currency stay the same.
 */
export function withExchangeRateAndConvertedPrices(
  day: DayRecord,
  currency: string,
  { rate, buy, away: daysAway }: KnownRate,
  listAssetIdsInCurrency: AssetsByCurrencyLookup,
): DayRecord {
  const known = getKnownExchangeRate(day, currency);
  const assets = Object.assign(Object.create(null) as StoredPrices, day.assets);
  for (const id of known ? listAssetIdsInCurrency(currency) : []) {
    const close = assets[id];
    if (known && close?.p) assets[id] = { ...close, p: close.p * (known.rate / rate) };
  }
  const rates =
    currency === 'RUB'
      ? { fx: rate, ...(buy && { fxBuy: buy }) }
      : {
          fxs: createAmounts({ ...day.fxs, [currency]: rate }),
          ...(buy && { fxb: createAmounts({ ...day.fxb, [currency]: buy }) }),
        };
  return withDaysAway({ ...day, ...(day.assets && { assets }), ...rates }, currency, buy ? undefined : daysAway);
}

/**
 * Sets an exchange rate of a day if it is more reliable than the existing one. A quote of the day itself replaces an
 * estimate, and an estimate from a nearer quote replaces one from further away.
 */
export function withMoreReliableExchangeRate(
  day: DayRecord,
  currency: string,
  newRate: KnownRate,
  listAssetIdsInCurrency: AssetsByCurrencyLookup,
): DayRecord {
  const known = getKnownExchangeRate(day, currency);
  return !(newRate.rate > 0) || (known && !isMoreReliableRate(newRate, known))
    ? day
    : withExchangeRateAndConvertedPrices(day, currency, newRate, listAssetIdsInCurrency);
}

/**
 * The version of the rules by which the app finds the share prices and exchange rates of closed days. After this number
 * is raised, those found under earlier versions are looked up again, with the exceptions of
 * `markOutdatedDaysForRecheck`.
 * Raise it only if necessary: pages built on or before 29 December 2026 rewrite every day that has another version than
 * theirs. While a user still has such a page open, each start of the app causes two uploads.
 */
const CLOSING_RULES_VERSION = 3;

/** Whether a day was closed by the current rules or by those of a later version. */
export const hasCurrentClosingRules = ({ rules = 0 }: DayRecord): boolean => rules >= CLOSING_RULES_VERSION;

export const withCurrentClosingRules = (day: DayRecord): DayRecord => ({ ...day, rules: CLOSING_RULES_VERSION });

export function removeClosingRulesVersion(day: DayRecord): DayRecord {
  const { rules, ...old } = day;
  return rules === undefined ? day : old;
}

/**
 * Called after `day` was merged with `other`, another record of the same day. If `other` was closed by outdated rules,
 * the result gets the older rules version of the two records, so that its figures are looked up again.
 */
function withOlderClosingRules(other: DayRecord, day: DayRecord): DayRecord {
  const rules = Math.min(other.rules ?? 0, day.rules ?? 0);
  if (hasCurrentClosingRules(other) || rules === day.rules) return day;
  return rules > 0 ? { ...day, rules } : removeClosingRulesVersion(day);
}

/**
 * Marks an exchange rate as unreliable, so that any rate from its source replaces it. A quote that exchangers gave on
 * the day itself stays.
 */
export function withRateMarkedForRecheck(day: DayRecord, currency: string): DayRecord {
  const known = getKnownExchangeRate(day, currency);
  return known && !known.buy ? withDaysAway(day, currency, DAYS_AWAY_WITHOUT_QUOTE) : day;
}

/**
 * Compares the day with another record of the same day, and returns it with the more reliable of both records' prices
 * and exchange rates. Where both are equally reliable, the day keeps its own.
 * `otherAssetIds` are the assets of the other record whose prices count, and `getAssetId` turns their ids into those of
 * this diary.
 */
export function withMoreReliablePricesAndRates(
  day: DayRecord,
  other: DayRecord,
  listAssetIdsInCurrency: AssetsByCurrencyLookup,
  otherAssetIds: readonly string[] = Object.keys(other.assets ?? {}),
  getAssetId = (id: string): string => id,
): DayRecord {
  let better = day;
  const factors = new Map<string, number>();
  for (const currency of ['RUB', ...Object.keys(other.fxs ?? {})]) {
    const otherRate = getKnownExchangeRate(other, currency);
    if (!otherRate) continue;
    better = withMoreReliableExchangeRate(better, currency, otherRate, listAssetIdsInCurrency);
    const factor = otherRate.rate / (getKnownExchangeRate(better, currency)?.rate ?? otherRate.rate);
    if (factor !== 1) for (const id of listAssetIdsInCurrency(currency)) factors.set(id, factor);
  }
  const prices = [...otherAssetIds, BITCOIN_PRICE_KEY].flatMap((otherRate) => {
    const id = getAssetId(otherRate);
    const known = hasFinalPrice(better, id) ? null : getKnownPrice(other, otherRate);
    return known ? [{ ...known, id, p: known.p * (factors.get(id) ?? 1) }] : [];
  });
  return withOlderClosingRules(other, withMoreReliablePrices(better, prices, listAssetIdsInCurrency));
}

/**
 * Merges two records of the same day into one. Of each price and exchange rate, the more reliable one is kept, or that
 * of the first record if both are equally reliable.
 */
export function mergeMostReliableDayFigures(
  first: DayRecord,
  other: DayRecord,
  listAssetIdsInCurrency: AssetsByCurrencyLookup,
): DayRecord {
  const best = withMoreReliablePricesAndRates(first, other, listAssetIdsInCurrency);
  return other.ohlc && !best.ohlc ? { ...best, ohlc: other.ohlc } : best;
}
