/** What an order must be, and the take profit and stop loss of a position. */
import { uid } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { addBracket, ROLES } from './fill';
import { afford, free } from './margin';
import {
  bracketsOf,
  cancelAll,
  finite,
  isLeverage,
  levOf,
  positionOf,
  positive,
  round8,
  significant,
  signOf,
} from './record';
import type { Order, OrderRequest, PaperRecord, Price, Role } from './types';

export type Brackets = Partial<Record<Role, Price>>;

/** 0 for what is no quantity. */
export function quantity(given: unknown): number {
  return positive(given) ? round8(given) : 0;
}

/** Given, but no number: that is neither "none" nor "remove". */
function unreadable(brackets: Brackets): boolean {
  return ROLES.some((role) => brackets[role] != null && !finite(brackets[role]));
}

/** `direction` is above 0 for a long. */
function sideRefusal(role: Role, direction: number, price: number, reference: number): string {
  const ahead = (price - reference) * Math.sign(direction);
  if (role === 'tp') return ahead > 0 ? '' : T('Тейк-профит должен быть по ту сторону цены, куда ждёте движения');
  return ahead < 0 ? '' : T('Стоп-лосс должен быть по другую сторону цены');
}

export function firstRefusal(brackets: Brackets, direction: number, reference: Price): string {
  if (unreadable(brackets)) return T('Введите цену больше нуля');
  const refusals = ROLES.map((role) => {
    const price = brackets[role];
    return positive(price) && positive(reference) && sideRefusal(role, direction, price, reference);
  });
  return refusals.find(Boolean) || '';
}

export function wrongSide(d: PaperRecord, key: string, role: Role, price: number, mkt: number): string {
  const position = positionOf(d, key);
  return position ? sideRefusal(role, position.qty, price, mkt) : T('Открытых позиций нет');
}

/** The order that a request asks for, or why there is none. */
export function entryOrder(d: PaperRecord, request: OrderRequest, at: number): Order | string {
  const { key, side, usd, tp, sl, mkt, priceOf = (of) => (of === key ? mkt : null) } = request;
  const type = request.type === 'limit' || request.type === 'stop' ? request.type : 'market';
  const price = type === 'market' ? mkt : request.price;
  const lev = isLeverage(request.lev) ? request.lev : levOf(d);
  const bySum = !positive(request.qty) && positive(usd) && positive(price);
  const qty = quantity(bySum ? significant((usd * lev) / price, 8) : request.qty);
  if (qty === 0) return T('Введите количество больше нуля');
  if (side !== 'buy' && side !== 'sell') return 'side';
  if (!positive(price)) return type === 'market' ? T('Нет текущей цены') : T('Введите цену больше нуля');
  const refusal =
    firstRefusal(request, signOf(side), price) || afford(d, { key, side, qty, price, lev }, free(d, priceOf));
  if (refusal) return refusal;
  return {
    id: uid(),
    key,
    title: request.title || key,
    side,
    type,
    qty,
    price: type === 'market' ? null : price,
    tp: positive(tp) ? tp : 0,
    sl: positive(sl) ? sl : 0,
    status: 'open',
    at,
    lev,
  };
}

/** A price sets or moves the order of its role, for the whole position; 0 removes it. Answers why not, or nothing. */
export function setBrackets(d: PaperRecord, key: string, changes: Brackets, mkt: Price, at: number): string {
  const position = positionOf(d, key);
  if (!position) return T('Открытых позиций нет');
  const refusal = firstRefusal(changes, position.qty, mkt);
  if (refusal) return refusal;
  const ofRole = (role: Role): Order[] => bracketsOf(d, key).filter((order) => order.role === role);
  const oco = ROLES.flatMap(ofRole)[0]?.oco ?? uid();
  const qty = Math.abs(position.qty);
  for (const role of ROLES) {
    const price = changes[role];
    if (price == null) continue;
    const standing = ofRole(role);
    const first = price > 0 && standing.shift();
    cancelAll(standing);
    if (first) Object.assign(first, { price, qty, oco, movedAt: at });
    else if (price > 0) addBracket(d, key, position, { role, price, qty, oco, at });
  }
  for (const order of bracketsOf(d, key)) order.oco ??= oco;
  return '';
}
