/** Keeps an order and the horizontal line that it was created from at the same price. */
import type { DrawingLayer } from '../../charts/drawings/drawing-layer';
import { roundPrice } from '../../charts/model/short-numbers';
import { isLeaderTab } from '../../foundation/storage/leader-tab';
import { SECOND } from '../../foundation/time/durations';
import type { Order, OrderResult } from '../account/types';
import type { TradingService } from '../demo/trading-service';
import { describeOrderFailure, showFillToast } from '../demo/order-toasts';
import { toast } from '../../foundation/ui/toasts';

/**
 * Whether orders that are linked to a line on the chart currently don't follow it. Set while an order is being changed,
 * because every chart of the instrument is notified of the change and would move the order back to its line.
 */
let isSyncPaused = false;
/**
 * The price that was refused when an order last tried to follow its drawn line. It is stored so that the same move
 * isn't tried again at each frame.
 */
const refusedPrices = new WeakMap<Order, number>();
/** When an order tries again to follow its line if there was no current price, for example without a connection. */
const PRICE_RETRY_MS = 10 * SECOND;

/**
 * Calls `change` and returns its result. During the call, orders that follow a drawn line aren't moved to the line's
 * price.
 */
export function runWithOrderLineSyncPaused(change: () => OrderResult): OrderResult {
  isSyncPaused = true;
  try {
    return change();
  } finally {
    isSyncPaused = false;
  }
}

function moveOrder(tradingService: TradingService, order: Order, price: number): OrderResult {
  const { account, mkt: marketPrice, time } = tradingService;
  // While a market is closed there is no price to trade at, but its last price shows whether the new price is on the
  // right side.
  const lastPrice = tradingService.getWithdrawalPrice(order.key);
  const refusal = order.role && lastPrice && account.wrongSide(order.key, order.role, price, lastPrice);
  if (refusal) return { ok: false, error: refusal };
  const result = runWithOrderLineSyncPaused(() => account.modify(order.id, { price }, marketPrice, time));
  if (result.fill) showFillToast(account, result.fill);
  return result;
}

/**
 * Moves an order to the price at which the user dropped it, together with the drawn line that the order follows. If the
 * line is locked, it stays, and the order returns to it at the next frame.
 */
export function moveOrderToPrice(
  tradingService: TradingService,
  drawings: DrawingLayer | undefined,
  order: Order,
  price: number,
): void {
  // At the new price the order may fill immediately, so a current price is needed.
  void tradingService.trade(order.key, () => {
    const result = moveOrder(tradingService, order, price);
    if (!result.ok) return toast(describeOrderFailure(result), 'err');
    const line = drawings?.find(order.draw ?? null);
    if (line?.a) drawings?.updateDrawing(line.id, { a: { t: line.a.t, v: price } });
  });
}

function moveOrderToLine(tradingService: TradingService, order: Order, price: number): void {
  const result = moveOrder(tradingService, order, price);
  if (!result.ok) refusedPrices.set(order, price);
  // An order that couldn't be moved needs no message, but a cancelled one does.
  if (order.why) toast(describeOrderFailure(result), 'err');
}

export function syncOrdersWithDrawnLines(tradingService: TradingService, drawings: DrawingLayer | undefined): void {
  const { account, key } = tradingService;
  if (!drawings || isSyncPaused || (account.kind === 'demo' && !isLeaderTab())) return;
  for (const order of account.openOrders(key)) {
    if (!order.draw || order.status !== 'open') continue;
    const line = drawings.find(order.draw);
    if (!line) delete order.draw;
    const price = roundPrice(line?.a?.v);
    const isAtLine = Math.abs(price - (order.price ?? 0)) <= price * 1e-9;
    if (price <= 0 || isAtLine || drawings.drag || '_drag' in order || refusedPrices.get(order) === price) continue;
    const waitForPrice = (): void => {
      refusedPrices.set(order, price);
      setTimeout(() => refusedPrices.delete(order), PRICE_RETRY_MS);
    };
    void tradingService.trade(key, () => moveOrderToLine(tradingService, order, price), waitForPrice);
  }
}
