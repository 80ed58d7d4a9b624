/** Computes used margin, free funds and liquidation prices. */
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

/** The maintenance margin as a fraction of a position's value. */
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

/**
 * Whether a position can lose no more than its margin. That isn't so if it is or was in cross mode, where the whole
 * balance covers losses.
 */
export function isLossLimitedToMargin(d: PaperRecord, position: Position): boolean {
  return !position.crossed && getMarginMode(d) === 'isolated';
}

/**
 * Returns the lowest balance that a loss may leave, given the balance `cash` before the loss: the margins of the
 * isolated positions. Open profits of cross-margin positions may cover a debt, so they lower this limit. Without prices
 * these profits are unknown, and there is no limit.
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

/** Returns by how much open positions have lost more than their margin. */
function owed(d: PaperRecord, priceOf?: GetPrice): number {
  return sum(positions(d), ([key, position]) =>
    isLossLimitedToMargin(d, position)
      ? 0
      : Math.max(0, -getProfitAtPrice(position, priceOf?.(key)) - marginOf(position)),
  );
}

/** Returns the free funds without counting open profits. */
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
  /** The leverage of a new or reversed position, by default the account's. */
  lev?: number;
}

/**
 * Returns why a trade can't be paid from `availableFunds`, or an empty text if it can. The part of the trade that
 * closes a position needs no margin.
 */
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

/** Returns the price at which the account's equity falls to the maintenance margin of all positions. */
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
  // In cross mode open profits can be withdrawn or used as margin. When the mode changes back, the position's own
  // margin may therefore be missing.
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
