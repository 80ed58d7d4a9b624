/** An order made from a horizontal line follows that line, and the line follows the order. */
import type { DrawingLayer } from '../../charts/drawings/layer';
import { roundPrice } from '../../charts/model/short-numbers';
import { isLeaderTab } from '../../foundation/storage/leader-tab';
import type { Order, OrderResult } from '../account/types';
import type { TradingService } from '../demo/trading-service';
import { getRefusalText, toastFill } from '../demo/toasts';
import { toast } from '../../foundation/ui/toasts';

/** For the whole page: every chart of an instrument hears of a change, and would pull the order back to its line. */
let moving = false;
/** The price of its line at which an order was refused; it isn't tried again in every frame. */
const refusedAt = new WeakMap<Order, number>();

/** While the change runs, no order follows its line. */
export function withoutLineSync(change: () => OrderResult): OrderResult {
  moving = true;
  try {
    return change();
  } finally {
    moving = false;
  }
}

function move(desk: TradingService, order: Order, price: number): OrderResult {
  const { account, mkt, time } = desk;
  // A closed market has no price to trade at, but its last one tells the sides.
  const last = desk.getWithdrawalPrice(order.key);
  const refusal = order.role && last && account.wrongSide(order.key, order.role, price, last);
  if (refusal) return { ok: false, error: refusal };
  const result = withoutLineSync(() => account.modify(order.id, { price }, mkt, time));
  if (result.fill) toastFill(account, result.fill);
  return result;
}

/** The person has dropped an order at a price. A locked line stays, and takes its order back in the next frame. */
export function moveOrderTo(
  desk: TradingService,
  drawings: DrawingLayer | undefined,
  order: Order,
  price: number,
): void {
  // It may be dropped where it fills at once.
  void desk.trade(order.key, () => {
    const result = move(desk, order, price);
    if (!result.ok) return toast(getRefusalText(result), 'err');
    const line = drawings?.find(order.draw ?? null);
    if (line?.a) drawings?.updateDrawing(line.id, { a: { t: line.a.t, v: price } });
  });
}

function follow(desk: TradingService, order: Order, price: number): void {
  const result = move(desk, order, price);
  if (!result.ok) refusedAt.set(order, price);
  // An order that stays where it was needs no word; one that is gone does.
  if (order.why) toast(getRefusalText(result), 'err');
}

export function syncOrdersWithLines(desk: TradingService, drawings: DrawingLayer | undefined): void {
  const { account, key } = desk;
  if (!drawings || moving || (account.kind === 'demo' && !isLeaderTab())) return;
  for (const order of account.openOrders(key)) {
    if (!order.draw || order.status !== 'open') continue;
    const line = drawings.find(order.draw);
    if (!line) delete order.draw;
    const price = roundPrice(line?.a?.v);
    const there = Math.abs(price - (order.price ?? 0)) <= price * 1e-9;
    if (price <= 0 || there || drawings.drag || '_drag' in order || refusedAt.get(order) === price) continue;
    const refuse = (): void => void refusedAt.set(order, price);
    void desk.trade(key, () => follow(desk, order, price), refuse);
  }
}
