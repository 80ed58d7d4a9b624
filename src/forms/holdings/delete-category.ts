import { category, fundName, manualCats, reassignCategoryHistory } from '../../diary/document/categories';
import type { Diary, DeletedCategory } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { type HoldingsChange, calculateAllocation, getChangeTime, type ChangeContext } from './change';
import { findHoldingsToWriteOff, createMoveOperations, getHoldingsInCategory } from './moves';
import { writeOff } from './write-off';

/** Whether the category's holdings move to the category that replaces it, or leave the portfolio. */
export type DeletionMode = 'move' | 'drop';

/**
 * Whether the portfolio is filled from an exchange account or wallet. In its whole history the deleted category is then
 * replaced by the other one.
 */
function isAccount(doc: Diary): boolean {
  return doc.settings.pfKind === 'api';
}

function asFormer(standing: ChangeContext, name: string, heir: string): DeletedCategory {
  const { doc } = standing;
  return {
    name,
    heir,
    ...getChangeTime(standing),
    ...(fundName(doc) === name && { fund: true }),
    assets: doc.assets.filter((asset) => asset.cat === name).map(({ id }) => id),
    manual: manualCats(doc),
  };
}

function handOver(doc: Diary, gone: DeletedCategory): void {
  const heir = category(doc, gone.heir);
  for (const asset of doc.assets) if (asset.cat === gone.name) asset.cat = gone.heir;
  if (heir && gone.fund) {
    heir.fund = true;
    // It must be false and not undefined, because some names mean a category that is valued by hand unless the diary
    // says otherwise.
    if (heir.manual) heir.manual = false;
  }
  doc.categories = doc.categories.filter(({ name }) => name !== gone.name);
  if (doc.settings.kpiCat === gone.name) doc.settings.kpiCat = null;
  delete doc.subPlans[gone.name];
  // Imports of old reports that use this name now refer to the deleted category, and not to one that had the name
  // before.
  delete doc.catAlias[gone.name];
  if (isAccount(doc)) reassignCategoryHistory(doc, gone.name, gone.heir);
  else (doc.formerCats ??= []).push(gone);
}

/**
 * Prepares the deletion of a category. `heir` is the category that replaces it: it gets the category's assets and, if
 * the category was the cash fund, that role too, whatever `mode` says.
 */
export function prepareCategoryDeletion(
  standing: ChangeContext,
  name: string,
  heir: string,
  mode: DeletionMode,
): HoldingsChange {
  const gone = asFormer(standing, name, heir);
  const records = (doc: Diary): void => handOver(doc, gone);
  const c = T(name);
  if (mode === 'drop') {
    const { parts, stakes } = findHoldingsToWriteOff(standing, name);
    return { ops: writeOff(standing, parts, T('Удалено вместе с категорией «{c}»', { c })), stakes, records };
  }
  const parts = isAccount(standing.doc) ? [] : getHoldingsInCategory(calculateAllocation(standing), name);
  return { ops: createMoveOperations(standing, parts, heir, T('Категория «{c}» удалена', { c })), records };
}
