/** Several categories get new names at once: two may swap theirs, and one may take the name that another gives up. */
import { renameCategory } from '../../diary/document/categories';
import { engine } from '../../diary/engine';
import type { Diary } from '../../diary/types';
import { T } from '../../foundation/i18n';

export type CategoryRename = readonly [from: string, to: string];

/** Begins the name that a category bears between the two passes: nobody can type it. */
const PASSING = '\u0001';

/** The diary's own name of a category that is shown by this one: two that look the same would be told apart by nobody. */
export function toStoredCategoryName(shown: string): string {
  const categories = engine.get()?.categories ?? [];
  return categories.find(({ name }) => name === shown || T(name) === shown)?.name ?? shown;
}

/** A built-in name that is left as it was shown stays in its own language. */
export function resolveCategoryLabel(label: string, stored?: string | null): string {
  const typed = label.trim();
  return stored && typed === T(stored) ? stored : toStoredCategoryName(typed);
}

/**
 * Answers the name that two categories would share, and then changes nothing; null when all are renamed.
 * The rebuild is the caller's.
 */
export function renameCategories(doc: Diary, renames: readonly CategoryRename[]): string | null {
  const known = new Set(doc.categories.map(({ name }) => name));
  const changing = new Map(renames.filter(([from, to]) => from !== to && to.trim() && known.has(from)));
  const names = doc.categories.map(({ name }) => changing.get(name)?.trim() ?? name);
  const taken = names.find((name, place) => names.indexOf(name) !== place);
  if (taken !== undefined) return taken;

  const steps = [...changing].map(([from, to], place) => ({ from, passing: `${PASSING}${place}`, to }));
  for (const { from, passing } of steps) renameCategory(doc, from, passing);
  for (const { passing, to } of steps) {
    renameCategory(doc, passing, to);
    delete doc.catAlias[passing];
  }
  return null;
}
