/** Deposits that were paid in a fiat currency, and their gain or loss since, from exchange rates and from prices. */
import { engine } from '../../diary/engine';
import { getNonDollarFiatCurrency } from '../../diary/document/asset-currency';
import { AFTER_ALL_DAYS } from '../../diary/document/diary-index';
import { requireComputedDiary } from '../../diary/opening/open-diary';
import type { Asset, Operation } from '../../diary/types';
import { getDisplayCurrency } from '../rates/display-currency';
import { state } from '../state';
import type { JournalRecord } from './operations/journal';
import { sum } from '../../foundation/lists';

/**
 * The fiat currency in which a deposit was paid; null if it wasn't paid in one, and for records other than deposits.
 */
export function getDepositCurrency(record: JournalRecord): string | null {
  if (record.type !== 'deposit' || !record.cur || !engine.isFiat(record.cur)) return null;
  return (record.rub ?? 0) > 0 ? record.cur : null;
}

/**
 * Whether a deposit in a fiat currency was exchanged for something else, for example for USDT. Money that stayed in its
 * currency has neither gained nor lost.
 */
function hasBought(op: Operation): boolean {
  return (
    getDepositCurrency(op) !== null && (op.qty ?? 0) > 0 && getNonDollarFiatCurrency(engine.asset(op.asset)) !== op.cur
  );
}

function listDeposits(cur: string | null): Operation[] {
  const deposits = (engine.get()?.ops ?? []).filter(hasBought);
  return cur === null ? deposits : deposits.filter((op) => op.cur === cur);
}

/**
 * Returns the fiat currencies that the user has deposited and exchanged for something else, for example for USDT. The
 * display currency comes first if it is among them.
 */
export function listDepositCurrencies(): string[] {
  const found = new Set(listDeposits(null).flatMap(({ cur }) => cur ?? []));
  const shown = getDisplayCurrency();
  return found.has(shown) ? [...new Set([shown, ...found])] : [...found];
}

/**
 * The figures of one deposit, or the totals of several. `usd0` (the value at the time of the deposit) and `usdNow` are
 * in dollars, all others in the deposit's currency. `total` is the whole gain or loss: `fxPart` plus `pricePart`.
 */
interface DepositSums {
  rub: number;
  fee: number;
  usd0: number;
  usdNow: number;
  rubNow: number;
  /** The gain or loss from the dollar's exchange rate. */
  fxPart: number;
  /**
   * The part of the deposit's gain or loss that comes from the asset's price. The rest comes from the dollar's exchange
   * rate.
   */
  pricePart: number;
  total: number;
}

export interface DepositRow extends DepositSums {
  op: Operation;
  a: Asset | null;
  /** How much of the deposit's currency was paid for one dollar; null if the deposit was worth nothing. */
  rate: number | null;
}

export interface FiatDeposits extends DepositSums {
  n: number;
  rows: DepositRow[];
  cur: string;
  /** How much one dollar costs now in the deposits' currency; 0 when it is unknown. */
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

/**
 * The asset's current price for one unit of the deposit's day, which a later share split may have divided. Without a
 * quote, for example of a delisted share, this is the last known price.
 */
function getCurrentPriceOfDepositedUnit({ asset = '', d }: Operation): number {
  const p = state.prices[asset]?.p || state.live?.a[asset]?.p || engine.lastPrice(asset) || 0;
  return requireComputedDiary().index.splits.adjustPrice(asset, { d: AFTER_ALL_DAYS, p }, d);
}

function createDepositRow(op: Operation, fx: number): DepositRow {
  const id = op.asset ?? '';
  const [qty, rub, bought] = [op.qty ?? 0, op.rub ?? 0, engine.opPrice(op, id) || 1];
  const usd0 = qty * bought;
  const usdNow = qty * (getCurrentPriceOfDepositedUnit(op) || bought);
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

/** The deposits in a fiat currency that were exchanged for something else, the newest first, with their totals. */
export function getFiatDeposits(cur = 'RUB'): FiatDeposits {
  const fx = (cur === 'RUB' ? engine.fxNow() : engine.rate(cur)) ?? 0;
  const rows = listDeposits(cur)
    .map((op) => createDepositRow(op, fx))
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
