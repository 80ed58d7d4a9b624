import { listManualCategories } from '../../diary/document/categories';
import { createAmounts } from '../../diary/document/computed-diary';
import { DiaryIndex } from '../../diary/document/diary-index';
import { CATEGORY_FIELDS } from '../../diary/document/operation-fields';
import { applyMoveToPortfolioHoldings } from '../../diary/ledger/allocation';
import { replayLedger } from '../../diary/ledger/ledger';
import { isLinkedPortfolio } from '../../diary/registry/portfolio-kind';
import type { Asset, Diary } from '../../diary/types';
import { hasAssetHistory } from './asset-deletion';
import {
  type HoldingsChange,
  calculateCurrentHoldingsByCategory,
  getCurrentDay,
  getNextOperationTime,
  type ChangeContext,
} from './holdings-change';
import { prepareMoveToCategory } from './moves';
import { hasNonZeroUnits } from './write-off';

/** Describes the inflow of each day and the change of the units held, whatever their category. */
function describeDays(context: ChangeContext, doc: Diary): string {
  const days = replayLedger(new DiaryIndex(doc), getCurrentDay(context)).steps.map(({ d, flow, entries }) => {
    const changes = createAmounts();
    for (const { moves } of entries) for (const move of moves) applyMoveToPortfolioHoldings(changes, move);
    return [d, flow, changes];
  });
  return JSON.stringify(days, (_, value: unknown) => (typeof value === 'number' ? value.toFixed(6) : value));
}

/**
 * Whether the asset's whole history can get the new category. For that, no operation may name either of the two
 * categories, as for a user who has had none until now, and the same units must have come and gone on each day. The
 * past then changes only in which category the units lay.
 */
function canChangeInPast(context: ChangeContext, { id, cat }: Asset, newCategory: string): boolean {
  const { doc } = context;
  if (
    doc.baseline ||
    doc.ops.some((op) => CATEGORY_FIELDS.some((field) => [cat, newCategory].includes(op[field] ?? '')))
  )
    return false;
  const assets = doc.assets.map((asset) => (asset.id === id ? { ...asset, cat: newCategory } : asset));
  return describeDays(context, doc) === describeDays(context, { ...doc, assets });
}

/**
 * Prepares the change of an asset's own category. What the former category holds of the asset moves to the new one, and
 * earlier operations that name no category stay in the former one. In a portfolio that is filled from an account, and
 * if `canChangeInPast` allows it, the new category counts for the whole history instead.
 */
export function prepareAssetCategoryChange(context: ChangeContext, asset: Asset, newCategory: string): HoldingsChange {
  const { doc } = context;
  const { id, cat } = asset;
  if (cat === newCategory) return { ops: [] };
  const keepsPast =
    !isLinkedPortfolio(doc) && hasAssetHistory(doc, id) && !canChangeInPast(context, asset, newCategory);
  const former = {
    name: cat,
    heir: cat,
    ...getNextOperationTime(context),
    assets: [id],
    manual: listManualCategories(doc),
  };
  const holding = { cat, id, q: calculateCurrentHoldingsByCategory(context)[cat]?.a[id] ?? 0 };
  return {
    ops: keepsPast && hasNonZeroUnits(holding) ? prepareMoveToCategory(context, holding, newCategory).ops : [],
    records({ assets }) {
      for (const stored of assets) if (stored.id === id) stored.cat = newCategory;
      if (keepsPast) (doc.formerCats ??= []).push(former);
    },
  };
}
