/**
 * Money that somebody holds is its number. An operation that moves it has a rate of its own: whoever counts in that money turns
 * all dollars of the operation back at that one, and not at its day's. So a unit is a unit, and a fee stays a fee.
 */
import { forEachUnitChange, getUnitChange } from './allocation';
import { createAmounts } from '../document/computed-diary';
import type { DiaryIndex } from '../document/diary-index';
import { opPrice } from './operations';
import { toNonNegativeNumber } from './trade-totals';
import type { Amounts, LedgerEntry } from '../types';

/** What somebody may count in, and hold: a country's money, or bitcoin. */
const moneyOf = (index: DiaryIndex, id: string): string | null => (index.isBitcoin(id) ? id : index.money(id));

/** Dollars for a unit of something that an operation moved. */
function priceWithin(index: DiaryIndex, { op, moves }: LedgerEntry, id: string): number {
  const { type, asset = '', toAsset = '', fund, fundPrice } = op;
  if (type !== 'transfer') return (id === fund && toNonNegativeNumber(fundPrice)) || opPrice(index, op, id);
  // What is given is worth what is received, and dollars tell best how much.
  const told = index.isCash(toAsset) ? toAsset : asset;
  return Math.abs((getUnitChange(moves, told) * opPrice(index, op, told)) / getUnitChange(moves, id));
}

/** Units for one dollar of an operation, in each money that it moved: mostly none. */
export function getEntryRates(index: DiaryIndex, entry: LedgerEntry): Readonly<Amounts> | null {
  const rates: { found?: Amounts } = {};
  forEachUnitChange(entry.moves, (id) => {
    const code = moneyOf(index, id);
    const price = code ? priceWithin(index, entry, id) : 0;
    if (code && price > 0 && price < Infinity) (rates.found ??= createAmounts())[code] ??= 1 / price;
  });
  return rates.found ?? null;
}

/** Dollars that came from outside, or went there, with an operation that has rates of its own. */
export interface FlowWithOwnRates {
  usd: number;
  rates: Readonly<Amounts>;
}

export function toFlowWithOwnRates(index: DiaryIndex, entry: LedgerEntry): FlowWithOwnRates | null {
  const rates = entry.flow ? getEntryRates(index, entry) : null;
  return rates && { usd: entry.flow, rates };
}

/** By how many units of a currency flows are more than their dollars are at another rate. */
export function calculateFxDifference(flows: readonly FlowWithOwnRates[], code: string, rate: number): number {
  let units = 0;
  for (const { usd, rates } of flows) units += usd * ((rates[code] ?? rate) - rate);
  return units;
}
