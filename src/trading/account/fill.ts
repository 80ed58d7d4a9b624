/** Executes orders. Only this file changes positions and the balance by trading. */
import { createUniqueId } from '../../foundation/helpers';
import { DAY } from '../../foundation/time/durations';
import { getTradeFee, isLossLimitedToMargin, getMinCashAfterLoss } from './margin';
import {
  getOpenBracketOrders,
  cancelOrders,
  getClosingSide,
  getLeverage,
  getOpenOrders,
  isPositiveNumber,
  roundTo8Decimals,
  getBuyOrSellSign,
} from './record';
import type { Fill, Order, PaperRecord, Position, GetPrice, BracketRole } from './types';

/** The maximum number of fills that an account stores. Older fills count only in its totals. */
export const MAX_FILLS = 300;
const MAX_STORED_ORDERS = 200;
export const BRACKET_ROLES: readonly BracketRole[] = ['tp', 'sl'];

/**
 * Closes a position or a part of it, and returns the profit or loss. If the position's loss is limited to its margin,
 * the loss is never larger, however far the price jumped.
 */
function reducePosition(record: PaperRecord, position: Position, quantity: number, price: number): number {
  const direction = Math.sign(position.qty);
  const result = (price - position.avg) * quantity * direction;
  const margin = (quantity * position.avg) / (position.lev || 1);
  const isLossLimited = isLossLimitedToMargin(record, position);
  position.qty = roundTo8Decimals(position.qty - direction * quantity);
  if (position.qty === 0) {
    position.avg = 0;
    delete position.crossed;
  }
  return (isLossLimited ? Math.max(result, -margin) : result) || 0;
}

function increasePosition(
  record: PaperRecord,
  position: Position,
  order: Order,
  quantity: number,
  price: number,
): void {
  const heldQuantity = Math.abs(position.qty);
  if (heldQuantity === 0) position.lev = order.lev || getLeverage(record);
  position.avg =
    heldQuantity === 0 ? price : (heldQuantity * position.avg + quantity * price) / (heldQuantity + quantity);
  position.qty = roundTo8Decimals(position.qty + getBuyOrSellSign(order.side) * quantity);
}

/** Stores a fill. If the record then has too many fills, the oldest are removed and only counted in its totals. */
function storeFill(record: PaperRecord, newFill: Fill): void {
  record.fills.unshift(newFill);
  for (const { fee } of record.fills.splice(MAX_FILLS))
    record.earlier = { trades: (record.earlier?.trades ?? 0) + 1, fees: (record.earlier?.fees ?? 0) + fee };
}

/**
 * Removes filled orders a day after they were filled, and cancelled orders a day after they were placed. If the list is
 * still too long, the oldest finished orders are removed first, and open orders only when no finished ones are left.
 */
function removeOldOrders(record: PaperRecord, now: number): void {
  const recent = record.orders.filter(({ status, filledAt, at }) => status === 'open' || now - (filledAt ?? at) < DAY);
  let surplus = recent.length - MAX_STORED_ORDERS;
  record.orders = recent.filter(({ status }) => status === 'open' || surplus-- <= 0).slice(-MAX_STORED_ORDERS);
}

interface BracketOrderInput {
  id?: string;
  role: BracketRole;
  price: number;
  oco: string;
}

export function addBracketOrder(
  record: PaperRecord,
  instrumentKey: string,
  position: Position,
  { id = createUniqueId(), role, price, qty, oco, at }: Pick<Order, 'qty' | 'at'> & BracketOrderInput,
): void {
  record.orders.push({
    id,
    key: instrumentKey,
    title: position.title || instrumentKey,
    side: getClosingSide(position),
    type: role === 'tp' ? 'limit' : 'stop',
    qty,
    price,
    status: 'open',
    at,
    reduce: true,
    oco,
    role,
  });
}

function addBracketsOfEntry(record: PaperRecord, position: Position, order: Order, at: number): void {
  const oco = order.id;
  const qty = Math.min(order.qty, Math.abs(position.qty));
  for (const role of BRACKET_ROLES) {
    const price = order[role];
    if (isPositiveNumber(price))
      addBracketOrder(record, order.key, position, { id: `${oco}-${role}`, role, price, qty, oco, at });
  }
}

/**
 * Cancels the other order of a pair after one of them was filled. If the other one covers more units, for example the
 * whole position, it stays open for the rest.
 */
function reduceOtherOrderOfPair(record: PaperRecord, oco: string, filledQuantity: number): void {
  for (const other of getOpenOrders(record).filter((order) => order.oco === oco)) {
    if (other.qty > filledQuantity) other.qty = roundTo8Decimals(other.qty - filledQuantity);
    else cancelOrders([other]);
  }
}

/**
 * Executes an order at a price. `getOtherPrice` returns the prices of the account's other positions, which cross margin
 * needs.
 */
export function executeOrder(
  record: PaperRecord,
  order: Order,
  price: number,
  time: number,
  getOtherPrice?: GetPrice,
): Fill {
  const { key, side, type, qty } = order;
  const position = (record.pos[key] ??= { qty: 0, avg: 0, realized: 0, title: order.title });
  const closedQuantity = position.qty * getBuyOrSellSign(side) < 0 ? Math.min(qty, Math.abs(position.qty)) : 0;
  const addedQuantity = roundTo8Decimals(qty - closedQuantity);
  const [cashBefore, isLossLimited] = [record.cash, isLossLimitedToMargin(record, position)];
  let pnl = closedQuantity > 0 ? reducePosition(record, position, closedQuantity, price) : 0;
  order.status = 'filled';
  order.filledAt = time;
  order.fillPrice = price;
  if (position.qty === 0) cancelOrders(getOpenBracketOrders(record, key));
  if (order.oco) reduceOtherOrderOfPair(record, order.oco, qty);
  if (order.title) position.title = order.title;
  if (addedQuantity > 0) {
    increasePosition(record, position, order, addedQuantity, price);
    position.at = time;
    if (!order.reduce && !order.closing) addBracketsOfEntry(record, position, order, time);
  }

  const fee = getTradeFee(record, qty, price);
  record.cash += pnl - fee;
  // A loss can't use up the margin of other positions with isolated margin, nor make the balance negative, unless open
  // profits of cross-margin positions cover it.
  const priceOf = getOtherPrice && ((other: string) => (other === key ? price : getOtherPrice(other)));
  const minCash = closedQuantity > 0 ? getMinCashAfterLoss(record, cashBefore, isLossLimited, priceOf) : -Infinity;
  if (record.cash < minCash) {
    pnl += minCash - record.cash;
    record.cash = minCash;
  }
  position.realized += pnl - fee;

  const newFill: Fill = {
    id: order.id,
    key,
    title: order.title || key,
    side,
    type,
    qty,
    price,
    fee,
    pnl,
    at: time,
  };
  if ((position.lev ?? 1) > 1) newFill.lev = position.lev;
  if (order.liq) newFill.liq = true;
  storeFill(record, newFill);
  removeOldOrders(record, time);
  return newFill;
}

export function closeEntirePosition(
  record: PaperRecord,
  instrumentKey: string,
  position: Position,
  { price, at, liq }: { price: number; at: number; liq?: true },
  getOtherPrice?: GetPrice,
): Fill {
  const order: Order = {
    id: liq ? `${instrumentKey}-${position.at}` : createUniqueId(),
    key: instrumentKey,
    title: position.title || instrumentKey,
    side: getClosingSide(position),
    type: 'market',
    qty: Math.abs(position.qty),
    status: 'open',
    at,
    closing: true,
    ...(liq && { liq }),
  };
  record.orders.push(order);
  return executeOrder(record, order, price, at, getOtherPrice);
}
