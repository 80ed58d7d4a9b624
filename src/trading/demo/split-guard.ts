/**
 * Protects demo positions from share splits. After a large jump the price is put on hold, so that it isn't shown and
 * fills no orders, until the split has been applied to the account.
 */
import { T } from '../../foundation/i18n';
import { isOlderThan } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { candleArchive } from '../../market/archive/device-archive';
import { TRADINGVIEW } from '../../market/archive/instruments';
import { isSplitSizedJump } from '../../market/archive/splits';
import { candles } from '../../market/candles';
import { syncDailyCandles, MAX_EXCHANGE_CLOSURE, SplitGuard, MAX_OVERNIGHT_CLOSURE } from '../../market/split-guard';
import type { Account } from '../account/account';
import { toastOnceSaved } from './toasts';

const doubts = new SplitGuard();

export function isPriceOnHold(key: string): boolean {
  return doubts.isOnHold(key);
}

/**
 * Whether a split probably happened that isn't in the candle archive: the price of the last trade doesn't fit the
 * candle of its day.
 */
export function isInOldUnits({ d }: Account, key: string): boolean {
  const made = d.fills.find((fill) => fill.key === key);
  if (!made || candleArchive.series(key, '1D').splits) return false;
  const day = candleArchive.rows(key, '1D', made.at - MAX_EXCHANGE_CLOSURE, made.at + 2 * HOUR).at(-1);
  return day !== undefined && isSplitSizedJump(made.price, day[3], day[2]);
}

/** Whether the account may process this price. If so, all known splits have been applied to the account. */
export function canAcceptPrice(account: Account, key: string, price: number): boolean {
  const isTraded = account.position(key) !== null || account.openOrders(key).length > 0;
  const tradedAt = account.position(key)?.at ?? account.openOrders(key).at(-1)?.at;
  const isOlder = isTraded && key.startsWith(`${TRADINGVIEW}:`) && isOlderThan(tradedAt, MAX_OVERNIGHT_CLOSURE);
  if (!isOlder) doubts.drop(key);
  else if (doubts.shouldHoldPrice(key, price, isInOldUnits(account, key))) return false;
  if (isTraded && account.split(key, candles.splits(key))) {
    const { title } = account.position(key) ?? account.openOrders(key)[0] ?? {};
    toastOnceSaved(account, T('{a}: {b}', { a: title || key, b: T('Сплит акций') }));
  }
  return true;
}

/** The same, but if the price is on hold, the daily candles are loaded first to find a split. */
export async function canAcceptPriceAfterSync(account: Account, key: string, price: number): Promise<boolean> {
  if (canAcceptPrice(account, key, price)) return true;
  await syncDailyCandles(key);
  return canAcceptPrice(account, key, price);
}
