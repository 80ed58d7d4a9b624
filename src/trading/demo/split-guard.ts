/** No position is stopped out by a split: its share's price does nothing, and isn't shown, before it counts in the account's units. */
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

/** Nobody has told the splits, and the last trade's price is none of its day any more. */
export function isInOldUnits({ d }: Account, key: string): boolean {
  const made = d.fills.find((fill) => fill.key === key);
  if (!made || candleArchive.series(key, '1D').splits) return false;
  const day = candleArchive.rows(key, '1D', made.at - MAX_EXCHANGE_CLOSURE, made.at + 2 * HOUR).at(-1);
  return day !== undefined && isSplitSizedJump(made.price, day[3], day[2]);
}

/** Whether the account may hear this price. It counts in today's units then. */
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

/** The same for somebody who waits for it. */
export async function canAcceptPriceAfterSync(account: Account, key: string, price: number): Promise<boolean> {
  if (canAcceptPrice(account, key, price)) return true;
  await syncDailyCandles(key);
  return canAcceptPrice(account, key, price);
}
