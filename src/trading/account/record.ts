/** Creates a paper account's record, reads simple values from it, and records deposits and withdrawals. */
import { createUniqueId } from '../../foundation/helpers';
import type { MarginMode, MoneyMove, Order, PaperRecord, Position, Side } from './types';

/** The leverages that the user can choose from. An account with any other value has a leverage of 1. */
export const LEVERAGES: readonly number[] = [1, 2, 3, 5, 10, 20, 25, 50, 75, 100, 125];
/** The fees that the user can choose from, in percent of a trade's value. */
export const FEE_OPTIONS: readonly number[] = [0, 0.01, 0.02, 0.04, 0.05, 0.075, 0.1, 0.2];
/** The fee of a new account, in percent of a trade's value. */
export const DEFAULT_FEE = 0.1;
export const MAX_MONEY_MOVES = 60;
/** Amounts must be below this limit, so that their sums and products stay finite. */
const AMOUNT_LIMIT = 1e20;

export function isNumberInSupportedRange(value: unknown): value is number {
  return typeof value === 'number' && Math.abs(value) < AMOUNT_LIMIT;
}

export function isPositiveNumber(value: unknown): value is number {
  return isNumberInSupportedRange(value) && value > 0;
}

/**
 * Rounds a number to eight decimals. Uses `toFixed`, because multiplying and dividing would change the last digits of
 * very large quantities.
 */
export function roundTo8Decimals(value: number): number {
  return Number(value.toFixed(8)) || 0;
}

export function roundToSignificantDigits(value: number, digits: number): number {
  return Number(value.toPrecision(digits));
}

export function isLeverage(value: unknown): value is number {
  return typeof value === 'number' && LEVERAGES.includes(value);
}

export function getLeverage({ lev }: { lev?: unknown }): number {
  return isLeverage(lev) ? lev : 1;
}

export function getMarginMode({ mode }: { mode?: unknown }): MarginMode {
  return mode === 'cross' ? 'cross' : 'isolated';
}

export function createPaperRecord(start: number, defaults: { lev?: unknown; mode?: unknown } = {}): PaperRecord {
  const deposit = isPositiveNumber(start) ? start : 0;
  return {
    start: deposit,
    cash: deposit,
    fee: DEFAULT_FEE,
    pos: {},
    orders: [],
    fills: [],
    funded: deposit > 0,
    lev: getLeverage(defaults),
    mode: getMarginMode(defaults),
    moves: [],
  };
}

/**
 * Returns the deposited money that hasn't been withdrawn. Withdrawals take profits first, so withdrawn profits don't
 * reduce this amount. Percentages, such as the account's profit in percent, are computed from it.
 */
export function getUnwithdrawnDeposit({
  start: depositsLessWithdrawals,
  taken: withdrawnProfits = 0,
}: Pick<PaperRecord, 'start' | 'taken'>): number {
  return Math.max(0, roundTo8Decimals(depositsLessWithdrawals + withdrawnProfits));
}

/**
 * Changes the balance by a deposit or, if `signedAmount` is negative, a withdrawal. Profits are withdrawn first, so the
 * remaining deposit stays the same as long as there are profits.
 */
export function applyDepositOrWithdrawal(record: PaperRecord, signedAmount: number): void {
  const deposit = getUnwithdrawnDeposit(record);
  const withdrawnProfit = Math.min(-signedAmount, Math.max(record.cash - deposit, -signedAmount - deposit));
  if (withdrawnProfit > 0) record.taken = roundTo8Decimals((record.taken ?? 0) + withdrawnProfit);
  record.cash = roundTo8Decimals(record.cash + signedAmount);
  record.start = roundTo8Decimals(record.start + signedAmount);
}

export function addDepositOrWithdrawalToHistory(record: PaperRecord, kind: MoneyMove['kind'], amount: number): void {
  record.moves = [{ id: createUniqueId(), kind, v: amount, at: Date.now() }, ...(record.moves ?? [])].slice(
    0,
    MAX_MONEY_MOVES,
  );
}

export function findOpenPosition(record: PaperRecord, instrumentKey: string): Position | null {
  const position = record.pos[instrumentKey];
  return position?.qty ? position : null;
}

export function getOpenPositions(record: PaperRecord): [key: string, position: Position][] {
  return Object.entries(record.pos).filter(([, { qty }]) => qty !== 0);
}

export function getOpenOrders(record: PaperRecord, instrumentKey?: string): Order[] {
  return record.orders.filter((order) => order.status === 'open' && (!instrumentKey || order.key === instrumentKey));
}

/** Returns the open take profit and stop loss orders of an instrument. */
export function getOpenBracketOrders(record: PaperRecord, instrumentKey: string): Order[] {
  return getOpenOrders(record, instrumentKey).filter(({ reduce }) => reduce);
}

export function cancelOrders(orders: readonly Order[]): void {
  for (const order of orders) order.status = 'cancelled';
}

export function getBuyOrSellSign(side: Side): 1 | -1 {
  return side === 'buy' ? 1 : -1;
}

export function getClosingSide({ qty }: Position): Side {
  return qty > 0 ? 'sell' : 'buy';
}
