/** A price reaches the account: pending orders fill, and a position may be liquidated. */
import { closeEntirePosition, fill } from './fill';
import { afford, liqPrice, getSecuredCash } from './margin';
import { getClosingSide, openOrders, findOpenPosition, isPositiveNumber } from './record';
import type { Fill, Order, PaperRecord, GetPrice } from './types';

/** The price now, and the highest and the lowest since the tick before. */
export interface PriceTick {
  price: number;
  hi: number;
  lo: number;
  at: number;
  /** When the price arrived. It knows nothing of what was made after that. */
  quotedAt?: number;
}

export interface TickOutcome {
  fills: Fill[];
  filled: Map<Order, Fill>;
  /** The orders that could no longer be paid for, each with the reason. */
  unpaid: Map<Order, string>;
}

/** Null while the order isn't reached. A limit gets a better price only from a single one; a stop that was jumped over gets the worse. */
function fillPrice({ type, side, price: level }: Order, { price, hi, lo }: PriceTick): number | null {
  if (type === 'market' || !isPositiveNumber(level)) return null;
  const fromAbove = (type === 'limit') === (side === 'buy');
  if (fromAbove ? lo > level : hi < level) return null;
  if (type === 'limit') return hi !== lo ? level : fromAbove ? Math.min(level, price) : Math.max(level, price);
  return fromAbove ? Math.min(level, Math.max(price, hi)) : Math.max(level, Math.min(price, lo));
}

/** A moment ahead of the tick itself comes from another clock, and holds nothing up. */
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

/** Of several orders that are reached, the older fills first. `others` prices the other positions of a cross account. */
export function tick(d: PaperRecord, key: string, stretch: PriceTick, others?: GetPrice): TickOutcome {
  const outcome: TickOutcome = { fills: [], filled: new Map(), unpaid: new Map() };
  for (const order of openOrders(d, key)) if (order.status === 'open') tryOrder(d, order, stretch, outcome, others);
  const liquidation = liquidate(d, key, stretch, others);
  if (liquidation) outcome.fills.push(liquidation);
  return outcome;
}
