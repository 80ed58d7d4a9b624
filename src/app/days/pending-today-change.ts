/** What today's change still waits for: that the days before are closed, and that rates and prices of midnight and of now have come. */
import { isExchangePriced } from '../../diary/days/exchange-holdings';
import { getHeldFiatCode, groupAssetsByCurrency } from '../../diary/document/asset-currency';
import { engine } from '../../diary/engine';
import type { Asset, Day, Diary, EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { addDays, dayNow } from '../../foundation/time/days';
import { SECOND } from '../../foundation/time/durations';
import { isMidnightRateUpdateDue, isRateAwaited } from '../rates/awaited-rates';
import { displayCur } from '../rates/display-currency';
import { state } from '../state';
import { shouldKeepWaiting, DEVICE_SLEEP_THRESHOLD } from '../keep-waiting';
import { hasDayClosingFailed } from './day-closing';
import { listAssetsWithoutOpenPrice } from './open-prices';
import { areClosesAwaited } from './awaited-closes';
import { hasUnsavedMidnightPrices } from './save-midnight-prices';

/** Days before this one aren't closed yet: the income since the last close is no day's. */
export function hasUnclosedDays(today: Day): boolean {
  const last = engine.lastClosed();
  return last ? last.d < addDays(today, -1) : engine.missingDays().length > 0;
}

/** Once the market answers, what was tried in vain before it did tells nothing. */
const isClosingRefused = (since: EpochMilliseconds): boolean => state.online === false && hasDayClosingFailed(since);

/** What one try has left of several days may come with the next: all of them are one wait. */
function areDaysAwaited({ pfId }: Diary): boolean {
  return shouldKeepWaiting(`days of ${pfId}`, hasUnclosedDays(dayNow()), { refused: isClosingRefused });
}

/** Of money that figures are shown in, or that something held is quoted in. */
function isAnyRate(awaits: (doc: Diary, code: string) => boolean, doc: Diary): boolean {
  const matters = (code: string): boolean =>
    code === displayCur() || groupAssetsByCurrency(doc)(code).some((id) => engine.idsNow().has(id));
  // Each is asked about, since each has its own wait.
  const awaited = engine.fiatCodes().filter((code) => awaits(doc, code));
  return awaited.some(matters);
}

function marketOf(asset: Asset): string | null | undefined {
  if (engine.isTv(asset)) return getHeldFiatCode(asset) ? null : asset.tv;
  return isExchangePriced(asset) ? engine.mk(asset) : null;
}

/** After a start or a sleep what is held stands at the price of its last close or look, until its market was asked. */
function isUnasked(id: string, market: string): boolean {
  return (
    isOlderThan(state.prices[id]?.ts, DEVICE_SLEEP_THRESHOLD) &&
    isOlderThan(state.asked.get(market), DEVICE_SLEEP_THRESHOLD)
  );
}

function arePricesAwaited(): boolean {
  const closed = engine.lastClosed()?.a;
  const isMissing = (id: string): boolean => {
    const asset = engine.asset(id);
    const market = asset && marketOf(asset);
    // What has come since the last close is worth what was paid for it until then.
    return market && (!closed || id in closed) ? isUnasked(id, market) : false;
  };
  const areMissing = [...engine.idsNow()].some(isMissing) || listAssetsWithoutOpenPrice().length > 0;
  return shouldKeepWaiting('prices', areMissing, { most: 15 * SECOND, refused: () => state.online === false });
}

const isQuoted = (id: string): boolean => Boolean(state.prices[id]?.p);

/**
 * A diary's first day would seem to stand still: a coin is quoted, but its source doesn't tell what it cost at midnight, or nothing
 * that is held has a quote. One coin without any, which nobody may list any more, doesn't hold up the others.
 */
function isFirstDayUntold(): boolean {
  const untold = listAssetsWithoutOpenPrice();
  return (
    untold.some((asset) => isExchangePriced(asset) && isQuoted(asset.id)) ||
    (untold.length > 0 && ![...engine.idsNow()].some(isQuoted))
  );
}

const isMidnightAwaited = (): boolean =>
  shouldKeepWaiting('midnight', hasUnsavedMidnightPrices(), { most: 15 * SECOND });

export function isTodayChangePending(): boolean {
  const doc = engine.get();
  if (!doc) return false;
  // Each has its own wait.
  const waits = [
    areDaysAwaited(doc),
    isAnyRate(isRateAwaited, doc),
    arePricesAwaited(),
    areClosesAwaited(),
    isMidnightAwaited(),
  ];
  return waits.includes(true) || isFirstDayUntold();
}

/** All is known, and a rate of midnight is about to get better: figures that stand there already are right until then. */
export function hasPendingRateUpdate(): boolean {
  const doc = engine.get();
  return doc !== null && isAnyRate(isMidnightRateUpdateDue, doc);
}
