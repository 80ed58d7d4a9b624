/** Which prices tell of now. The screens show one for hours after it has stopped coming; an alert must not go by it. */
import { assetPrice } from '../../app/live/map-prices';
import { isUnadjustedPrice, splitFactorSinceDay } from '../../app/days/split-units';
import { state } from '../../app/state';
import type { Rule } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import type { Asset, LiveAsset, Ms, PriceEntry } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { HOUR, MINUTE } from '../../foundation/time/durations';
import { TRADINGVIEW } from '../../market/archive/instruments';
import { livePrice } from '../../market/archive/price-changes';
import { isInOtherUnits } from '../../market/archive/splits';
import { candles } from '../../market/candles';
import { SplitGuard, OVERNIGHT } from '../../market/split-guard';
import { assetOf, shareOf } from '../rules/subjects';

const FRESH = 5 * MINUTE;

export function isFresh(at: Ms | undefined): boolean {
  return !isOlderThan(at, FRESH);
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

/** A share may also have lost half of its worth overnight: an alert that comes the next day is none. */
const doubts = new SplitGuard(HOUR);

function isDoubted(share: string): boolean {
  const inst = candles.instrument(TRADINGVIEW, share);
  const price = livePrice(inst);
  return Boolean(price && doubts.isDoubted(inst.key, price));
}

/** Of a share whose price has jumped the archive tells within minutes whether it was split. */
export function mayBeSplit(rule: Rule): boolean {
  const share = isOlderThan(rule.setAt, OVERNIGHT) ? shareOf(rule) : null;
  return share !== null && isDoubted(share);
}

/** The same of one that is held: until then its part in the total may be a loss that nobody had. */
export function mayCountOldUnits(asset: Asset | null, { p, prevP }: LiveAsset): boolean {
  const share = engine.isTv(asset) && prevP && isInOtherUnits(p, prevP) ? asset?.tv : null;
  return Boolean(share && isDoubted(share));
}

export function inNewUnits(rule: Rule, close: number): number {
  const [share, last] = [shareOf(rule), engine.lastClosed()];
  const units = share && last ? splitFactorSinceDay(candles.splits(`${TRADINGVIEW}:${share}`), last.d) : 1;
  const now = currentPrice(assetOf(rule));
  // Whoever has put in the purchase anew since has that day's close in new units already.
  return now && isUnadjustedPrice(close, now, units) ? close / units : close;
}

/** How far the market has come today, for an asset that the portfolio doesn't hold. */
export function marketDay(asset: Asset | null): number | null {
  return (asset && currentPrice(asset) !== null && priceEntry(asset)?.ch24) || null;
}
