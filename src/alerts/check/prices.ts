/** Which prices tell of now. The screens show one for hours after it has stopped coming; an alert must not go by it. */
import { assetPrice } from '../../app/live/map-prices';
import { state } from '../../app/state';
import { engine } from '../../diary/engine';
import type { Asset, Ms, PriceEntry } from '../../diary/types';
import { longAgo } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';

const FRESH = 5 * MINUTE;

export function isFresh(at: Ms | undefined): boolean {
  return !longAgo(at, FRESH);
}

/** Also of an asset that the open diary lacks. */
export function priceEntry(asset: Asset): PriceEntry | null {
  return (engine.asset(asset.id) ? state.prices[asset.id] : assetPrice(asset)) ?? null;
}

/** What only an exchange account prices has no newer price than that of its last reading. */
export function currentPrice(asset: Asset | null): number | null {
  const entry = asset && priceEntry(asset);
  return entry?.p && !entry.late && (entry.src === 'api' || isFresh(entry.ts)) ? entry.p : null;
}

/** How far the market has come today, for an asset that the portfolio doesn't hold. */
export function marketDay(asset: Asset | null): number | null {
  return (asset && currentPrice(asset) !== null && priceEntry(asset)?.ch24) || null;
}
