/** Current and past dollar prices of the diary's assets. */
import { app } from '../../app/app';
import { isRateStale } from '../../app/rates/awaited-rates';
import { DEVICE_SLEEP_THRESHOLD } from '../../app/keep-waiting';
import { engine } from '../../diary/engine';
import { getHeldFiatCode } from '../../diary/document/asset-currency';
import type { Amounts, Asset, Day } from '../../diary/types';
import { isBuiltin } from './built-in';
import { isPastPriceMissing, getCachedClose } from './past-price';
import { isOlderThan } from '../../foundation/time/age';
import { dayNow } from '../../foundation/time/days';

/** Returns the last known dollar price of an asset; null if there is none. */
export function livePrice(id: string | null | undefined): number | null {
  if (isBuiltin(id)) return 1;
  const asset = engine.asset(id);
  if (!asset) return null;
  if (asset.kind === 'cash') return 1;
  const money = getHeldFiatCode(asset);
  const units = money && engine.rate(money);
  if (units) return 1 / units;
  const closed = engine.lastClosed()?.a?.[asset.id];
  return app.prices[asset.id]?.p || (closed ? closed.p : engine.lastPrice(asset.id)) || null;
}

/** Whether no market currently quotes the asset. Its last known price may then be old. */
export function lacksQuote(id: string | null | undefined): boolean {
  const asset = isBuiltin(id) ? null : engine.asset(id);
  const price = asset && app.prices[asset.id];
  return asset?.kind === 'market' && (!price?.p || Boolean(price.late));
}

/**
 * Whether the quote is missing, or older than the device's sleep. National currencies have exchange rates instead of
 * quotes, so an existing one never counts as old.
 */
export function hasOldQuote(id: string | null | undefined): boolean {
  const asset = isBuiltin(id) ? null : engine.asset(id);
  if (asset?.kind !== 'market') return false;
  return lacksQuote(id) || (!getHeldFiatCode(asset) && isOlderThan(app.prices[asset.id]?.ts, DEVICE_SLEEP_THRESHOLD));
}

/** Whether the known price may be old and a current one may arrive in a moment. */
export function isPriceOld(id: string | null | undefined): boolean {
  const money = isBuiltin(id) ? null : getHeldFiatCode(engine.asset(id));
  return money ? isRateStale(money) : hasOldQuote(id);
}

/** Returns the dollar price on a day. A stablecoin without a price counts as one dollar. */
export function getDayPrice(day: Day, id: string): number | null {
  const stable = engine.isStable(engine.asset(id)) ? 1 : null;
  const closed = day < dayNow() && !isBuiltin(id) ? getCachedClose(id, day) || engine.worthOn(id, day) : 0;
  return closed || livePrice(id) || stable;
}

/**
 * Returns the price that a form offers for a day: the price of that day, or null while it is unknown. An asset without
 * a market keeps its last known price.
 */
export function getSuggestedPrice(day: Day, id: string): number | null {
  if (!isPastPriceMissing(id, day)) return getDayPrice(day, id);
  return engine.isStable(engine.asset(id)) ? 1 : null;
}

/**
 * Returns what a national currency cost in dollars on an earlier day; null for other assets, and while it is unknown.
 */
export function getCurrencyPriceOnDay(day: Day, asset: Asset | null): number | null {
  if (!asset || !getHeldFiatCode(asset)) return null;
  const isKnown = engine.asset(asset.id) !== null && engine.isPriced(asset.id, day);
  return isKnown ? engine.worthOn(asset.id, day) : getCachedClose(asset, day);
}

/** Returns the price with which the portfolio values an asset, or 0 if it never had one. */
export function pxOf(id: string): number {
  return livePrice(id) || engine.lastPrice(id) || app.live?.a[id]?.p || 0;
}

export function pricesOf(ids: readonly string[], price: (id: string) => number | null = livePrice): Amounts {
  const known = Object.create(null) as Amounts;
  for (const id of ids) {
    const found = price(id);
    if (found) known[id] = found;
  }
  return known;
}
