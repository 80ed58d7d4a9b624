/** Sets alerts and places orders of the demo account, as a user does in the app. */
import { deleteAlertRule, saveAlertRule } from '../../src/alerts/edits/save-rules';
import { getAlertHistory } from '../../src/alerts/firing/alert-history';
import { listAllAlertRules } from '../../src/alerts/rules/rule-list';
import { isPriceFreshEnoughToTrade } from '../../src/charts/widgets/asset/running-candle';
import { getDemoAccount } from '../../src/trading/demo/accounts';
import { TradingService, type OrderInput } from '../../src/trading/demo/trading-service';
import { getLastPriceUnlessSplitSuspected } from '../../src/trading/demo/prices';
import type { Fill, Order, OrderResult } from '../../src/trading/account/types';
import type { AlertRuleFields } from '../../src/diary/document/alert-records';

const getMarketKey = (coin: string): string => `aggregate:${coin}USDT`;

export type AlertFields = AlertRuleFields;

export function setAlert(fields: AlertFields): string {
  return saveAlertRule(null, fields).id;
}

export function removeAlert(id: string): void {
  deleteAlertRule(id);
}

export function listAlertIds(): string[] {
  return listAllAlertRules().map(({ id }) => id);
}

/**
 * Returns the alert history, newest first: the time of each triggered alert and the id of its rule, which is null if it
 * is unknown.
 */
export function listAlertHistory(): { alert: string | null; t: number }[] {
  return getAlertHistory();
}

export type OrderFields = OrderInput;

/**
 * Places an order of the demo account, as a chart's trading panel does. If the account has no money yet, it gets
 * 100,000 dollars first. For a market order, a fresh price is requested if necessary. Returns the order's id, or
 * "refused: " and the reason.
 */
export async function placeOrder(coin: string, order: OrderFields): Promise<string> {
  const key = getMarketKey(coin);
  if (!getDemoAccount().funded()) getDemoAccount().fund(100_000);
  const service = new TradingService({
    account: getDemoAccount,
    key: () => key,
    title: () => coin,
    price: () => getLastPriceUnlessSplitSuspected(key)?.p ?? null,
    current: () => isPriceFreshEnoughToTrade(getLastPriceUnlessSplitSuspected(key)?.ts),
  });
  let result: OrderResult = { ok: false, error: 'no price' };
  const send = (): void => void (result = service.placeOrder(order));
  if (order.type === 'market') await service.trade(key, send, () => {});
  else send();
  return result.order?.id ?? `refused: ${result.error}`;
}

export function cancelOrder(id: string): void {
  getDemoAccount().cancel(id);
}

export interface DemoTrades {
  orders: readonly Order[];
  fills: readonly Fill[];
  /** Units of the coin in the demo account. */
  held: number;
}

export function getDemoTrades(coin: string): DemoTrades {
  const key = getMarketKey(coin);
  const { orders, fills } = getDemoAccount().d;
  return {
    orders: orders.filter((order) => order.key === key),
    fills: fills.filter((fill) => fill.key === key),
    held: getDemoAccount().position(key)?.qty ?? 0,
  };
}
