/** Deposits paid in money of a country: what the rate and the prices have made of them since. */
import { engine } from '../../diary/engine';
import { getHeldFiatCode } from '../../diary/document/asset-currency';
import type { Asset, Operation } from '../../diary/types';
import { displayCur } from '../rates/display-currency';
import { state } from '../state';
import type { JournalRecord } from './operations/journal';
import { sum } from '../../foundation/lists';

/** The country currency that a deposit was paid in. */
export function depCurOf(record: JournalRecord): string | null {
  if (record.type !== 'deposit' || !record.cur || !engine.isFiat(record.cur)) return null;
  return (record.rub ?? 0) > 0 ? record.cur : null;
}

/** Money that stayed what it was has bought nothing: neither a rate nor a price has made anything of it. */
function hasBought(op: Operation): boolean {
  return depCurOf(op) !== null && (op.qty ?? 0) > 0 && getHeldFiatCode(engine.asset(op.asset)) !== op.cur;
}

function depositsIn(cur: string | null): Operation[] {
  const deposits = (engine.get()?.ops ?? []).filter(hasBought);
  return cur === null ? deposits : deposits.filter((op) => op.cur === cur);
}

/** The currencies of such deposits, the one on display first. */
export function depCurs(): string[] {
  const found = new Set(depositsIn(null).flatMap(({ cur }) => cur ?? []));
  const shown = displayCur();
  return found.has(shown) ? [...new Set([shown, ...found])] : [...found];
}

/** Sums in the currency, those called `usd` in dollars. `fxPart` and `pricePart` together make `total`. */
interface DepositSums {
  rub: number;
  fee: number;
  usd0: number;
  usdNow: number;
  rubNow: number;
  /** What the move of the dollar's rate did. */
  fxPart: number;
  /** What the move of the asset's price did. */
  pricePart: number;
  total: number;
}

export interface DepositRow extends DepositSums {
  op: Operation;
  a: Asset | null;
  /** Paid for one dollar received. */
  rate: number | null;
}

export interface FiatDeposits extends DepositSums {
  n: number;
  rows: DepositRow[];
  cur: string;
  /** The rate of now, 0 when unknown. */
  fx: number;
  avgRate: number | null;
  pct: number | null;
}

const SUMS = [
  'rub',
  'fee',
  'usd0',
  'usdNow',
  'rubNow',
  'fxPart',
  'pricePart',
  'total',
] as const satisfies (keyof DepositSums)[];

function rowOf(op: Operation, fx: number): DepositRow {
  const id = op.asset ?? '';
  const [qty, rub, bought] = [op.qty ?? 0, op.rub ?? 0, engine.opPrice(op, id) || 1];
  const usd0 = qty * bought;
  const usdNow = qty * (state.prices[id]?.p || bought);
  const rubNow = usdNow * fx;
  return {
    op,
    a: engine.asset(id),
    rub,
    fee: op.rubFee ?? 0,
    usd0,
    usdNow,
    rubNow,
    rate: usd0 ? rub / usd0 : null,
    fxPart: usd0 * fx - rub,
    pricePart: (usdNow - usd0) * fx,
    total: rubNow - rub,
  };
}

export function rubDeposits(cur = 'RUB'): FiatDeposits {
  const fx = (cur === 'RUB' ? engine.fxNow() : engine.rate(cur)) ?? 0;
  const rows = depositsIn(cur)
    .map((op) => rowOf(op, fx))
    .toSorted((a, b) => (a.op.d === b.op.d ? 0 : a.op.d < b.op.d ? 1 : -1));
  const sums = Object.fromEntries(SUMS.map((key) => [key, sum(rows, (row) => row[key])])) as unknown as DepositSums;
  return {
    n: rows.length,
    rows,
    cur,
    fx,
    ...sums,
    avgRate: sums.usd0 ? sums.rub / sums.usd0 : null,
    pct: sums.rub ? sums.total / sums.rub : null,
  };
}
