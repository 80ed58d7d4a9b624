/** What somebody leaves in the app to wait for a price, and what has become of it. */
import { remove, saveRule } from '../../src/alerts/edits/edits';
import { log } from '../../src/alerts/firing/history';
import { list } from '../../src/alerts/rules/list';
import { isTradable } from '../../src/charts/widgets/asset/running-candle';
import { demo } from '../../src/trading/demo/accounts';
import { Desk } from '../../src/trading/demo/desk';
import { quoteOf } from '../../src/trading/demo/prices';
import type { Fill, Order, Side } from '../../src/trading/account/types';

const keyOf = (coin: string): string => `aggregate:${coin}USDT`;

export function setAlert(asset: string, cond: 'above' | 'below', value: number): string {
  return saveRule(null, { type: 'price', repeat: 'once', asset, cond, value }).id;
}

export function removeAlert(id: string): void {
  remove(id);
}

export function alerts(): string[] {
  return list().map(({ id }) => id);
}

/** The alerts that have told the person something, and when. */
export function told(): { alert: string | null; t: number }[] {
  return log();
}

export function placeOrder(coin: string, side: Side, qty: number, price: number): string {
  const key = keyOf(coin);
  if (!demo().funded()) demo().fund(100_000);
  const desk = new Desk({
    account: demo,
    key: () => key,
    title: () => coin,
    price: () => quoteOf(key)?.p ?? null,
    current: () => isTradable(quoteOf(key)?.ts),
  });
  const { order, error } = desk.send({ side, type: 'limit', qty, price });
  return order?.id ?? `refused: ${error}`;
}

export function cancelOrder(id: string): void {
  demo().cancel(id);
}

export interface Traded {
  orders: readonly Order[];
  fills: readonly Fill[];
  /** Units of a coin. */
  held: number;
}

export function traded(coin: string): Traded {
  const { orders, fills } = demo().d;
  return { orders, fills, held: demo().position(keyOf(coin))?.qty ?? 0 };
}
