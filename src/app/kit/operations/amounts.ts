/** Calculates which amount the journal shows for an operation, and converts this amount to the display currency. */
import { isBitcoin } from '../../../diary/document/assets';
import { engine } from '../../../diary/engine';
import type { StakeChangeRecord } from '../../../diary/staking/journal';
import type { Operation, OperationType } from '../../../diary/types';
import { getDisplayCurrency } from '../../rates/display-currency';
import { state } from '../../state';
import { getNonDollarFiatCurrency } from '../../../diary/document/asset-currency';
import { getDepositCurrency } from '../fiat-deposits';
import { convertDollars, getRatesOfPastDay } from '../format-money';
import type { JournalRecord } from './journal';
import { getToday } from '../../../foundation/time/days';

export interface OpAmount {
  /** The amount with its sign, in dollars unless `cur` is set. */
  v: number;
  /** The CSS class. "ri-plain" is neutral. */
  cls: 'pos' | 'neg' | 'ri-plain';
  /** Whether the amount is shown without a sign. */
  plain?: true;
  /** The currency of the amount `v`. Missing if the amount is in dollars. */
  cur?: string;
}

/**
 * Returns the dollar price at which the journal values an operation's asset: the price of the operation's day, or the
 * current one for an operation of today. For euros and other national currencies, and for a coin chosen as display
 * currency, today's operations also have the price that the ledger uses, so that an income of 100 euros is always shown
 * as 100 euros.
 */
function getJournalPrice(op: Operation): number {
  const { asset = '', d } = op;
  const heldAsset = engine.asset(asset);
  // A stock may have the same ticker as the display currency, and isn't money then.
  const isStock = heldAsset !== null && engine.isTv(heldAsset) && !isBitcoin(heldAsset);
  const isMoney = getNonDollarFiatCurrency(heldAsset) || (asset === getDisplayCurrency() && !isStock);
  return (d >= getToday() && !isMoney && state.prices[asset]?.p) || engine.opPrice(op, asset);
}

/** The dollar price of one unit in a deposit or withdrawal. The ledger uses the same price. */
function getCashFlowPrice(op: Operation): number {
  const { asset = '', price } = op;
  return engine.unitWorth(price, engine.isStable(engine.asset(asset)), () => engine.opPrice(op, asset));
}

/** The dollar value of units that were earned or lost: at the price in the operation, or else at that of its day. */
function getGainedValue(op: Operation): number {
  const { price, qty = 0 } = op;
  return qty * (price || getJournalPrice(op));
}

const createPositiveAmount = (v: number): OpAmount => ({ v, cls: 'pos' });
const createNegativeAmount = (v: number): OpAmount => ({ v: -v, cls: 'neg' });

const AMOUNT_BY_TYPE: Record<OperationType, ((op: Operation) => OpAmount) | null> = {
  buy: (op) => createNegativeAmount(engine.tradeMoney(op)),
  sell: (op) => createPositiveAmount(engine.tradeMoney(op)),
  deposit: (op) => createPositiveAmount((op.qty ?? 0) * getCashFlowPrice(op)),
  withdraw: (op) => createNegativeAmount((op.qty ?? 0) * getCashFlowPrice(op)),
  income: (op) => createPositiveAmount(getGainedValue(op)),
  loss: (op) => createNegativeAmount(getGainedValue(op)),
  transfer: null,
  realloc: null,
  valuation: null,
  compose: null,
  adjust: null,
  note: null,
};

/**
 * Converts the end of a stake to an income operation with everything that the stake has earned. Operations are returned
 * unchanged.
 */
const toOperation = (record: Exclude<JournalRecord, StakeChangeRecord>): Operation =>
  record.type === 'stake-end' ? { ...record, type: 'income', qty: record.earned, ex: undefined } : record;

/** The amount that an operation added or took away; null for operations that only move or change something. */
export function getOperationAmount(record: JournalRecord): OpAmount | null {
  if (record.type === 'stake-change') return null;
  const op = toOperation(record);
  return AMOUNT_BY_TYPE[op.type]?.(op) ?? null;
}

/**
 * Converts an operation's dollars to the display currency, at the operation's own exchange rate or else at that of its
 * day.
 */
export function convertOperationDollarsToDisplayCurrency(
  record: JournalRecord,
  dollars: number | null | undefined,
): number | null {
  const operationRate =
    record.type === 'stake-change' ? null : engine.opRates(toOperation(record))?.[getDisplayCurrency()];
  return operationRate && dollars != null
    ? dollars * operationRate
    : convertDollars(dollars, getRatesOfPastDay(record.d));
}

/**
 * The amount in a journal's row, or null if the row shows none. Purchases and sales have no sign and a neutral colour.
 * A deposit that was paid in the display currency shows the amount paid.
 */
export function getDisplayedOperationAmount(record: JournalRecord): OpAmount | null {
  const cur = getDepositCurrency(record);
  if (record.type === 'deposit' && cur !== null && cur === getDisplayCurrency())
    return { v: record.rub ?? 0, cls: 'pos', cur };
  const amount = getOperationAmount(record);
  const trade = record.type === 'buy' || record.type === 'sell';
  return amount && trade ? { v: Math.abs(amount.v), cls: 'ri-plain', plain: true } : amount;
}

/**
 * The amount of a journal's row as a number in the display currency; null if the row shows none. The totals of days and
 * of operation types in the journal are calculated from these numbers.
 */
export function getAmountInDisplayCurrency(record: JournalRecord): number | null {
  const amount = getDisplayedOperationAmount(record);
  return amount && (amount.cur ? amount.v : convertOperationDollarsToDisplayCurrency(record, amount.v));
}
