/**
 * Finds prices that are recent enough for alerts. Screens, in contrast, show a price for hours after its last update.
 */
import { createLatestAssetPriceEntry } from '../../app/live/map-prices';
import { isPriceUnadjustedForSplit, getSplitFactorSinceDay } from '../../app/days/split-adjustment';
import { state } from '../../app/state';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import type { Asset, Day, LiveHolding, EpochMilliseconds, PriceEntry } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { addDays, getStartOfDay } from '../../foundation/time/days';
import { HOUR, MINUTE } from '../../foundation/time/durations';
import { TRADINGVIEW } from '../../market/archive/instruments';
import { getLivePrice } from '../../market/archive/price-changes';
import { isSplitSizedJump } from '../../market/archive/splits';
import { candles } from '../../market/candles';
import { getQuoteUnchangedSince } from '../../market/shares/last-trade';
import { canHaveSplitSince, UnreportedSplitGuard } from '../../market/split-guard';
import { getRuleAssetOrSubstitute, getWatchedStockTicker } from '../rules/rule-subject';

const MAX_PRICE_AGE = 5 * MINUTE;

export function isPriceFresh(receivedAt: EpochMilliseconds | undefined): boolean {
  return !isOlderThan(receivedAt, MAX_PRICE_AGE);
}

/** Returns the latest price of an asset, or null if there is none. The asset needn't be in the open diary. */
export function findLatestPriceEntry(asset: Asset): PriceEntry | null {
  return (engine.asset(asset.id) ? state.prices[asset.id] : createLatestAssetPriceEntry(asset)) ?? null;
}

/**
 * Returns an asset's price in dollars, or null if it is missing or too old for alerts. A price that only an exchange
 * account reports may be older, because there is no newer one.
 */
export function getFreshPriceInDollars(asset: Asset | null): number | null {
  const entry = asset && findLatestPriceEntry(asset);
  return entry?.p && !entry.late && (entry.src === 'api' || isPriceFresh(entry.ts)) ? entry.p : null;
}

/** Whether the rule's share hasn't been traded after the given day, for example because a weekend follows it. */
export function isRuleStockUntradedAfter(rule: StoredAlertRule, day: Day): boolean {
  const unchangedSince = getQuoteUnchangedSince(getWatchedStockTicker(rule) ?? '');
  return unchangedSince !== undefined && unchangedSince < getStartOfDay(addDays(day, 1));
}

/**
 * Holds back alerts on a share whose price has jumped, until it is known whether the share was split. After an hour
 * without an answer the price is taken as real, because a later alert would be useless.
 */
const splitGuard = new UnreportedSplitGuard(HOUR);

function isSplitSuspectedForTicker(ticker: string): boolean {
  const instrument = candles.instrument(TRADINGVIEW, ticker);
  const price = getLivePrice(instrument);
  return Boolean(price && splitGuard.shouldHoldPrice(instrument.key, price));
}

/**
 * Whether the price of the rule's stock has jumped so far that the stock may have been split. Within minutes, the
 * stock's daily candles usually show whether it was.
 */
export function isRuleStockSplitSuspected(rule: StoredAlertRule): boolean {
  const ticker = canHaveSplitSince(rule.setAt) ? getWatchedStockTicker(rule) : null;
  return ticker !== null && isSplitSuspectedForTicker(ticker);
}

/**
 * Whether the price of a held stock has jumped so far that the stock may have been split. The portfolio's value would
 * then be wrong.
 */
export function isHeldStockSplitSuspected(asset: Asset | null, { p, prevP }: LiveHolding): boolean {
  const ticker = engine.isTv(asset) && prevP && isSplitSizedJump(p, prevP) ? asset?.tv : null;
  return Boolean(ticker && isSplitSuspectedForTicker(ticker));
}

export function adjustClosingPriceForSplit(rule: StoredAlertRule, lastClosingPrice: number): number {
  const [ticker, last] = [getWatchedStockTicker(rule), engine.lastClosed()];
  const splitFactor = ticker && last ? getSplitFactorSinceDay(candles.splits(`${TRADINGVIEW}:${ticker}`), last.d) : 1;
  const now = getFreshPriceInDollars(getRuleAssetOrSubstitute(rule));
  // The close is in the new units already if the user has entered the purchase again since the split.
  return now && isPriceUnadjustedForSplit(lastClosingPrice, now, splitFactor)
    ? lastClosingPrice / splitFactor
    : lastClosingPrice;
}

/**
 * The change of the asset's market price since midnight, as a fraction. Null if the change is zero or unknown, or if
 * the price is too old.
 */
export function getMarketDayChangeFraction(asset: Asset | null): number | null {
  return (asset && getFreshPriceInDollars(asset) !== null && findLatestPriceEntry(asset)?.ch24) || null;
}
