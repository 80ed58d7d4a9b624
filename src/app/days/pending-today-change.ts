/**
 * Whether today's change can be calculated yet. It needs all days before to be closed, and the rates and prices of
 * midnight and of now.
 */
import { isPricedByCryptoExchange } from '../../diary/days/exchange-holdings';
import { getNonDollarFiatCurrency, createAssetsByCurrencyLookup } from '../../diary/document/asset-currency';
import { engine } from '../../diary/engine';
import type { Asset, Day, Diary, EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { addDays, dayNow } from '../../foundation/time/days';
import { SECOND } from '../../foundation/time/durations';
import { isMidnightRateImprovementPending, isRatePending } from '../rates/pending-rates';
import { displayCur } from '../rates/display-currency';
import { state } from '../state';
import { shouldKeepWaitingForValue, DEVICE_SLEEP_THRESHOLD } from '../keep-waiting';
import { hasDayClosingFailed } from './day-closing';
import { listAssetsMissingDiaryStartPrice } from './market-midnight-prices';
import { areClosingPricesPending } from './pending-closing-prices';
import { hasUnsavedClosingPriceCorrections } from './closing-price-corrections';

/** Whether days before today aren't closed yet. The income since the last close would then cover more than one day. */
export function hasUnclosedDaysBefore(today: Day): boolean {
  const last = engine.lastClosed();
  return last ? last.d < addDays(today, -1) : engine.missingDays().length > 0;
}

/**
 * Whether closing past days has failed because there is no connection. Once prices can be fetched again, an earlier
 * failure no longer counts.
 */
const hasClosingFailedOffline = (since: EpochMilliseconds): boolean =>
  state.online === false && hasDayClosingFailed(since);

/**
 * Whether finished days are still being closed. One attempt may close only some of them, so all of them share one
 * timeout.
 */
function areDayClosingsPending({ pfId }: Diary): boolean {
  return shouldKeepWaitingForValue(`days of ${pfId}`, hasUnclosedDaysBefore(dayNow()), {
    hasFailedSince: hasClosingFailedOffline,
  });
}

/**
 * Whether a condition holds for any currency that matters: the display currency, or one in which a held asset is
 * quoted.
 */
function isTrueOfAnyRelevantCurrency(condition: (doc: Diary, code: string) => boolean, doc: Diary): boolean {
  const isRelevant = (code: string): boolean =>
    code === displayCur() || createAssetsByCurrencyLookup(doc)(code).some((id) => engine.idsNow().has(id));
  // The condition is checked for every currency, since each has its own timeout.
  const matching = engine.fiatCodes().filter((code) => condition(doc, code));
  return matching.some(isRelevant);
}

function getMarketOrTicker(asset: Asset): string | null | undefined {
  if (engine.isTv(asset)) return getNonDollarFiatCurrency(asset) ? null : asset.tv;
  return isPricedByCryptoExchange(asset) ? engine.mk(asset) : null;
}

/**
 * Whether the asset's price is missing or more than five minutes old, and its market hasn't been requested in that time
 * either. This is so after a start, or when the device has slept.
 */
function isQuoteOutdated(id: string, market: string): boolean {
  return (
    isOlderThan(state.prices[id]?.ts, DEVICE_SLEEP_THRESHOLD) &&
    isOlderThan(state.asked.get(market), DEVICE_SLEEP_THRESHOLD)
  );
}

function areQuotesPending(): boolean {
  const closed = engine.lastClosed()?.a;
  const isMissing = (id: string): boolean => {
    const asset = engine.asset(id);
    const market = asset && getMarketOrTicker(asset);
    // An asset that was acquired since the last close counts at its purchase price until its market answers.
    return market && (!closed || id in closed) ? isQuoteOutdated(id, market) : false;
  };
  const areMissing = [...engine.idsNow()].some(isMissing) || listAssetsMissingDiaryStartPrice().length > 0;
  return shouldKeepWaitingForValue('prices', areMissing, {
    timeout: 15 * SECOND,
    hasFailedSince: () => state.online === false,
  });
}

const isQuoted = (id: string): boolean => Boolean(state.prices[id]?.p);

/**
 * Whether the change of a diary's first day isn't known yet and would wrongly be shown as zero. This is so while a coin
 * with a quote has no price at midnight, or while no held asset has a quote. A single coin without a quote is ignored,
 * because it may no longer be traded.
 */
function isFirstDayChangeUnknown(): boolean {
  const assetsWithoutMidnightPrice = listAssetsMissingDiaryStartPrice();
  return (
    assetsWithoutMidnightPrice.some((asset) => isPricedByCryptoExchange(asset) && isQuoted(asset.id)) ||
    (assetsWithoutMidnightPrice.length > 0 && ![...engine.idsNow()].some(isQuoted))
  );
}

const areMidnightPricesPending = (): boolean =>
  shouldKeepWaitingForValue('midnight', hasUnsavedClosingPriceCorrections(), { timeout: 15 * SECOND });

export function isTodayChangePending(): boolean {
  const doc = engine.get();
  if (!doc) return false;
  // Every check runs, since each has its own timeout.
  const waits = [
    areDayClosingsPending(doc),
    isTrueOfAnyRelevantCurrency(isRatePending, doc),
    areQuotesPending(),
    areClosingPricesPending(),
    areMidnightPricesPending(),
  ];
  return waits.includes(true) || isFirstDayChangeUnknown();
}

/**
 * Whether a more exact exchange rate of the last midnight may arrive in a moment, for any currency that matters.
 * Figures that are already on the screen may stay until then.
 */
export function isAnyMidnightRateImprovementPending(): boolean {
  const doc = engine.get();
  return doc !== null && isTrueOfAnyRelevantCurrency(isMidnightRateImprovementPending, doc);
}
