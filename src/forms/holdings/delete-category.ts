import { category, fundName, manualCats, reassignCategoryHistory } from '../../diary/document/categories';
import type { Diary, DeletedCategory } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { type HoldingsChange, calculateAllocation, getChangeTime, type ChangeContext } from './change';
import { findHoldingsToWriteOff, createMoveOperations, getHoldingsInCategory } from './moves';
import { writeOff } from './write-off';

/** What the category holds goes to the heir, or out of the portfolio. */
export type DeletionMode = 'move' | 'drop';

/** An account's operations are sorted into the categories with all their past, so the heir has always been in the deleted one's place. */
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
    // False, not absent: some names are taken for hand-valued when a diary says nothing.
    if (heir.manual) heir.manual = false;
  }
  doc.categories = doc.categories.filter(({ name }) => name !== gone.name);
  if (doc.settings.kpiCat === gone.name) doc.settings.kpiCat = null;
  delete doc.subPlans[gone.name];
  // Old reports that say its name mean this one, and none that was called so before.
  delete doc.catAlias[gone.name];
  if (isAccount(doc)) reassignCategoryHistory(doc, gone.name, gone.heir);
  else (doc.formerCats ??= []).push(gone);
}

/** The heir takes the category's assets as its own, and its role as the fund, in either mode. */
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
