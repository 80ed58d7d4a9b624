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

/** The dollar price of an asset now; null when nobody knows. */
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

/** No market gives the asset's price now: what `livePrice` knows of it is old. */
export function lacksQuote(id: string | null | undefined): boolean {
  const asset = isBuiltin(id) ? null : engine.asset(id);
  const price = asset && app.prices[asset.id];
  return asset?.kind === 'market' && (!price?.p || Boolean(price.late));
}

/** Its quote is missing, or of before a sleep or of the last look. What money costs no market tells. */
export function hasOldQuote(id: string | null | undefined): boolean {
  const asset = isBuiltin(id) ? null : engine.asset(id);
  if (asset?.kind !== 'market') return false;
  return lacksQuote(id) || (!getHeldFiatCode(asset) && isOlderThan(app.prices[asset.id]?.ts, DEVICE_SLEEP_THRESHOLD));
}

/** What `livePrice` knows may be old, and in a moment the market tells what it costs now. */
export function isPriceOld(id: string | null | undefined): boolean {
  const money = isBuiltin(id) ? null : getHeldFiatCode(engine.asset(id));
  return money ? isRateStale(money) : hasOldQuote(id);
}

/** The dollar price on a day. Only a stablecoin may be taken for a dollar when there is none. */
export function getDayPrice(day: Day, id: string): number | null {
  const stable = engine.isStable(engine.asset(id)) ? 1 : null;
  const closed = day < dayNow() && !isBuiltin(id) ? getCachedClose(id, day) || engine.worthOn(id, day) : 0;
  return closed || livePrice(id) || stable;
}

/** What a form offers as the price of a day is that day's own, or none. What has no market keeps its last known price. */
export function getSuggestedPrice(day: Day, id: string): number | null {
  if (!isPastPriceMissing(id, day)) return getDayPrice(day, id);
  return engine.isStable(engine.asset(id)) ? 1 : null;
}

/** What money cost in dollars on an earlier day, which nobody has to say; null for all else, and until it is known. */
export function getCurrencyPriceOnDay(day: Day, asset: Asset | null): number | null {
  if (!asset || !getHeldFiatCode(asset)) return null;
  const isKnown = engine.asset(asset.id) !== null && engine.isPriced(asset.id, day);
  return isKnown ? engine.worthOn(asset.id, day) : getCachedClose(asset, day);
}

/** What an asset is written off at, as the portfolio values it: 0 when it never had a price. */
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
