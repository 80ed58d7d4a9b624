import { engine } from '../diary/engine';
import type { Op } from '../diary/types';
import { isBuiltin } from './built-in';
import { above, assetOf, DUST, type Draft, type Ground, hasCategory, heldIn, takesOut } from './draft';

/** The category that an asset belongs to by itself, else the fund. */
export function homeCat(ground: Ground, id: string | null | undefined): string {
  const cat = assetOf(ground, id)?.cat;
  return cat && hasCategory(ground, cat) ? cat : ground.fund;
}

/** The categories that held an asset before the operation. */
export function holders({ doc, before }: Ground, id: string | null | undefined): string[] {
  return doc.categories.map(({ name }) => name).filter((name) => heldIn(before, id, name) > DUST);
}

export function richestCat(ground: Ground, id: string | null | undefined): string | null {
  const units = (cat: string): number => heldIn(ground.before, id, cat);
  return holders(ground, id).reduce<string | null>((best, cat) => (best === null || units(cat) > units(best) ? cat : best), null);
}

function isLater(a: Pick<Op, 'd' | 't'>, b: Pick<Op, 'd' | 't'>): boolean {
  return a.d === b.d ? (a.t || 0) > (b.t || 0) : a.d > b.d;
}

/** Where the same asset was moved last before the operation. */
function movedTo({ doc, at, edited }: Ground, { asset, d }: Draft): string | undefined {
  let last: Op | null = null;
  for (const op of doc.ops) {
    if (op.type !== 'realloc' || op.asset !== asset || !op.toCat || op.id === edited?.stored.id) continue;
    if (!isLater(op, { d, t: at }) && (!last || !isLater(last, op))) last = op;
  }
  return last?.toCat;
}

/** The category in which an operation happens when the user names none. */
export function autoCat(ground: Ground, draft: Draft): string {
  const { asset, type } = draft;
  const home = homeCat(ground, asset);
  if (!asset || isBuiltin(asset) || !takesOut(type)) return home;

  const units = above(draft.qty) ? draft.qty : 0;
  const holds = (cat: string): number => heldIn(ground.before, asset, cat);
  const moved = movedTo(ground, draft);
  if (moved && holds(moved) >= Math.max(units, DUST) - 1e-9) return moved;
  if (holds(home) > DUST && holds(home) >= units - 1e-9) return home;
  const richest = richestCat(ground, asset);
  return richest && holds(richest) > holds(home) + DUST ? richest : home;
}

/** What a category holds now. */
export function heldNow(cat: string): { id: string; q: number }[] {
  const units = Object.entries(engine.allocNow()[cat]?.a ?? {});
  return units.filter(([, q]) => q > DUST).map(([id, q]) => ({ id, q }));
}
