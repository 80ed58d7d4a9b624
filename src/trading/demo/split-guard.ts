/**
 * Protects demo positions from share splits. After a large jump the price is put on hold, so that it isn't shown and
 * fills no orders. The hold ends when the split has been applied to the account or the jump turns out to be no split. A
 * jump that doesn't look like a split is on hold for an hour at most.
 */
import { T } from '../../foundation/i18n';
import { HOUR } from '../../foundation/time/durations';
import { candleArchive } from '../../market/archive/device-archive';
import { TRADINGVIEW } from '../../market/archive/instruments';
import { isSplitSizedJump } from '../../market/archive/splits';
import { candles } from '../../market/candles';
import {
  canHaveSplitSince,
  forceInstrumentCandleSync,
  MAX_EXCHANGE_CLOSURE,
  UnreportedSplitGuard,
} from '../../market/split-guard';
import type { PaperAccount } from '../account/account';
import { showToastOnceAccountSaved } from './order-toasts';

const splitGuard = new UnreportedSplitGuard();

export function isPriceAwaitingSplitCheck(instrumentKey: string): boolean {
  return splitGuard.isOnHold(instrumentKey);
}

/**
 * Whether a share was probably split since the account's last trade in it: the trade's price is far from the prices of
 * that day's candle, which are adjusted for splits. False as soon as the share's splits have been loaded, because they
 * can then be applied to the account.
 */
export function isUnappliedSplitSuspected({ d }: PaperAccount, instrumentKey: string): boolean {
  const lastFill = d.fills.find((fill) => fill.key === instrumentKey);
  if (!lastFill || candleArchive.getSeries(instrumentKey, '1D').splits) return false;
  const dayCandle = candleArchive
    .getRows(instrumentKey, '1D', lastFill.at - MAX_EXCHANGE_CLOSURE, lastFill.at + 2 * HOUR)
    .at(-1);
  return dayCandle !== undefined && isSplitSizedJump(lastFill.price, dayCandle[3], dayCandle[2]);
}

/**
 * Returns false and puts the price on hold if it may have jumped because of an unknown share split. Otherwise applies
 * the instrument's known splits to the account and returns true, because the account can use the price.
 */
export function applySplitsIfPriceIsPlausible(account: PaperAccount, instrumentKey: string, price: number): boolean {
  const isTraded = account.position(instrumentKey) !== null || account.openOrders(instrumentKey).length > 0;
  const tradedAt = account.position(instrumentKey)?.at ?? account.openOrders(instrumentKey).at(-1)?.at;
  const mayHaveSplit = isTraded && instrumentKey.startsWith(`${TRADINGVIEW}:`) && canHaveSplitSince(tradedAt);
  if (!mayHaveSplit) splitGuard.drop(instrumentKey);
  else if (splitGuard.shouldHoldPrice(instrumentKey, price, isUnappliedSplitSuspected(account, instrumentKey)))
    return false;
  if (isTraded && account.applySplits(instrumentKey, candles.splits(instrumentKey))) {
    const { title } = account.position(instrumentKey) ?? account.openOrders(instrumentKey)[0] ?? {};
    showToastOnceAccountSaved(account, T('{a}: {b}', { a: title || instrumentKey, b: T('Сплит акций') }));
  }
  return true;
}

/**
 * Returns whether the demo account can use this price. If so, all known share splits are applied to the account first.
 * If the price is on hold because of a possible split, the daily candles are loaded and the price is checked again,
 * because the candles may show the split.
 */
export async function checkPriceAndApplyFetchedSplits(
  account: PaperAccount,
  instrumentKey: string,
  price: number,
): Promise<boolean> {
  if (applySplitsIfPriceIsPlausible(account, instrumentKey, price)) return true;
  await forceInstrumentCandleSync(instrumentKey);
  return applySplitsIfPriceIsPlausible(account, instrumentKey, price);
}
