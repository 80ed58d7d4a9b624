/** No position is stopped out by a split: its share's price does nothing, and isn't shown, before it counts in the account's units. */
import { T } from '../../foundation/i18n';
import { longAgo } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { archive } from '../../market/archive/device-archive';
import { TRADINGVIEW } from '../../market/archive/instruments';
import { isInOtherUnits } from '../../market/archive/units';
import { candles } from '../../market/candles';
import { askForDays, CLOSURE, Doubts, OVERNIGHT } from '../../market/share-units';
import type { Account } from '../account/account';
import { toastDone } from './toasts';

const doubts = new Doubts();

export function isDoubted(key: string): boolean {
  return doubts.holdUp(key);
}

/** Nobody has told the splits, and the last trade's price is none of its day any more. */
export function isInOldUnits({ d }: Account, key: string): boolean {
  const made = d.fills.find((fill) => fill.key === key);
  if (!made || archive.series(key, '1D').splits) return false;
  const day = archive.rows(key, '1D', made.at - CLOSURE, made.at + 2 * HOUR).at(-1);
  return day !== undefined && isInOtherUnits(made.price, day[3], day[2]);
}

/** Whether the account may hear this price. It counts in today's units then. */
export function countsAlike(account: Account, key: string, price: number): boolean {
  const isTraded = account.position(key) !== null || account.openOrders(key).length > 0;
  const tradedAt = account.position(key)?.at ?? account.openOrders(key).at(-1)?.at;
  const isOlder = isTraded && key.startsWith(`${TRADINGVIEW}:`) && longAgo(tradedAt, OVERNIGHT);
  if (!isOlder) doubts.drop(key);
  else if (doubts.isDoubted(key, price, isInOldUnits(account, key))) return false;
  if (isTraded && account.split(key, candles.splits(key))) {
    const { title } = account.position(key) ?? account.openOrders(key)[0] ?? {};
    toastDone(account, T('{a}: {b}', { a: title || key, b: T('Сплит акций') }));
  }
  return true;
}

/** The same for somebody who waits for it. */
export async function untilCountsAlike(account: Account, key: string, price: number): Promise<boolean> {
  if (countsAlike(account, key, price)) return true;
  await askForDays(key);
  return countsAlike(account, key, price);
}
