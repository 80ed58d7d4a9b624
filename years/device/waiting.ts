/** What somebody leaves in the app to wait for a price, and what has become of it. */
import { remove, saveRule } from '../../src/alerts/edits/save-rules';
import { log } from '../../src/alerts/firing/history';
import { list } from '../../src/alerts/rules/list';
import { isFreshEnoughToTrade } from '../../src/charts/widgets/asset/running-candle';
import { demo } from '../../src/trading/demo/accounts';
import { TradingService, type OrderInput } from '../../src/trading/demo/trading-service';
import { getQuoteUnlessOnHold } from '../../src/trading/demo/prices';
import type { Fill, Order, OrderResult } from '../../src/trading/account/types';
import type { AlertRuleFields } from '../../src/diary/document/alert-records';

const keyOf = (coin: string): string => `aggregate:${coin}USDT`;

export type AlertFields = AlertRuleFields;

export function setAlert(fields: AlertFields): string {
  return saveRule(null, fields).id;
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

export type OrderFields = OrderInput;

/** Sends it as a chart's panel does: what is to trade at once gets the price that is asked for after the press. */
export async function placeOrder(coin: string, wish: OrderFields): Promise<string> {
  const key = keyOf(coin);
  if (!demo().funded()) demo().fund(100_000);
  const desk = new TradingService({
    account: demo,
    key: () => key,
    title: () => coin,
    price: () => getQuoteUnlessOnHold(key)?.p ?? null,
    current: () => isFreshEnoughToTrade(getQuoteUnlessOnHold(key)?.ts),
  });
  let answer: OrderResult = { ok: false, error: 'no price' };
  const send = (): void => void (answer = desk.send(wish));
  if (wish.type === 'market') await desk.trade(key, send, () => {});
  else send();
  return answer.order?.id ?? `refused: ${answer.error}`;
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
  const key = keyOf(coin);
  const { orders, fills } = demo().d;
  return {
    orders: orders.filter((order) => order.key === key),
    fills: fills.filter((fill) => fill.key === key),
    held: demo().position(key)?.qty ?? 0,
  };
}
