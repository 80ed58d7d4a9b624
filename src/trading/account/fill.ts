/** Executes orders. Only this file changes positions and the balance by trading. */
import { uid } from '../../foundation/helpers';
import { DAY } from '../../foundation/time/durations';
import { getTradeFee, isLossLimitedToMargin, getProtectedCash } from './margin';
import {
  getBracketOrders,
  cancelOrders,
  getClosingSide,
  getLeverage,
  openOrders,
  isPositiveNumber,
  roundTo8Decimals,
  getSideSign,
} from './record';
import type { Fill, Order, PaperRecord, Position, GetPrice, BracketRole } from './types';

export const MAX_FILLS = 300;
const MAX_ORDERS = 200;
export const BRACKET_ROLES: readonly BracketRole[] = ['tp', 'sl'];

/**
 * Closes a part of a position and returns the profit or loss. An isolated position never loses more than its margin,
 * however far the price jumped.
 */
function shrink(d: PaperRecord, position: Position, qty: number, price: number): number {
  const direction = Math.sign(position.qty);
  const result = (price - position.avg) * qty * direction;
  const margin = (qty * position.avg) / (position.lev || 1);
  const bounded = isLossLimitedToMargin(d, position);
  position.qty = roundTo8Decimals(position.qty - direction * qty);
  if (position.qty === 0) {
    position.avg = 0;
    delete position.crossed;
  }
  return (bounded ? Math.max(result, -margin) : result) || 0;
}

function grow(d: PaperRecord, position: Position, order: Order, qty: number, price: number): void {
  const held = Math.abs(position.qty);
  if (held === 0) position.lev = order.lev || getLeverage(d);
  position.avg = held === 0 ? price : (held * position.avg + qty * price) / (held + qty);
  position.qty = roundTo8Decimals(position.qty + getSideSign(order.side) * qty);
}

/** Stores a fill. Fills beyond the limit are removed, and only their number and fees stay in the record. */
function keep(d: PaperRecord, made: Fill): void {
  d.fills.unshift(made);
  for (const { fee } of d.fills.splice(MAX_FILLS))
    d.earlier = { trades: (d.earlier?.trades ?? 0) + 1, fees: (d.earlier?.fees ?? 0) + fee };
}

/**
 * Removes orders that were finished more than a day ago. If the list is still too long, the oldest finished ones go,
 * and only then open ones.
 */
function trim(d: PaperRecord, now: number): void {
  const recent = d.orders.filter(({ status, filledAt, at }) => status === 'open' || now - (filledAt ?? at) < DAY);
  let surplus = recent.length - MAX_ORDERS;
  d.orders = recent.filter(({ status }) => status === 'open' || surplus-- <= 0).slice(-MAX_ORDERS);
}

interface Bracket {
  id?: string;
  role: BracketRole;
  price: number;
  oco: string;
}

export function addBracketOrder(
  d: PaperRecord,
  key: string,
  position: Position,
  { id = uid(), role, price, qty, oco, at }: Pick<Order, 'qty' | 'at'> & Bracket,
): void {
  d.orders.push({
    id,
    key,
    title: position.title || key,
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

function attachBrackets(d: PaperRecord, position: Position, order: Order, at: number): void {
  const oco = order.id;
  const qty = Math.min(order.qty, Math.abs(position.qty));
  for (const role of BRACKET_ROLES) {
    const price = order[role];
    if (isPositiveNumber(price))
      addBracketOrder(d, order.key, position, { id: `${oco}-${role}`, role, price, qty, oco, at });
  }
}

/**
 * Executes an order at a price. `getOtherPrice` returns the prices of the account's other positions, which cross margin
 * needs.
 */
export function fill(d: PaperRecord, order: Order, price: number, at: number, others?: GetPrice): Fill {
  const { key, side, type, qty } = order;
  const position = (d.pos[key] ??= { qty: 0, avg: 0, realized: 0, title: order.title });
  const closed = position.qty * getSideSign(side) < 0 ? Math.min(qty, Math.abs(position.qty)) : 0;
  const added = roundTo8Decimals(qty - closed);
  const [before, isOwnLoss] = [d.cash, isLossLimitedToMargin(d, position)];
  let pnl = closed > 0 ? shrink(d, position, closed, price) : 0;
  order.status = 'filled';
  order.filledAt = at;
  order.fillPrice = price;
  if (position.qty === 0) cancelOrders(getBracketOrders(d, key));
  if (order.oco) cancelOrders(openOrders(d).filter(({ oco }) => oco === order.oco));
  if (order.title) position.title = order.title;
  if (added > 0) {
    grow(d, position, order, added, price);
    position.at = at;
    if (!order.reduce && !order.closing) attachBrackets(d, position, order, at);
  }

  const fee = getTradeFee(d, qty, price);
  d.cash += pnl - fee;
  // A loss can't exceed the money that is there.
  const priceOf = others && ((other: string) => (other === key ? price : others(other)));
  const least = closed > 0 ? getProtectedCash(d, before, isOwnLoss, priceOf) : -Infinity;
  if (d.cash < least) {
    pnl += least - d.cash;
    d.cash = least;
  }
  position.realized += pnl - fee;

  const made: Fill = {
    id: order.id,
    key,
    title: order.title || key,
    side,
    type,
    qty,
    price,
    fee,
    pnl,
    at,
  };
  if ((position.lev ?? 1) > 1) made.lev = position.lev;
  if (order.liq) made.liq = true;
  keep(d, made);
  trim(d, at);
  return made;
}

export function closeEntirePosition(
  d: PaperRecord,
  key: string,
  position: Position,
  { price, at, liq }: { price: number; at: number; liq?: true },
  others?: GetPrice,
): Fill {
  const order: Order = {
    id: liq ? `${key}-${position.at}` : uid(),
    key,
    title: position.title || key,
    side: getClosingSide(position),
    type: 'market',
    qty: Math.abs(position.qty),
    status: 'open',
    at,
    closing: true,
    ...(liq && { liq }),
  };
  d.orders.push(order);
  return fill(d, order, price, at, others);
}
