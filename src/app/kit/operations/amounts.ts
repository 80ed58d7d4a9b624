import { engine } from '../../../diary/engine';
import type { Op } from '../../../diary/types';
import { displayCur } from '../../rates/display-currency';
import { state } from '../../state';
import { depCurOf } from '../country-deposits';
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

function priceNow(id = ''): number | undefined {
  return state.prices[id]?.p;
}

/** Money that came or went, as the ledger counts it. */
function flowPrice(op: Op): number {
  const { asset = '', price } = op;
  return engine.unitWorth(price, engine.isStable(engine.asset(asset)), () => engine.opPrice(op, asset));
}

/** What an operation brought or took; null for those that only move things. */
export function opAmount(record: JournalRecord): OpAmount | null {
  if (record.type === 'stake-end') {
    const { asset, earned } = record;
    const worth = isCash(asset) ? 1 : priceNow(asset) || engine.lastPrice(asset) || 0;
    return { v: earned * worth, cls: 'pos' };
  }
  if (record.type === 'stake-change') return null;
  const { type, asset, qty = 0, price = 0 } = record;
  switch (type) {
    case 'buy':
      return { v: -engine.tradeMoney(record), cls: 'neg' };
    case 'sell':
      return { v: engine.tradeMoney(record), cls: 'pos' };
    case 'deposit':
      return { v: qty * flowPrice(record), cls: 'pos' };
    case 'withdraw':
      return { v: -qty * flowPrice(record), cls: 'neg' };
    case 'income':
    case 'loss': {
      const worth = price || priceNow(asset) || engine.opPrice(record, asset ?? '');
      return type === 'income' ? { v: qty * worth, cls: 'pos' } : { v: -qty * worth, cls: 'neg' };
    }
    default:
      return null;
  }
}

/** In a journal a trade's sum is neutral, and a deposit shows what was really paid. */
export function shownAmount(record: JournalRecord): OpAmount | null {
  const cur = depCurOf(record);
  if (record.type === 'deposit' && cur !== null && cur === displayCur()) return { v: record.rub ?? 0, cls: 'pos', cur };
  const amount = opAmount(record);
  const trade = record.type === 'buy' || record.type === 'sell';
  return amount && trade ? { v: Math.abs(amount.v), cls: 'ri-plain', plain: true } : amount;
}
