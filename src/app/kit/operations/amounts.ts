import { isBitcoin } from '../../../diary/document/assets';
import { engine } from '../../../diary/engine';
import type { StakeChangeRecord } from '../../../diary/staking/journal';
import type { Operation, OperationType } from '../../../diary/types';
import { displayCur } from '../../rates/display-currency';
import { state } from '../../state';
import { getHeldFiatCode } from '../../../diary/document/asset-currency';
import { depCurOf } from '../fiat-deposits';
import { conv, dayView } from '../format-money';
import type { JournalRecord } from './journal';

export interface OpAmount {
  /** Dollars, signed. */
  v: number;
  /** "ri-plain": a sum that is neither good nor bad. */
  cls: 'pos' | 'neg' | 'ri-plain';
  /** Shown without a sign. */
  plain?: true;
  /** `v` is in this currency already. */
  cur?: string;
}

function isCash(id: string | undefined): boolean {
  return engine.asset(id)?.kind === 'cash';
}

/** An operation's asset as it is worth now. Money has no price of its own, nor has bitcoin for who counts in it: the operation has a rate. */
function priceNow(op: Operation): number | undefined {
  const { asset = '' } = op;
  const what = engine.asset(asset);
  // A share may have the ticker of a currency.
  const isShare = what !== null && engine.isTv(what) && !isBitcoin(what);
  const isMoney = getHeldFiatCode(what) || (asset === displayCur() && !isShare);
  return isMoney ? engine.opPrice(op, asset) : state.prices[asset]?.p;
}

/** Money that came or went, as the ledger counts it. */
function flowPrice(op: Operation): number {
  const { asset = '', price } = op;
  return engine.unitWorth(price, engine.isStable(engine.asset(asset)), () => engine.opPrice(op, asset));
}

/** What a gain or a loss of units is worth. */
function worthNow(op: Operation): number {
  const { asset = '', price, qty = 0 } = op;
  return qty * (price || priceNow(op) || engine.opPrice(op, asset));
}

const came = (v: number): OpAmount => ({ v, cls: 'pos' });
const went = (v: number): OpAmount => ({ v: -v, cls: 'neg' });

const DOLLARS: Record<OperationType, ((op: Operation) => OpAmount) | null> = {
  buy: (op) => went(engine.tradeMoney(op)),
  sell: (op) => came(engine.tradeMoney(op)),
  deposit: (op) => came((op.qty ?? 0) * flowPrice(op)),
  withdraw: (op) => went((op.qty ?? 0) * flowPrice(op)),
  income: (op) => came(worthNow(op)),
  loss: (op) => went(worthNow(op)),
  transfer: null,
  realloc: null,
  valuation: null,
  compose: null,
  adjust: null,
  note: null,
};

/** A stake that has ended brought what it earned. */
const asOp = (record: Exclude<JournalRecord, StakeChangeRecord>): Operation =>
  record.type === 'stake-end' ? { ...record, type: 'income', qty: record.earned, ex: undefined } : record;

/** What an operation brought or took; null for those that only move things. */
export function opAmount(record: JournalRecord): OpAmount | null {
  if (record.type === 'stake-end') {
    const { asset, earned } = record;
    const worth = isCash(asset) ? 1 : priceNow(asOp(record)) || engine.lastPrice(asset) || 0;
    return { v: earned * worth, cls: 'pos' };
  }
  if (record.type === 'stake-change') return null;
  return DOLLARS[record.type]?.(record) ?? null;
}

/** Dollars that an operation names, in the currency on display: at its own rate, else at that of its day. */
export function convertOperationMoney(record: JournalRecord, dollars: number | null | undefined): number | null {
  const own = record.type === 'stake-change' ? null : engine.opRates(asOp(record))?.[displayCur()];
  return own && dollars != null ? dollars * own : conv(dollars, dayView(record.d));
}

/** In a journal a trade's sum is neutral, and a deposit shows what was really paid. */
export function getJournalAmount(record: JournalRecord): OpAmount | null {
  const cur = depCurOf(record);
  if (record.type === 'deposit' && cur !== null && cur === displayCur()) return { v: record.rub ?? 0, cls: 'pos', cur };
  const amount = opAmount(record);
  const trade = record.type === 'buy' || record.type === 'sell';
  return amount && trade ? { v: Math.abs(amount.v), cls: 'ri-plain', plain: true } : amount;
}

/** What its row says, in the currency on display: so the rows add up to their head. */
export function getJournalMoney(record: JournalRecord): number | null {
  const amount = getJournalAmount(record);
  return amount && (amount.cur ? amount.v : convertOperationMoney(record, amount.v));
}
