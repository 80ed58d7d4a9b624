import { catAlias } from '../../diary/document/categories';
import { isOutgoingType } from '../../diary/ledger/operations';
import type { Operation } from '../../diary/types';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { isPositiveAmount, findAsset, type OperationDraft, type OperationContext, hasCategory, heldIn } from './draft';

/** The category that an asset belongs to by itself, else the fund. */
function homeCat(ground: OperationContext, id: string | null | undefined): string {
  const cat = findAsset(ground, id)?.cat;
  return cat && hasCategory(ground, cat) ? cat : ground.fund;
}

/** The categories that held an asset before the operation. */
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
 * What became of a category that isn't there at the operation's moment: else the units would lie in none. It has got another
 * name since the form was opened, or the operation was dated past its deletion, and happens in that of the heir.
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

/** Where the same asset was moved last before the operation. */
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

/** Where so many units of an asset are taken from: its own category when that has them, else the one with most. */
export function findSellingCategory(ground: OperationContext, id: string | undefined, units: number): string {
  const home = homeCat(ground, id);
  if (holdsEnough(ground, id, home, units)) return home;
  const richest = richestCat(ground, id);
  return richest && heldIn(ground.before, id, richest) > heldIn(ground.before, id, home) + UNIT_EPSILON
    ? richest
    : home;
}

/** The category in which an operation happens when the user names none. */
export function autoCat(ground: OperationContext, draft: OperationDraft): string {
  const { asset, type } = draft;
  if (!isOutgoingType(type)) return homeCat(ground, asset);
  const units = isPositiveAmount(draft.qty) ? draft.qty : 0;
  const moved = movedTo(ground, draft);
  return moved && holdsEnough(ground, asset, moved, units) ? moved : findSellingCategory(ground, asset, units);
}
