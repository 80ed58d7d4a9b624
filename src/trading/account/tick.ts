/**
 * Processes a new price: fills the pending orders that the price reaches, and liquidates the position if the price
 * reaches its liquidation price.
 */
import { closeEntirePosition, executeOrder } from './fill';
import { findInsufficientFundsError, getPositionLiquidationPrice, getFreeFundsWithoutProfits } from './margin';
import { getClosingSide, getOpenOrders, findOpenPosition, isPositiveNumber } from './record';
import type { Fill, Order, PaperRecord, GetPrice } from './types';

/** Up to this multiple of a stop order's own price, the order is filled if the funds suffice for its own price. */
const MAX_STOP_SLIPPAGE = 1.01;

/**
 * A new price, with the highest and lowest prices since the previous tick. All three are equal if only the current
 * price is known.
 */
export interface PriceTick {
  price: number;
  hi: number;
  lo: number;
  at: number;
  /**
   * When the price was received. If this is missing, `at` is used. The price doesn't affect orders that were placed or
   * moved after this time, or positions that were opened or increased after it.
   */
  quotedAt?: number;
}

export interface TickOutcome {
  fills: Fill[];
  filled: Map<Order, Fill>;
  /** Orders that were cancelled because they could no longer be paid for, each with the reason. */
  unpaid: Map<Order, string>;
}

/**
 * Returns the price at which an order fills, or null if the market price hasn't reached the order's own price. If only
 * the current price is known, a limit order fills at this price or its own, whichever is better, and a stop order at
 * the worse of the two. If the highest and lowest prices are known too, the order fills at its own price, except a stop
 * order whose price the market has jumped over.
 */
function getFillPrice({ type, side, price: level }: Order, { price, hi, lo }: PriceTick): number | null {
  if (type === 'market' || !isPositiveNumber(level)) return null;
  const isReachedFromAbove = (type === 'limit') === (side === 'buy');
  if (isReachedFromAbove ? lo > level : hi < level) return null;
  if (type === 'limit') return hi !== lo ? level : isReachedFromAbove ? Math.min(level, price) : Math.max(level, price);
  return isReachedFromAbove ? Math.min(level, Math.max(price, hi)) : Math.max(level, Math.min(price, lo));
}

/**
 * Whether an order was placed or moved, or a position was opened or increased, after the price was received. The price
 * then doesn't affect it. Returns false if `createdAt` is in the future, because this time then comes from another
 * device whose clock is wrong.
 */
function isNewerThanQuote(createdAt: number, { at, quotedAt = at }: PriceTick): boolean {
  return createdAt > quotedAt && createdAt <= at;
}

/**
 * Returns the price for which the funds must suffice. For a stop order, this is the price that the order names, because
 * such an order is usually filled a little beyond that price. Otherwise an order for all free funds could never be
 * filled.
 */
function getPriceToPayFor({ type, price: level }: Order, fillPrice: number): number {
  return type === 'stop' && level && fillPrice > level && fillPrice < level * MAX_STOP_SLIPPAGE ? level : fillPrice;
}

function fillOrderIfReached(
  record: PaperRecord,
  order: Order,
  priceTick: PriceTick,
  outcome: TickOutcome,
  getOtherPrice?: GetPrice,
): void {
  const position = findOpenPosition(record, order.key);
  if (order.reduce && (!position || order.side !== getClosingSide(position))) {
    order.status = 'cancelled';
    return;
  }
  const price = getFillPrice(order, priceTick);
  if (price === null || isNewerThanQuote(order.movedAt ?? order.at, priceTick)) return;
  if (order.reduce && position) order.qty = Math.min(order.qty, Math.abs(position.qty));
  const availableFunds = getFreeFundsWithoutProfits(record, (key) =>
    key === order.key ? price : getOtherPrice?.(key),
  );
  const refusal = order.reduce
    ? ''
    : findInsufficientFundsError(record, { ...order, price: getPriceToPayFor(order, price) }, availableFunds);
  if (refusal) {
    order.status = 'cancelled';
    order.why = 'funds';
    outcome.unpaid.set(order, refusal);
    return;
  }
  const newFill = executeOrder(record, order, price, priceTick.at, getOtherPrice);
  outcome.fills.push(newFill);
  outcome.filled.set(order, newFill);
}

function liquidateIfReached(
  record: PaperRecord,
  key: string,
  priceTick: PriceTick,
  getOtherPrice?: GetPrice,
): Fill | null {
  const position = findOpenPosition(record, key);
  const level = getPositionLiquidationPrice(record, key, getOtherPrice);
  if (!position || level === null || isNewerThanQuote(position.at ?? 0, priceTick)) return null;
  const { price, hi, lo, at } = priceTick;
  const [isReached, isJumpedOver] = position.qty > 0 ? [lo <= level, hi < level] : [hi >= level, lo > level];
  return isReached
    ? closeEntirePosition(record, key, position, { price: isJumpedOver ? price : level, at, liq: true }, getOtherPrice)
    : null;
}

/**
 * Fills the open orders that a new price reaches, in the order in which the account stores them, and then liquidates
 * the position if necessary. `getOtherPrice` returns the prices of the account's other positions, which cross margin
 * needs.
 */
export function applyPriceToOrdersAndPosition(
  record: PaperRecord,
  instrumentKey: string,
  priceTick: PriceTick,
  getOtherPrice?: GetPrice,
): TickOutcome {
  const outcome: TickOutcome = { fills: [], filled: new Map(), unpaid: new Map() };
  for (const order of getOpenOrders(record, instrumentKey))
    if (order.status === 'open') fillOrderIfReached(record, order, priceTick, outcome, getOtherPrice);
  const liquidation = liquidateIfReached(record, instrumentKey, priceTick, getOtherPrice);
  if (liquidation) outcome.fills.push(liquidation);
  return outcome;
}
