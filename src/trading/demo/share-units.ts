/**
 * On the morning of a split a share costs a tenth of yesterday's price, and a position in it has lost nothing. So a price
 * that has jumped does nothing in the demo account, and isn't shown there, before the archive has said what happened.
 */
import { T } from '../../foundation/i18n';
import { longAgo } from '../../foundation/time/age';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { quietly } from '../../foundation/time/waiting';
import { archive } from '../../market/archive/device-archive';
import { TRADINGVIEW } from '../../market/archive/instruments';
import { isInOtherUnits } from '../../market/archive/units';
import { align } from '../../market/bars/timeframes';
import { candles } from '../../market/candles';
import type { Account } from '../account/account';
import { toastDone } from './toasts';

/** Longer than an exchange's holidays. */
const CLOSURE = 10 * DAY;
/** Shares are split while their exchange is closed, which is longer. */
const OVERNIGHT = 12 * HOUR;
/** By these shares are split most. A fall by a quarter is too common to be taken for one. */
const RATIOS = [1.5, 2, 3, 4, 5, 10, 15, 20, 25, 50];
/** Of a ratio, what a share may gain or lose overnight. */
const OVERNIGHT_MOVE = 1.05;
const ASK_AGAIN = 5 * MINUTE;
/** An exchange's candles may come twenty minutes late. */
const PATIENCE = HOUR;

interface Doubt {
  since: number;
  askedAt: number | null;
  holdsUp: boolean;
}

const doubts = new Map<string, Doubt>();

export function isDoubted(key: string): boolean {
  return doubts.get(key)?.holdsUp ?? false;
}

/** The last candle says otherwise, or there is none yet. */
function hasJumped(key: string, price: number): boolean {
  const { last, sync } = archive.series(key, '1D');
  if (last == null) return sync === undefined;
  const close = archive.rows(key, '1D', last).at(-1)?.[4];
  return close !== undefined && isInOtherUnits(price, close);
}

/** The exchange's candles may know the new units hours before anybody tells the split. It waits for the rest of the day. */
function looksSplit(key: string, price: number): boolean {
  const eve = archive.rows(key, '1D', Date.now() - CLOSURE, align(Date.now(), '1D')).at(-1);
  if (!eve || candles.splits(key).some(([day]) => day > eve[0])) return false;
  const change = Math.max(eve[4] / price, price / eve[4]);
  return RATIOS.some((ratio) => change < ratio * OVERNIGHT_MOVE && change > ratio / OVERNIGHT_MOVE);
}

/** Nobody has told the splits, and the last trade's price is none of its day any more. */
export function isInOldUnits({ d }: Account, key: string): boolean {
  const made = d.fills.find((fill) => fill.key === key);
  if (!made || archive.series(key, '1D').splits) return false;
  const day = archive.rows(key, '1D', made.at - CLOSURE, made.at + 2 * HOUR).at(-1);
  return day !== undefined && isInOtherUnits(made.price, day[3], day[2]);
}

async function askForDays(key: string): Promise<void> {
  if (candles.syncing()) await candles.sync();
  await candles.sync({ only: key, force: true });
}

function doubt(account: Account, key: string, price: number): Doubt | null {
  const tradedAt = account.position(key)?.at ?? account.openOrders(key).at(-1)?.at;
  if (!longAgo(tradedAt, OVERNIGHT)) return null;
  const waits = isInOldUnits(account, key) || looksSplit(key, price);
  if (!waits && !hasJumped(key, price)) return null;
  const { since, askedAt } = doubts.get(key) ?? { since: Date.now(), askedAt: null };
  return { since, askedAt, holdsUp: waits || !longAgo(since, PATIENCE) };
}

/** Whether the account may hear this price. It counts in today's units then. */
export function countsAlike(account: Account, key: string, price: number): boolean {
  const isTraded = account.position(key) !== null || account.openOrders(key).length > 0;
  const found = isTraded && key.startsWith(`${TRADINGVIEW}:`) ? doubt(account, key, price) : null;
  if (found) doubts.set(key, found);
  else doubts.delete(key);
  if (found && longAgo(found.askedAt, ASK_AGAIN)) {
    found.askedAt = Date.now();
    quietly(askForDays(key));
  }
  if (found?.holdsUp) return false;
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
