/** Current and past dollar prices of the diary's assets. */
import { app } from '../../app/app';
import { isRateStale } from '../../app/rates/pending-rates';
import { DEVICE_SLEEP_THRESHOLD } from '../../app/keep-waiting';
import { engine } from '../../diary/engine';
import { getNonDollarFiatCurrency } from '../../diary/document/asset-currency';
import type { Amounts, Asset, Day, Operation } from '../../diary/types';
import { isBuiltinStablecoinOption } from './built-in-stablecoins';
import { isAssetPriceOnDayKnown, shouldFetchPriceOnDay, getCachedClosingPrice } from './past-price';
import { isOlderThan } from '../../foundation/time/age';
import { getToday } from '../../foundation/time/days';

/**
 * Returns the live price, or the last known price if there is no live one; null if neither exists. The price of a
 * national currency is calculated from its exchange rate.
 */
export function getLatestAssetPriceInDollars(assetId: string | null | undefined): number | null {
  if (isBuiltinStablecoinOption(assetId)) return 1;
  const asset = engine.asset(assetId);
  if (!asset) return null;
  if (asset.kind === 'cash') return 1;
  const currency = getNonDollarFiatCurrency(asset);
  const units = currency && engine.rate(currency);
  if (units) return 1 / units;
  const closed = engine.lastClosed()?.a?.[asset.id];
  const lastKnown = closed ? closed.p : engine.lastPrice(asset.id);
  // The portfolio's value contains the last known price at the current exchange rate. If no price was ever known, it
  // contains what was paid, which says nothing about a sale today.
  const counted = lastKnown && app.live?.a[asset.id]?.p;
  return app.prices[asset.id]?.p || counted || lastKnown || null;
}

/** Whether the asset has a market but no current quote. Its last known price may then be old. */
export function isQuoteMissing(assetId: string | null | undefined): boolean {
  const asset = isBuiltinStablecoinOption(assetId) ? null : engine.asset(assetId);
  const price = asset && app.prices[asset.id];
  return asset?.kind === 'market' && (!price?.p || Boolean(price.late));
}

/**
 * Whether the quote is missing, or so old that the device has probably slept since. National currencies have exchange
 * rates instead of quotes, so their known prices never count as old here.
 */
export function isQuoteMissingOrOld(assetId: string | null | undefined): boolean {
  const asset = isBuiltinStablecoinOption(assetId) ? null : engine.asset(assetId);
  if (asset?.kind !== 'market') return false;
  return (
    isQuoteMissing(assetId) ||
    (!getNonDollarFiatCurrency(asset) && isOlderThan(app.prices[asset.id]?.ts, DEVICE_SLEEP_THRESHOLD))
  );
}

/** Whether the known price may be old and a current one may arrive in a moment. */
export function isCurrentPricePending(assetId: string | null | undefined): boolean {
  const currency = isBuiltinStablecoinOption(assetId) ? null : getNonDollarFiatCurrency(engine.asset(assetId));
  return currency ? isRateStale(currency) : isQuoteMissingOrOld(assetId);
}

/**
 * Returns the dollar price on a day. If that price is unknown, the latest known price is returned. A stablecoin counts
 * as one dollar if it has no known price at all.
 */
export function getPriceOnDayOrLatest(day: Day, assetId: string): number | null {
  const stablecoinPrice = engine.isStable(engine.asset(assetId)) ? 1 : null;
  const closed =
    day < getToday() && !isBuiltinStablecoinOption(assetId)
      ? getCachedClosingPrice(assetId, day) || engine.worthOn(assetId, day)
      : 0;
  return closed || getLatestAssetPriceInDollars(assetId) || stablecoinPrice;
}

/** Returns the dollar price on a day, or null if only that of another day is known. */
export function getKnownPriceOnDay(day: Day, assetId: string): number | null {
  const isKnown = day < getToday() ? isAssetPriceOnDayKnown(assetId, day) : !isQuoteMissing(assetId);
  return isKnown ? getPriceOnDayOrLatest(day, assetId) : null;
}

/**
 * Returns the price that a form suggests for a day. If the price of that day isn't known yet but can be fetched,
 * returns null, or one dollar for a stablecoin. Otherwise returns the price of that day or the latest known price; null
 * if there is neither.
 */
export function getSuggestedAssetPrice(day: Day, assetId: string): number | null {
  if (!shouldFetchPriceOnDay(assetId, day)) return getPriceOnDayOrLatest(day, assetId);
  return engine.isStable(engine.asset(assetId)) ? 1 : null;
}

/**
 * Returns the price that a form suggests for a day, see `getSuggestedAssetPrice`. As long as the day of an edited
 * operation stays, the prices that were stored with the operation are suggested again.
 */
export function getStoredOrSuggestedPrice(day: Day, assetId: string, stored?: Operation): number | null {
  return (stored?.d === day && stored.prices?.[assetId]) || getSuggestedAssetPrice(day, assetId);
}

/**
 * Returns what a national currency cost in dollars on an earlier day. Null for other assets, and while the price is
 * unknown.
 */
export function getFiatDollarPriceOnDay(day: Day, asset: Asset | null): number | null {
  if (!asset || !getNonDollarFiatCurrency(asset)) return null;
  const isKnown = engine.asset(asset.id) !== null && engine.isPriced(asset.id, day);
  return isKnown ? engine.worthOn(asset.id, day) : getCachedClosingPrice(asset, day);
}

/** Returns the dollar price with which the portfolio values an asset, or 0 if the asset never had a price. */
export function getLastKnownPriceOrZero(assetId: string): number {
  return getLatestAssetPriceInDollars(assetId) || engine.lastPrice(assetId) || app.live?.a[assetId]?.p || 0;
}

export function getKnownPricesByAsset(
  assetIds: readonly string[],
  getPrice: (assetId: string) => number | null = getLatestAssetPriceInDollars,
): Amounts {
  const known = Object.create(null) as Amounts;
  for (const assetId of assetIds) {
    const found = getPrice(assetId);
    if (found) known[assetId] = found;
  }
  return known;
}
