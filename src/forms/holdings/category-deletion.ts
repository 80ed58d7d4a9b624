import {
  findCategory,
  getCashFundName,
  listManualCategories,
  reassignCategoryHistory,
} from '../../diary/document/categories';
import { isLinkedPortfolio } from '../../diary/registry/portfolio-kind';
import type { Diary, DeletedCategory } from '../../diary/types';
import { T } from '../../foundation/i18n';
import {
  type HoldingsChange,
  calculateCurrentHoldingsByCategory,
  getNextOperationTime,
  type ChangeContext,
} from './holdings-change';
import { findCategoryHoldingsToWriteOff, createMoveOperations, getHoldingsInCategory } from './moves';
import { createWriteOffWithdrawals } from './write-off';

/** Whether the category's holdings move to the category that replaces it, or leave the portfolio. */
export type DeletionMode = 'move' | 'drop';

function createDeletedCategory(context: ChangeContext, categoryName: string, heir: string): DeletedCategory {
  const { doc } = context;
  return {
    name: categoryName,
    heir,
    ...getNextOperationTime(context),
    ...(getCashFundName(doc) === categoryName && { fund: true }),
    assets: doc.assets.filter((asset) => asset.cat === categoryName).map(({ id }) => id),
    manual: listManualCategories(doc),
  };
}

function replaceWithHeir(doc: Diary, deletedCategory: DeletedCategory): void {
  const heir = findCategory(doc, deletedCategory.heir);
  for (const asset of doc.assets) if (asset.cat === deletedCategory.name) asset.cat = deletedCategory.heir;
  if (heir && deletedCategory.fund) {
    heir.fund = true;
    // `manual` must be false and not undefined, because categories with certain names are valued by hand unless the
    // diary says otherwise.
    if (heir.manual) heir.manual = false;
  }
  doc.categories = doc.categories.filter(({ name }) => name !== deletedCategory.name);
  if (doc.settings.kpiCat === deletedCategory.name) doc.settings.kpiCat = null;
  delete doc.subPlans[deletedCategory.name];
  // The name may also be a former name of another category. That alias is deleted, so that imports of old reports with
  // this name refer to the deleted category.
  delete doc.catAlias[deletedCategory.name];
  // In a portfolio that is filled from an account, the category is also replaced in the whole history.
  if (isLinkedPortfolio(doc)) reassignCategoryHistory(doc, deletedCategory.name, deletedCategory.heir);
  else (doc.formerCats ??= []).push(deletedCategory);
}

/**
 * Prepares the deletion of a category. The units held in it move to `replacementCategory`, or leave the portfolio if
 * `mode` is `drop`. In both cases, assets that had the deleted category get `replacementCategory` instead. If the
 * deleted category was the cash fund, `replacementCategory` becomes the cash fund.
 */
export function prepareCategoryDeletion(
  context: ChangeContext,
  categoryName: string,
  replacementCategory: string,
  mode: DeletionMode,
): HoldingsChange {
  const deletedCategory = createDeletedCategory(context, categoryName, replacementCategory);
  const records = (doc: Diary): void => replaceWithHeir(doc, deletedCategory);
  const c = T(categoryName);
  if (mode === 'drop') {
    const { parts, stakes } = findCategoryHoldingsToWriteOff(context, categoryName);
    return {
      ops: createWriteOffWithdrawals(context, parts, T('Удалено вместе с категорией «{c}»', { c })),
      stakes,
      records,
    };
  }
  const parts = isLinkedPortfolio(context.doc)
    ? []
    : getHoldingsInCategory(calculateCurrentHoldingsByCategory(context), categoryName);
  return {
    ops: createMoveOperations(context, parts, replacementCategory, T('Категория «{c}» удалена', { c })),
    records,
  };
}
