/**
 * Checks whether today's change has to wait for missing data. The app waits until all earlier days are closed, and
 * until the prices and exchange rates of midnight and of now are known. Most of these waits end after a minute at the
 * latest. Today's change is then calculated without the missing data.
 */
import { isPricedByCryptoExchange, isPricedByStockExchange } from '../../diary/document/price-sources';
import { createAssetsByCurrencyLookup } from '../../diary/document/asset-currency';
import { engine } from '../../diary/engine';
import type { Asset, Day, Diary, EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { addDays, getToday } from '../../foundation/time/days';
import { SECOND } from '../../foundation/time/durations';
import { isMidnightRateImprovementPending, isRatePending } from '../rates/pending-rates';
import { getDisplayCurrency } from '../rates/display-currency';
import { state } from '../state';
import { shouldKeepWaitingForValue, DEVICE_SLEEP_THRESHOLD } from '../keep-waiting';
import { hasDayClosingFailed } from './day-closing';
import { listAssetsMissingFirstMidnightPrice } from './market-midnight-prices';
import { areClosingPricesPending } from './pending-closing-prices';
import { hasUnsavedClosingPriceCorrections } from './closing-price-corrections';

/** Whether days before today aren't closed yet. The income since the last close would then cover more than one day. */
export function hasUnclosedDaysBefore(today: Day): boolean {
  const last = engine.lastClosed();
  return last ? last.d < addDays(today, -1) : engine.missingDays().length > 0;
}

/**
 * Whether the app is offline and has failed to close past days since the time `since`. Once the app is online again,
 * the failure no longer counts, because the next attempt may succeed.
 */
const hasClosingFailedOffline = (since: EpochMilliseconds): boolean =>
  state.online === false && hasDayClosingFailed(since);

/** Identifies the wait for past days to be closed, if one was still going on at the last check. */
let ongoingWaitId: string | null = null;

/**
 * Whether past days aren't closed yet, but may be closed in a moment. One timeout applies to all these days together,
 * so it doesn't begin again when only some of them were closed.
 */
function areDayClosingsPending({ pfId }: Diary): boolean {
  const waitId = `days of ${pfId}`;
  // The app closes only the days of the open portfolio. If another portfolio is opened during a wait, the wait is
  // therefore forgotten, and begins anew when the user returns.
  if (ongoingWaitId !== null && ongoingWaitId !== waitId) shouldKeepWaitingForValue(ongoingWaitId, false);
  const isPending = shouldKeepWaitingForValue(waitId, hasUnclosedDaysBefore(getToday()), {
    hasFailedSince: hasClosingFailedOffline,
  });
  ongoingWaitId = isPending ? waitId : null;
  return isPending;
}

/**
 * Whether a condition holds for any currency that matters: the display currency, or one in which a held asset is
 * quoted.
 */
function isTrueOfAnyRelevantCurrency(condition: (doc: Diary, code: string) => boolean, doc: Diary): boolean {
  const isRelevant = (code: string): boolean =>
    code === getDisplayCurrency() || createAssetsByCurrencyLookup(doc)(code).some((id) => engine.idsNow().has(id));
  // The condition is checked for every currency and not only until the first match, because each check starts the
  // timeout of its currency.
  const matching = engine.fiatCodes().filter((code) => condition(doc, code));
  return matching.some(isRelevant);
}

function getMarketOrTicker(asset: Asset): string | null | undefined {
  if (isPricedByStockExchange(asset)) return asset.tv;
  return isPricedByCryptoExchange(asset) ? engine.mk(asset) : null;
}

/**
 * Whether the asset's last price is more than five minutes old or missing, and `market` wasn't polled within the last
 * five minutes either. Polls that no market answered don't count. This happens after a start, without a connection, or
 * when the device has slept.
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
    // An asset that was acquired since the last close counts at its purchase price until its quote arrives, so today's
    // change doesn't wait for this quote.
    return market && (!closed || id in closed) ? isQuoteOutdated(id, market) : false;
  };
  const areMissing = [...engine.idsNow()].some(isMissing) || listAssetsMissingFirstMidnightPrice().length > 0;
  return shouldKeepWaitingForValue('prices', areMissing, {
    timeout: 15 * SECOND,
    hasFailedSince: () => state.online === false,
  });
}

const isQuoted = (id: string): boolean => Boolean(state.prices[id]?.p);

/**
 * Whether today is the diary's first day and today's change can't be calculated, because prices at midnight are
 * missing. The change would then wrongly be shown as zero. If any held asset has a current price, only the midnight
 * prices of coins with a current price are needed: a coin without one may no longer be traded.
 */
function isFirstDayChangeUnknown(): boolean {
  const assetsWithoutMidnightPrice = listAssetsMissingFirstMidnightPrice();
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
  // All checks run, even after one has returned true, because each check starts its own timeout.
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
 * Whether a more exact exchange rate for the last midnight is expected in a moment. Only the display currency and the
 * currencies of held assets count. Until the rate arrives, figures that are already on the screen may stay.
 */
export function isMoreExactMidnightRatePending(): boolean {
  const doc = engine.get();
  return doc !== null && isTrueOfAnyRelevantCurrency(isMidnightRateImprovementPending, doc);
}
