/** Validates new orders, and sets the take profit and stop loss of a position. */
import { createUniqueId } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { addBracketOrder, BRACKET_ROLES } from './fill';
import { findInsufficientFundsError, getFreeFunds } from './margin';
import {
  getOpenBracketOrders,
  cancelOrders,
  isNumberInSupportedRange,
  isLeverage,
  getLeverage,
  findOpenPosition,
  isPositiveNumber,
  roundTo8Decimals,
  roundToSignificantDigits,
  getBuyOrSellSign,
} from './record';
import type { Order, OrderRequest, PaperRecord, MaybePrice, BracketRole } from './types';

export type BracketPrices = Partial<Record<BracketRole, MaybePrice>>;

/** Returns a quantity rounded to 8 decimals, or 0 if the value isn't a positive number. */
export function normalizeQuantity(value: unknown): number {
  return isPositiveNumber(value) ? roundTo8Decimals(value) : 0;
}

/**
 * Whether a take profit or stop loss price is given but isn't a number. Such a price must be refused, because a missing
 * price means "no change" and 0 means "none".
 */
function hasUnreadablePrice(brackets: BracketPrices): boolean {
  return BRACKET_ROLES.some((role) => brackets[role] != null && !isNumberInSupportedRange(brackets[role]));
}

/**
 * Returns an error text if a take profit or stop loss is on the wrong side of `referencePrice`, otherwise an empty
 * text. `direction` is positive for a long position and negative for a short one.
 */
function findWrongSideError(role: BracketRole, direction: number, price: number, referencePrice: number): string {
  const distance = (price - referencePrice) * Math.sign(direction);
  if (role === 'tp') return distance > 0 ? '' : T('Тейк-профит должен быть по ту сторону цены, куда ждёте движения');
  return distance < 0 ? '' : T('Стоп-лосс должен быть по другую сторону цены');
}

export function findBracketError(brackets: BracketPrices, direction: number, referencePrice: MaybePrice): string {
  if (hasUnreadablePrice(brackets)) return T('Введите цену больше нуля');
  const refusals = BRACKET_ROLES.map((role) => {
    const price = brackets[role];
    return (
      isPositiveNumber(price) &&
      isPositiveNumber(referencePrice) &&
      findWrongSideError(role, direction, price, referencePrice)
    );
  });
  return refusals.find(Boolean) || '';
}

export function findPositionBracketError(
  record: PaperRecord,
  instrumentKey: string,
  role: BracketRole,
  price: number,
  marketPrice: number,
): string {
  const position = findOpenPosition(record, instrumentKey);
  return position ? findWrongSideError(role, position.qty, price, marketPrice) : T('Открытых позиций нет');
}

/** Returns the new order, or a text with the reason why it is refused. */
export function createOrderFromRequest(record: PaperRecord, request: OrderRequest, time: number): Order | string {
  const { key, side, usd, tp, sl, mkt: marketPrice, priceOf = (of) => (of === key ? marketPrice : null) } = request;
  const type = request.type === 'limit' || request.type === 'stop' ? request.type : 'market';
  const price = type === 'market' ? marketPrice : request.price;
  const leverage = isLeverage(request.lev) ? request.lev : getLeverage(record);
  const isDollarAmount = !isPositiveNumber(request.qty) && isPositiveNumber(usd) && isPositiveNumber(price);
  const qty = normalizeQuantity(isDollarAmount ? roundToSignificantDigits((usd * leverage) / price, 8) : request.qty);
  if (qty === 0) return T('Введите количество больше нуля');
  if (side !== 'buy' && side !== 'sell') return 'side';
  if (!isPositiveNumber(price)) return type === 'market' ? T('Нет текущей цены') : T('Введите цену больше нуля');
  const refusal =
    findBracketError(request, getBuyOrSellSign(side), price) ||
    findInsufficientFundsError(record, { key, side, qty, price, lev: leverage }, getFreeFunds(record, priceOf));
  if (refusal) return refusal;
  return {
    id: createUniqueId(),
    key,
    title: request.title || key,
    side,
    type,
    qty,
    price: type === 'market' ? null : price,
    tp: isPositiveNumber(tp) ? tp : 0,
    sl: isPositiveNumber(sl) ? sl : 0,
    status: 'open',
    at: time,
    lev: leverage,
  };
}

/**
 * Sets the take profit and stop loss of the whole position. A price creates or moves the order, 0 removes it, and no
 * price leaves it unchanged. Returns an error text, or an empty one.
 */
export function setTakeProfitAndStopLoss(
  record: PaperRecord,
  instrumentKey: string,
  changes: BracketPrices,
  marketPrice: MaybePrice,
  time: number,
): string {
  const position = findOpenPosition(record, instrumentKey);
  if (!position) return T('Открытых позиций нет');
  const refusal = findBracketError(changes, position.qty, marketPrice);
  if (refusal) return refusal;
  const ofRole = (role: BracketRole): Order[] =>
    getOpenBracketOrders(record, instrumentKey).filter((order) => order.role === role);
  const oco = BRACKET_ROLES.flatMap(ofRole)[0]?.oco ?? createUniqueId();
  const qty = Math.abs(position.qty);
  for (const role of BRACKET_ROLES) {
    const price = changes[role];
    if (price == null) continue;
    const openOrdersOfRole = ofRole(role);
    const first = price > 0 && openOrdersOfRole.shift();
    cancelOrders(openOrdersOfRole);
    if (first) Object.assign(first, { price, qty, oco, movedAt: time });
    else if (price > 0) addBracketOrder(record, instrumentKey, position, { role, price, qty, oco, at: time });
  }
  for (const order of getOpenBracketOrders(record, instrumentKey)) order.oco ??= oco;
  return '';
}
