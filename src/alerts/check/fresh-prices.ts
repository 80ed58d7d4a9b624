/** Which prices tell of now. The screens show one for hours after it has stopped coming; an alert must not go by it. */
import { getAssetPrice } from '../../app/live/map-prices';
import { isUnadjustedPrice, splitFactorSinceDay } from '../../app/days/split-adjustment';
import { state } from '../../app/state';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import type { Asset, LiveHolding, EpochMilliseconds, PriceEntry } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { HOUR, MINUTE } from '../../foundation/time/durations';
import { TRADINGVIEW } from '../../market/archive/instruments';
import { livePrice } from '../../market/archive/price-changes';
import { isSplitSizedJump } from '../../market/archive/splits';
import { candles } from '../../market/candles';
import { SplitGuard, MAX_OVERNIGHT_CLOSURE } from '../../market/split-guard';
import { getRuleAsset, getWatchedShare } from '../rules/subjects';

const FRESH = 5 * MINUTE;

export function isPriceFresh(at: EpochMilliseconds | undefined): boolean {
  return !isOlderThan(at, FRESH);
}

/** Also of an asset that the open diary lacks. */
export function findPriceEntry(asset: Asset): PriceEntry | null {
  return (engine.asset(asset.id) ? state.prices[asset.id] : getAssetPrice(asset)) ?? null;
}

/** What only an exchange account prices has no newer price than that of its last reading. */
export function getFreshPrice(asset: Asset | null): number | null {
  const entry = asset && findPriceEntry(asset);
  return entry?.p && !entry.late && (entry.src === 'api' || isPriceFresh(entry.ts)) ? entry.p : null;
}

/** A share may also have lost half of its worth overnight: an alert that comes the next day is none. */
const doubts = new SplitGuard(HOUR);

function isDoubted(share: string): boolean {
  const inst = candles.instrument(TRADINGVIEW, share);
  const price = livePrice(inst);
  return Boolean(price && doubts.shouldHoldPrice(inst.key, price));
}

/** Of a share whose price has jumped the archive tells within minutes whether it was split. */
export function isSplitSuspected(rule: StoredAlertRule): boolean {
  const share = isOlderThan(rule.setAt, MAX_OVERNIGHT_CLOSURE) ? getWatchedShare(rule) : null;
  return share !== null && isDoubted(share);
}

/** The same of one that is held: until then its part in the total may be a loss that nobody had. */
export function isHoldingSplitSuspected(asset: Asset | null, { p, prevP }: LiveHolding): boolean {
  const share = engine.isTv(asset) && prevP && isSplitSizedJump(p, prevP) ? asset?.tv : null;
  return Boolean(share && isDoubted(share));
}

export function adjustCloseForSplit(rule: StoredAlertRule, close: number): number {
  const [share, last] = [getWatchedShare(rule), engine.lastClosed()];
  const units = share && last ? splitFactorSinceDay(candles.splits(`${TRADINGVIEW}:${share}`), last.d) : 1;
  const now = getFreshPrice(getRuleAsset(rule));
  // Whoever has put in the purchase anew since has that day's close in new units already.
  return now && isUnadjustedPrice(close, now, units) ? close / units : close;
}

/** How far the market has come today, for an asset that the portfolio doesn't hold. */
export function getMarketDayChange(asset: Asset | null): number | null {
  return (asset && getFreshPrice(asset) !== null && findPriceEntry(asset)?.ch24) || null;
}
