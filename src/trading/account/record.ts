/** A paper record: how one begins, and the plain things that it tells. */
import { uid } from '../../foundation/helpers';
import type { MarginMode, MoneyMove, Order, PaperRecord, Position, Side } from './types';

export const LEVERAGES: readonly number[] = [1, 2, 3, 5, 10, 20, 25, 50, 75, 100, 125];
/** The rates that are offered, in per cent. */
export const FEES: readonly number[] = [0, 0.01, 0.02, 0.04, 0.05, 0.075, 0.1, 0.2];
export const FEE = 0.1;
export const MAX_MOVES = 60;
/** Products and sums of numbers below it stay finite. */
const TOO_LARGE = 1e20;

export function isFiniteAmount(value: unknown): value is number {
  return typeof value === 'number' && Math.abs(value) < TOO_LARGE;
}

export function isPositiveNumber(value: unknown): value is number {
  return isFiniteAmount(value) && value > 0;
}

/** Through its text: a multiplication would change the last digits of a billion coins each time. */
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
    fee: FEE,
    pos: {},
    orders: [],
    fills: [],
    funded: deposit > 0,
    lev: getLeverage(defaults),
    mode: getMarginMode(defaults),
    moves: [],
  };
}

/** What was paid in, and not taken out again. Shares of a trade count from it. */
export function getNetDeposit({ start, taken = 0 }: Pick<PaperRecord, 'start' | 'taken'>): number {
  return Math.max(0, roundTo8Decimals(start + taken));
}

/** Won money leaves first: the deposit stays what it was as long as there is any. */
export function applyDepositOrWithdrawal(d: PaperRecord, change: number): void {
  const deposit = getNetDeposit(d);
  const won = Math.min(-change, Math.max(d.cash - deposit, -change - deposit));
  if (won > 0) d.taken = roundTo8Decimals((d.taken ?? 0) + won);
  d.cash = roundTo8Decimals(d.cash + change);
  d.start = roundTo8Decimals(d.start + change);
}

export function recordMoneyMove(d: PaperRecord, kind: MoneyMove['kind'], v: number): void {
  d.moves = [{ id: uid(), kind, v, at: Date.now() }, ...(d.moves ?? [])].slice(0, MAX_MOVES);
}

export function findOpenPosition(d: PaperRecord, key: string): Position | null {
  const position = d.pos[key];
  return position?.qty ? position : null;
}

export function positions(d: PaperRecord): [key: string, position: Position][] {
  return Object.entries(d.pos).filter(([, { qty }]) => qty !== 0);
}

export function openOrders(d: PaperRecord, key?: string): Order[] {
  return d.orders.filter((order) => order.status === 'open' && (!key || order.key === key));
}

/** The open take profits and stop losses. */
export function getBracketOrders(d: PaperRecord, key: string): Order[] {
  return openOrders(d, key).filter(({ reduce }) => reduce);
}

export function cancelOrders(orders: readonly Order[]): void {
  for (const order of orders) order.status = 'cancelled';
}

export function getSideSign(side: Side): 1 | -1 {
  return side === 'buy' ? 1 : -1;
}

export function getClosingSide({ qty }: Position): Side {
  return qty > 0 ? 'sell' : 'buy';
}
