/** Processes a new price: fills pending orders that it reaches, and liquidates a position. */
import { closeEntirePosition, fill } from './fill';
import { afford, liqPrice, getSecuredCash } from './margin';
import { getClosingSide, openOrders, findOpenPosition, isPositiveNumber } from './record';
import type { Fill, Order, PaperRecord, GetPrice } from './types';

/** The current price, and the highest and lowest prices since the previous tick. */
export interface PriceTick {
  price: number;
  hi: number;
  lo: number;
  at: number;
  /** When the price was received. Orders and positions created later are skipped. */
  quotedAt?: number;
}

export interface TickOutcome {
  fills: Fill[];
  filled: Map<Order, Fill>;
  /** Orders that were cancelled because they could no longer be paid for, each with the reason. */
  unpaid: Map<Order, string>;
}

/**
 * Returns the price at which an order fills, or null if it isn't reached. If the tick has a single price, a limit order
 * gets that price when it is better. A stop order that the price jumped over gets the worse price.
 */
function fillPrice({ type, side, price: level }: Order, { price, hi, lo }: PriceTick): number | null {
  if (type === 'market' || !isPositiveNumber(level)) return null;
  const fromAbove = (type === 'limit') === (side === 'buy');
  if (fromAbove ? lo > level : hi < level) return null;
  if (type === 'limit') return hi !== lo ? level : fromAbove ? Math.min(level, price) : Math.max(level, price);
  return fromAbove ? Math.min(level, Math.max(price, hi)) : Math.max(level, Math.min(price, lo));
}

/**
 * Whether an order or position is newer than the price. A time after the tick itself comes from another device's clock
 * and is ignored.
 */
function tooNew(made: number, { at, quotedAt = at }: PriceTick): boolean {
  return made > quotedAt && made <= at;
}

function tryOrder(d: PaperRecord, order: Order, stretch: PriceTick, outcome: TickOutcome, others?: GetPrice): void {
  const position = findOpenPosition(d, order.key);
  if (order.reduce && (!position || order.side !== getClosingSide(position))) {
    order.status = 'cancelled';
    return;
  }
  const price = fillPrice(order, stretch);
  if (price === null || tooNew(order.movedAt ?? order.at, stretch)) return;
  if (order.reduce && position) order.qty = Math.min(order.qty, Math.abs(position.qty));
  const there = getSecuredCash(d, (key) => (key === order.key ? price : others?.(key)));
  const refusal = order.reduce ? '' : afford(d, { ...order, price }, there);
  if (refusal) {
    order.status = 'cancelled';
    order.why = 'funds';
    outcome.unpaid.set(order, refusal);
    return;
  }
  const made = fill(d, order, price, stretch.at, others);
  outcome.fills.push(made);
  outcome.filled.set(order, made);
}

function liquidate(d: PaperRecord, key: string, stretch: PriceTick, others?: GetPrice): Fill | null {
  const position = findOpenPosition(d, key);
  const level = liqPrice(d, key, others);
  if (!position || level === null || tooNew(position.at ?? 0, stretch)) return null;
  const { price, hi, lo, at } = stretch;
  const [reached, jumped] = position.qty > 0 ? [lo <= level, hi < level] : [hi >= level, lo > level];
  return reached
    ? closeEntirePosition(d, key, position, { price: jumped ? price : level, at, liq: true }, others)
    : null;
}

/**
 * Orders fill in the order in which they were created. `getOtherPrice` returns the prices of the account's other
 * positions, which cross margin needs.
 */
export function tick(d: PaperRecord, key: string, stretch: PriceTick, others?: GetPrice): TickOutcome {
  const outcome: TickOutcome = { fills: [], filled: new Map(), unpaid: new Map() };
  for (const order of openOrders(d, key)) if (order.status === 'open') tryOrder(d, order, stretch, outcome, others);
  const liquidation = liquidate(d, key, stretch, others);
  if (liquidation) outcome.fills.push(liquidation);
  return outcome;
}
