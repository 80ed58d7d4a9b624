/** Computes used margin, free funds and liquidation prices. */
import { MONEY_EPSILON } from '../../diary/ledger/allocation';
import { T } from '../../foundation/i18n';
import { sum } from '../../foundation/lists';
import { formatMoney } from '../../foundation/text/money';
import {
  getUnwithdrawnDeposit,
  getLeverage,
  getMarginMode,
  findOpenPosition,
  getOpenPositions,
  isPositiveNumber,
  getBuyOrSellSign,
} from './record';
import type { PaperRecord, Position, MarginMode, MaybePrice, GetPrice, Side, PaperAccountSummary } from './types';

/** The maintenance margin as a fraction of a position's value. */
export const MAINTENANCE_MARGIN_RATE = 0.005;

/** Returns the position's margin: its value at the entry price, divided by its leverage. 0 if there is no position. */
export function getPositionMargin(position: Position | null | undefined): number {
  return position?.qty ? (Math.abs(position.qty) * position.avg) / (position.lev || 1) : 0;
}

export function getProfitAtPrice(position: Position | null, price: MaybePrice): number {
  return position && isPositiveNumber(price) ? (price - position.avg) * position.qty : 0;
}

export function getTradeFee(record: PaperRecord, qty: number, price: number): number {
  return (qty * price * (record.fee ?? 0)) / 100;
}

export function getUsedMargin(record: PaperRecord): number {
  return sum(Object.values(record.pos), getPositionMargin);
}

function getUnrealizedProfit(record: PaperRecord, priceOf?: GetPrice): number {
  return sum(getOpenPositions(record), ([key, position]) => getProfitAtPrice(position, priceOf?.(key)));
}

/**
 * Whether a position can lose no more than its margin. This is false for a position that is or was in cross mode, where
 * the whole balance covers losses.
 */
export function isLossLimitedToMargin(record: PaperRecord, position: Position): boolean {
  return !position.crossed && getMarginMode(record) === 'isolated';
}

/**
 * Returns the lowest balance that a loss can leave in the account. Usually this is the margin of the open positions
 * with isolated margin, because the loss of another position can't use it up. A loss on a cross-margin position can
 * also use up the open profits of the other cross-margin positions, so the result is lower by these profits. If they
 * are needed but `priceOf` is missing, returns -Infinity.
 */
export function getMinCashAfterLoss(
  record: PaperRecord,
  cashBeforeLoss: number,
  isLimitedToMargin: boolean,
  priceOf?: GetPrice,
): number {
  const open = getOpenPositions(record);
  const limitedPositions = open.filter(([, position]) => isLossLimitedToMargin(record, position));
  const minCash = Math.min(
    Math.max(0, cashBeforeLoss),
    sum(limitedPositions, ([, position]) => getPositionMargin(position)),
  );
  if (isLimitedToMargin || limitedPositions.length === open.length) return minCash;
  const unlimitedPositions = open.filter(([, position]) => !isLossLimitedToMargin(record, position));
  const openProfit = priceOf
    ? sum(unlimitedPositions, ([key, position]) => getProfitAtPrice(position, priceOf(key)))
    : Infinity;
  return minCash - Math.max(0, openProfit);
}

/**
 * Returns the part of the open losses that exceeds the margin of their positions. Only positions whose loss isn't
 * limited to their margin can have such a loss.
 */
function getLossBeyondMargin(record: PaperRecord, priceOf?: GetPrice): number {
  return sum(getOpenPositions(record), ([key, position]) =>
    isLossLimitedToMargin(record, position)
      ? 0
      : Math.max(0, -getProfitAtPrice(position, priceOf?.(key)) - getPositionMargin(position)),
  );
}

/**
 * Returns the free funds without open profits. They pay for pending orders and, in isolated margin mode, for all
 * trades. An open loss reduces them only by the part that exceeds the position's margin.
 */
export function getFreeFundsWithoutProfits(record: PaperRecord, priceOf?: GetPrice): number {
  return Math.max(0, record.cash - getLossBeyondMargin(record, priceOf) - getUsedMargin(record));
}

export function getFreeFunds(record: PaperRecord, priceOf?: GetPrice): number {
  return getMarginMode(record) === 'cross'
    ? Math.max(0, record.cash + getUnrealizedProfit(record, priceOf) - getUsedMargin(record))
    : getFreeFundsWithoutProfits(record, priceOf);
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
export function findInsufficientFundsError(
  record: PaperRecord,
  { key, side, qty, price, lev }: ProposedTrade,
  availableFunds: number,
): string {
  if (record.funded === false) return T('Сначала укажите депозит в панели под графиком');
  const position = findOpenPosition(record, key);
  const quantityInDirection = (position?.qty ?? 0) * getBuyOrSellSign(side);
  const addedQuantity = quantityInDirection < 0 ? qty + quantityInDirection : qty;
  if (addedQuantity <= 0) return '';
  const leverage = quantityInDirection > 0 ? position?.lev || 1 : lev || getLeverage(record);
  const requiredFunds = (addedQuantity * price) / leverage + getTradeFee(record, qty, price);
  if (requiredFunds <= availableFunds + MONEY_EPSILON) return '';
  return T('Недостаточно средств: нужно {n}, свободно {f}', {
    n: formatMoney(requiredFunds),
    f: formatMoney(availableFunds),
  });
}

/**
 * Returns the price of the position's instrument at which the account's equity falls to the maintenance margin of all
 * positions.
 */
function getCrossLiquidationPrice(
  record: PaperRecord,
  key: string,
  { qty, avg }: Position,
  priceOf?: GetPrice,
): number {
  let result = 0;
  let value = 0;
  for (const [otherKey, other] of getOpenPositions(record)) {
    if (otherKey === key) continue;
    const otherPrice = priceOf?.(otherKey);
    const price = isPositiveNumber(otherPrice) ? otherPrice : other.avg;
    result += getProfitAtPrice(other, price);
    value += Math.abs(other.qty) * price;
  }
  return (
    (MAINTENANCE_MARGIN_RATE * value + avg * qty - record.cash - result) /
    (qty - MAINTENANCE_MARGIN_RATE * Math.abs(qty))
  );
}

export function getPositionLiquidationPrice(
  record: PaperRecord,
  instrumentKey: string,
  priceOf?: GetPrice,
): number | null {
  const position = findOpenPosition(record, instrumentKey);
  if (!position) return null;
  const marginShare = 1 / (position.lev || 1);
  const long = position.qty > 0;
  const isolated =
    position.avg * (long ? 1 - marginShare + MAINTENANCE_MARGIN_RATE : 1 + marginShare - MAINTENANCE_MARGIN_RATE);
  const inCross = getMarginMode(record) === 'cross';
  // In cross mode open profits can be withdrawn or used as margin. When the mode changes back, the position's own
  // margin may therefore be missing.
  const isMarginMissing = position.crossed && record.cash < getUsedMargin(record);
  const cross =
    inCross || isMarginMissing ? getCrossLiquidationPrice(record, instrumentKey, position, priceOf) : isolated;
  const price = inCross ? cross : long ? Math.max(isolated, cross) : Math.min(isolated, cross);
  return isPositiveNumber(price) ? price : null;
}

/** Whether a position would be liquidated at once if the account changed to this margin mode. */
export function wouldModeLiquidate(record: PaperRecord, mode: MarginMode, priceOf: GetPrice): boolean {
  return getOpenPositions(record).some(([key, { qty }]) => {
    const level = getPositionLiquidationPrice({ ...record, mode }, key, priceOf);
    const price = priceOf(key);
    return level !== null && isPositiveNumber(price) && (qty > 0 ? price <= level : price >= level);
  });
}

export function getAccountSummary(record: PaperRecord, priceOf?: GetPrice): PaperAccountSummary {
  const { cash } = record;
  const start = getUnwithdrawnDeposit(record);
  const open = getUnrealizedProfit(record, priceOf);
  const pnl = cash + open - record.start;
  return {
    start,
    cash,
    equity: cash + open,
    unrealized: open,
    realized: sum(Object.values(record.pos), ({ realized }) => realized),
    pnl,
    pnlPct: start > 0 ? pnl / start : 0,
    used: getUsedMargin(record),
    free: getFreeFunds(record, priceOf),
    lev: getLeverage(record),
    mode: getMarginMode(record),
    funded: record.funded !== false,
  };
}
