/**
 * Chooses the category that the form of an operation selects by default, and replaces categories that were renamed or
 * deleted.
 */
import { getCurrentCategoryName } from '../../diary/document/categories';
import { isOutgoingOperationType } from '../../diary/ledger/operations';
import type { Operation } from '../../diary/types';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import {
  isPositiveAmount,
  findAsset,
  type OperationDraft,
  type OperationContext,
  hasCategory,
  getUnitsInLedger,
} from './operation-draft';

/**
 * Returns the asset's own category if this category existed at the time of the operation, and otherwise the cash fund.
 */
function getCategoryOfAsset(context: OperationContext, assetId: string | null | undefined): string {
  const category = findAsset(context, assetId)?.cat;
  return category && hasCategory(context, category) ? category : context.fund;
}

/** Returns the categories that held the asset before the operation. */
export function findCategoriesHoldingAsset(
  { cats, before }: OperationContext,
  assetId: string | null | undefined,
): string[] {
  return cats.filter((name) => getUnitsInLedger(before, assetId, name) > UNIT_EPSILON);
}

function findCategoryHoldingMostOfAsset(context: OperationContext, assetId: string | null | undefined): string | null {
  const units = (category: string): number => getUnitsInLedger(context.before, assetId, category);
  return findCategoriesHoldingAsset(context, assetId).reduce<string | null>(
    (best, category) => (best === null || units(category) > units(best) ? category : best),
    null,
  );
}

function isLaterOperation(a: Pick<Operation, 'd' | 't'>, b: Pick<Operation, 'd' | 't'>): boolean {
  return a.d === b.d ? (a.t || 0) > (b.t || 0) : a.d > b.d;
}

/**
 * Returns `category` if it exists at the time of the operation. Otherwise returns its new name if it was renamed, or
 * its replacement if it was deleted before the operation. If the edited operation was already stored with a time after
 * the deletion, the deleted category's name stays.
 */
export function resolveRenamedOrDeletedCategory(context: OperationContext, category: string): string {
  const { doc, fresh, edited } = context;
  const isThere = (name: string): boolean => hasCategory(context, name) || fresh.includes(name);
  if (isThere(category)) return category;
  let name = getCurrentCategoryName(doc, category);
  for (const deletedCategory of doc.formerCats ?? []) {
    const isReplaced = deletedCategory.name === name && !isThere(name);
    if (isReplaced && (!edited || !isLaterOperation(edited.stored, deletedCategory))) name = deletedCategory.heir;
  }
  return name;
}

/** The category to which the asset was last moved before the operation. */
function findLastMoveTarget({ doc, at, edited }: OperationContext, { asset, d }: OperationDraft): string | undefined {
  let last: Operation | null = null;
  for (const op of doc.ops) {
    if (op.type !== 'realloc' || op.asset !== asset || !op.toCat || op.id === edited?.stored.id) continue;
    if (!isLaterOperation(op, { d, t: at }) && (!last || !isLaterOperation(last, op))) last = op;
  }
  return last?.toCat;
}

function hasEnoughUnits(
  { before }: OperationContext,
  assetId: string | undefined,
  category: string,
  units: number,
): boolean {
  const heldUnits = getUnitsInLedger(before, assetId, category);
  return heldUnits > UNIT_EPSILON && heldUnits >= units - 1e-9;
}

/**
 * Returns the category from which units are taken: the asset's own one if it has enough, or else the one with most
 * units.
 */
export function findCategoryToTakeUnitsFrom(
  context: OperationContext,
  assetId: string | undefined,
  units: number,
): string {
  const ownCategory = getCategoryOfAsset(context, assetId);
  if (hasEnoughUnits(context, assetId, ownCategory, units)) return ownCategory;
  const categoryWithMost = findCategoryHoldingMostOfAsset(context, assetId);
  return categoryWithMost &&
    getUnitsInLedger(context.before, assetId, categoryWithMost) >
      getUnitsInLedger(context.before, assetId, ownCategory) + UNIT_EPSILON
    ? categoryWithMost
    : ownCategory;
}

/**
 * Returns the category that the form selects by default. For incoming units this is the asset's own category. Outgoing
 * units come from the category to which the asset was last moved, if it has enough of them, and otherwise from the
 * result of `findCategoryToTakeUnitsFrom`.
 */
export function findDefaultCategory(context: OperationContext, draft: OperationDraft): string {
  const { asset, type } = draft;
  if (!isOutgoingOperationType(type)) return getCategoryOfAsset(context, asset);
  const units = isPositiveAmount(draft.qty) ? draft.qty : 0;
  const moveTarget = findLastMoveTarget(context, draft);
  return moveTarget && hasEnoughUnits(context, asset, moveTarget, units)
    ? moveTarget
    : findCategoryToTakeUnitsFrom(context, asset, units);
}
