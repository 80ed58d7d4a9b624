import { app } from '../../app/app';
import { isRateOld } from '../../app/rates/awaited-rates';
import { SLEPT } from '../../app/worth-waiting';
import { engine } from '../../diary/engine';
import { heldFiatCode } from '../../diary/document/quote-money';
import type { Amounts, Asset, Day } from '../../diary/types';
import { isBuiltin } from './built-in';
import { isPastPriceMissing, pastClose } from './past-price';
import { isOlderThan } from '../../foundation/time/age';
import { dayNow } from '../../foundation/time/days';

/** The dollar price of an asset now; null when nobody knows. */
export function livePrice(id: string | null | undefined): number | null {
  if (isBuiltin(id)) return 1;
  const asset = engine.asset(id);
  if (!asset) return null;
  if (asset.kind === 'cash') return 1;
  const money = heldFiatCode(asset);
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
  return lacksQuote(id) || (!heldFiatCode(asset) && isOlderThan(app.prices[asset.id]?.ts, SLEPT));
}

/** What `livePrice` knows may be old, and in a moment the market tells what it costs now. */
export function isPriceOld(id: string | null | undefined): boolean {
  const money = isBuiltin(id) ? null : heldFiatCode(engine.asset(id));
  return money ? isRateOld(money) : hasOldQuote(id);
}

/** The dollar price on a day. Only a stablecoin may be taken for a dollar when there is none. */
export function priceOn(day: Day, id: string): number | null {
  const stable = engine.isStable(engine.asset(id)) ? 1 : null;
  const closed = day < dayNow() && !isBuiltin(id) ? pastClose(id, day) || engine.worthOn(id, day) : 0;
  return closed || livePrice(id) || stable;
}

/** What a form offers as the price of a day is that day's own, or none. What has no market keeps its last known price. */
export function offeredOn(day: Day, id: string): number | null {
  if (!isPastPriceMissing(id, day)) return priceOn(day, id);
  return engine.isStable(engine.asset(id)) ? 1 : null;
}

/** What money cost in dollars on an earlier day, which nobody has to say; null for all else, and until it is known. */
export function moneyPriceOn(day: Day, asset: Asset | null): number | null {
  if (!asset || !heldFiatCode(asset)) return null;
  const isKnown = engine.asset(asset.id) !== null && engine.isPriced(asset.id, day);
  return isKnown ? engine.worthOn(asset.id, day) : pastClose(asset, day);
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
