/** Finds the category for an operation. */
import { catAlias } from '../../diary/document/categories';
import { isOutgoingType } from '../../diary/ledger/operations';
import type { Operation } from '../../diary/types';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { isPositiveAmount, findAsset, type OperationDraft, type OperationContext, hasCategory, heldIn } from './draft';

/** Returns the asset's own category, or the cash fund. */
function homeCat(context: OperationContext, assetId: string | null | undefined): string {
  const category = findAsset(context, assetId)?.cat;
  return category && hasCategory(context, category) ? category : context.fund;
}

/** Returns the categories that held the asset before the operation. */
export function findHoldingCategories(
  { cats, before }: OperationContext,
  assetId: string | null | undefined,
): string[] {
  return cats.filter((name) => heldIn(before, assetId, name) > UNIT_EPSILON);
}

export function richestCat(context: OperationContext, assetId: string | null | undefined): string | null {
  const units = (category: string): number => heldIn(context.before, assetId, category);
  return findHoldingCategories(context, assetId).reduce<string | null>(
    (best, category) => (best === null || units(category) > units(best) ? category : best),
    null,
  );
}

function isLater(a: Pick<Operation, 'd' | 't'>, b: Pick<Operation, 'd' | 't'>): boolean {
  return a.d === b.d ? (a.t || 0) > (b.t || 0) : a.d > b.d;
}

/**
 * Returns the category to use in place of one that doesn't exist at the time of the operation. It may have been renamed
 * since the form was opened, or the operation may be dated after its deletion; then its successor is used.
 */
export function findSuccessorCategory(context: OperationContext, category: string): string {
  const { doc, fresh, edited } = context;
  const isThere = (name: string): boolean => hasCategory(context, name) || fresh.includes(name);
  if (isThere(category)) return category;
  let name = catAlias(doc, category);
  for (const deletedCategory of doc.formerCats ?? []) {
    const isReplaced = deletedCategory.name === name && !isThere(name);
    if (isReplaced && (!edited || !isLater(edited.stored, deletedCategory))) name = deletedCategory.heir;
  }
  return name;
}

/** The category to which the asset was last moved before the operation. */
function movedTo({ doc, at, edited }: OperationContext, { asset, d }: OperationDraft): string | undefined {
  let last: Operation | null = null;
  for (const op of doc.ops) {
    if (op.type !== 'realloc' || op.asset !== asset || !op.toCat || op.id === edited?.stored.id) continue;
    if (!isLater(op, { d, t: at }) && (!last || !isLater(last, op))) last = op;
  }
  return last?.toCat;
}

function holdsEnough(
  { before }: OperationContext,
  assetId: string | undefined,
  category: string,
  units: number,
): boolean {
  const heldUnits = heldIn(before, assetId, category);
  return heldUnits > UNIT_EPSILON && heldUnits >= units - 1e-9;
}

/**
 * Returns the category from which units are taken: the asset's own one if it has enough, or else the one with most
 * units.
 */
export function findSellingCategory(context: OperationContext, assetId: string | undefined, units: number): string {
  const ownCategory = homeCat(context, assetId);
  if (holdsEnough(context, assetId, ownCategory, units)) return ownCategory;
  const categoryWithMost = richestCat(context, assetId);
  return categoryWithMost &&
    heldIn(context.before, assetId, categoryWithMost) > heldIn(context.before, assetId, ownCategory) + UNIT_EPSILON
    ? categoryWithMost
    : ownCategory;
}

/** Returns the category of an operation for which the user has selected none. */
export function autoCat(context: OperationContext, draft: OperationDraft): string {
  const { asset, type } = draft;
  if (!isOutgoingType(type)) return homeCat(context, asset);
  const units = isPositiveAmount(draft.qty) ? draft.qty : 0;
  const moveTarget = movedTo(context, draft);
  return moveTarget && holdsEnough(context, asset, moveTarget, units)
    ? moveTarget
    : findSellingCategory(context, asset, units);
}
