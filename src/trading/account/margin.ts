/** What positions hold, what is left for a new trade, and where a position is lost. */
import { MONEY_EPSILON } from '../../diary/ledger/allocation';
import { T } from '../../foundation/i18n';
import { sum } from '../../foundation/lists';
import { formatMoney } from '../../foundation/text/money';
import {
  getNetDeposit,
  getLeverage,
  getMarginMode,
  findOpenPosition,
  positions,
  isPositiveNumber,
  getSideSign,
} from './record';
import type { PaperRecord, Position, MaybePrice, GetPrice, Side, Summary } from './types';

/** The maintenance margin, as a share of a position's value. */
export const MMR = 0.005;

export function marginOf(position: Position | null | undefined): number {
  return position?.qty ? (Math.abs(position.qty) * position.avg) / (position.lev || 1) : 0;
}

export function getProfitAtPrice(position: Position | null, price: MaybePrice): number {
  return position && isPositiveNumber(price) ? (price - position.avg) * position.qty : 0;
}

export function getTradeFee(d: PaperRecord, qty: number, price: number): number {
  return (qty * price * (d.fee ?? 0)) / 100;
}

export function used(d: PaperRecord): number {
  return sum(Object.values(d.pos), marginOf);
}

function unrealized(d: PaperRecord, priceOf?: GetPrice): number {
  return sum(positions(d), ([key, position]) => getProfitAtPrice(position, priceOf?.(key)));
}

/** Its margin is all that a position can lose, unless it is or was in cross mode: there the whole account stands for it. */
export function isLossLimitedToMargin(d: PaperRecord, position: Position): boolean {
  return !position.crossed && getMarginMode(d) === 'isolated';
}

/**
 * What a loss can't take out of the `cash` from before it: the margins that stay bounded. One from cross mode may leave a
 * debt, as far as the other such positions have won it. Without prices nobody knows that yet.
 */
export function getProtectedCash(d: PaperRecord, cash: number, isOwnLoss: boolean, priceOf?: GetPrice): number {
  const open = positions(d);
  const bounded = open.filter(([, position]) => isLossLimitedToMargin(d, position));
  const least = Math.min(
    Math.max(0, cash),
    sum(bounded, ([, position]) => marginOf(position)),
  );
  if (isOwnLoss || bounded.length === open.length) return least;
  const shared = open.filter(([, position]) => !isLossLimitedToMargin(d, position));
  const won = priceOf ? sum(shared, ([key, position]) => getProfitAtPrice(position, priceOf(key))) : Infinity;
  return least - Math.max(0, won);
}

/** What positions have lost beyond their margin. */
function owed(d: PaperRecord, priceOf?: GetPrice): number {
  return sum(positions(d), ([key, position]) =>
    isLossLimitedToMargin(d, position)
      ? 0
      : Math.max(0, -getProfitAtPrice(position, priceOf?.(key)) - marginOf(position)),
  );
}

/** What is left whatever becomes of the open profits. */
export function getSecuredCash(d: PaperRecord, priceOf?: GetPrice): number {
  return Math.max(0, d.cash - owed(d, priceOf) - used(d));
}

export function free(d: PaperRecord, priceOf?: GetPrice): number {
  return getMarginMode(d) === 'cross'
    ? Math.max(0, d.cash + unrealized(d, priceOf) - used(d))
    : getSecuredCash(d, priceOf);
}

export interface ProposedTrade {
  key: string;
  side: Side;
  qty: number;
  price: number;
  /** Of a new or a reversed position; the account's when not given. */
  lev?: number;
}

/** Why a trade can't be paid for out of `there`; empty when it can. The part that only closes needs no margin. */
export function afford(d: PaperRecord, { key, side, qty, price, lev }: ProposedTrade, there: number): string {
  if (d.funded === false) return T('Сначала укажите депозит в панели под графиком');
  const position = findOpenPosition(d, key);
  const held = (position?.qty ?? 0) * getSideSign(side);
  const added = held < 0 ? qty + held : qty;
  if (added <= 0) return '';
  const leverage = held > 0 ? position?.lev || 1 : lev || getLeverage(d);
  const need = (added * price) / leverage + getTradeFee(d, qty, price);
  if (need <= there + MONEY_EPSILON) return '';
  return T('Недостаточно средств: нужно {n}, свободно {f}', { n: formatMoney(need), f: formatMoney(there) });
}

/** Where the equity falls to the maintenance margin of all positions. */
function crossLiqPrice(d: PaperRecord, key: string, { qty, avg }: Position, priceOf?: GetPrice): number {
  let result = 0;
  let value = 0;
  for (const [otherKey, other] of positions(d)) {
    if (otherKey === key) continue;
    const known = priceOf?.(otherKey);
    const price = isPositiveNumber(known) ? known : other.avg;
    result += getProfitAtPrice(other, price);
    value += Math.abs(other.qty) * price;
  }
  return (MMR * value + avg * qty - d.cash - result) / (qty - MMR * Math.abs(qty));
}

export function liqPrice(d: PaperRecord, key: string, priceOf?: GetPrice): number | null {
  const position = findOpenPosition(d, key);
  if (!position) return null;
  const share = 1 / (position.lev || 1);
  const long = position.qty > 0;
  const isolated = position.avg * (long ? 1 - share + MMR : 1 + share - MMR);
  const inCross = getMarginMode(d) === 'cross';
  // In cross mode an open profit may be withdrawn or traded with: the margin then isn't there any more.
  const bare = position.crossed && d.cash < used(d);
  const cross = inCross || bare ? crossLiqPrice(d, key, position, priceOf) : isolated;
  const price = inCross ? cross : long ? Math.max(isolated, cross) : Math.min(isolated, cross);
  return isPositiveNumber(price) ? price : null;
}

export function summary(d: PaperRecord, priceOf?: GetPrice): Summary {
  const { cash } = d;
  const start = getNetDeposit(d);
  const open = unrealized(d, priceOf);
  const pnl = cash + open - d.start;
  return {
    start,
    cash,
    equity: cash + open,
    unrealized: open,
    realized: sum(Object.values(d.pos), ({ realized }) => realized),
    pnl,
    pnlPct: start > 0 ? pnl / start : 0,
    used: used(d),
    free: free(d, priceOf),
    lev: getLeverage(d),
    mode: getMarginMode(d),
    funded: d.funded !== false,
  };
}
