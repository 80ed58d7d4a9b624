/** Finds the category for an operation. */
import { catAlias } from '../../diary/document/categories';
import { isOutgoingType } from '../../diary/ledger/operations';
import type { Operation } from '../../diary/types';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { isPositiveAmount, findAsset, type OperationDraft, type OperationContext, hasCategory, heldIn } from './draft';

/** Returns the asset's own category, or the cash fund. */
function homeCat(ground: OperationContext, id: string | null | undefined): string {
  const cat = findAsset(ground, id)?.cat;
  return cat && hasCategory(ground, cat) ? cat : ground.fund;
}

/** Returns the categories that held the asset before the operation. */
export function findHoldingCategories({ cats, before }: OperationContext, id: string | null | undefined): string[] {
  return cats.filter((name) => heldIn(before, id, name) > UNIT_EPSILON);
}

export function richestCat(ground: OperationContext, id: string | null | undefined): string | null {
  const units = (cat: string): number => heldIn(ground.before, id, cat);
  return findHoldingCategories(ground, id).reduce<string | null>(
    (best, cat) => (best === null || units(cat) > units(best) ? cat : best),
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
export function findSuccessorCategory(ground: OperationContext, cat: string): string {
  const { doc, fresh, edited } = ground;
  const isThere = (name: string): boolean => hasCategory(ground, name) || fresh.includes(name);
  if (isThere(cat)) return cat;
  let name = catAlias(doc, cat);
  for (const gone of doc.formerCats ?? []) {
    const isMeant = gone.name === name && !isThere(name);
    if (isMeant && (!edited || !isLater(edited.stored, gone))) name = gone.heir;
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

function holdsEnough({ before }: OperationContext, id: string | undefined, cat: string, units: number): boolean {
  const there = heldIn(before, id, cat);
  return there > UNIT_EPSILON && there >= units - 1e-9;
}

/**
 * Returns the category from which units are taken: the asset's own one if it has enough, or else the one with most
 * units.
 */
export function findSellingCategory(ground: OperationContext, id: string | undefined, units: number): string {
  const home = homeCat(ground, id);
  if (holdsEnough(ground, id, home, units)) return home;
  const richest = richestCat(ground, id);
  return richest && heldIn(ground.before, id, richest) > heldIn(ground.before, id, home) + UNIT_EPSILON
    ? richest
    : home;
}

/** Returns the category of an operation for which the user has selected none. */
export function autoCat(ground: OperationContext, draft: OperationDraft): string {
  const { asset, type } = draft;
  if (!isOutgoingType(type)) return homeCat(ground, asset);
  const units = isPositiveAmount(draft.qty) ? draft.qty : 0;
  const moved = movedTo(ground, draft);
  return moved && holdsEnough(ground, asset, moved, units) ? moved : findSellingCategory(ground, asset, units);
}
