/**
 * Creates the holdings from which the ledger starts, by distributing the assets of an imported monthly report to
 * categories.
 */
import {
  getCategoryValues,
  createMoveIntoOrOutOfPortfolio,
  applyMoveToCategoryHoldings,
  type PriceLookup,
  createMovesBetweenCategories,
} from './allocation';
import { createAmounts } from '../document/computed-diary';
import { ensureCategory } from '../document/categories';
import { DiaryIndex } from '../document/diary-index';
import type { Allocation, Baseline, DayRecord, Diary } from '../types';
import { round } from '../../foundation/helpers';
import { sum } from '../../foundation/lists';

function createReportPriceLookup(index: DiaryIndex, day: DayRecord): PriceLookup {
  return (id) => (index.isCash(id) ? 1 : Number(day.assets?.[id]?.p) || 0);
}

/**
 * Distributes the holdings of an imported report to categories. For some sub-accounts the report gives only the total
 * value and no holdings. Such a sub-account becomes a category with a manual value, and holdings worth this value are
 * moved to it from the cash fund.
 */
export function distributeHoldingsToCategories(doc: Diary, day: DayRecord): Allocation {
  const index = new DiaryIndex(doc);
  const { fund } = index;
  const alloc = Object.create(null) as Allocation;
  alloc[fund] = { a: createAmounts() };
  for (const [id, { q }] of Object.entries(day.assets ?? {})) {
    if (Number(q))
      applyMoveToCategoryHoldings(alloc, createMoveIntoOrOutOfPortfolio(index.getAssetCategory(id), id, Number(q)));
  }
  for (const [cat, value] of Object.entries(day.cats ?? {})) {
    if (cat === fund || !(value > 0) || alloc[cat]) continue;
    ensureCategory(doc, cat).manual = true;
    alloc[cat] = { a: createAmounts() };
    for (const move of createMovesBetweenCategories(
      index,
      alloc,
      fund,
      cat,
      value,
      createReportPriceLookup(index, day),
    ))
      applyMoveToCategoryHoldings(alloc, move);
  }
  return alloc;
}

/**
 * Creates the baseline, the holdings from which the ledger starts. `day` is the last imported report that contains
 * quantities. The report's sub-accounts are added to the diary as categories.
 */
export function createStartingHoldings(doc: Diary, day: DayRecord): Baseline {
  const alloc = distributeHoldingsToCategories(doc, day);
  const value = sum(Object.values(getCategoryValues(alloc, createReportPriceLookup(new DiaryIndex(doc), day))));
  const q = createAmounts();
  for (const [id, asset] of Object.entries(day.assets ?? {})) q[id] = Number(asset.q) || 0;
  return { d: day.d, q, alloc, flow: day.usd ? round(value - day.usd, 8) : 0 };
}
