/**
 * Renames several categories at once. Two categories can swap their names, and one can take the name that another gives
 * up.
 */
import { renameCategory } from '../../diary/document/categories';
import { engine } from '../../diary/engine';
import type { Diary } from '../../diary/types';
import { T } from '../../foundation/i18n';

export type CategoryRename = readonly [from: string, to: string];

/**
 * The prefix of a temporary name, which a category has between the two steps of renaming. Users can't type this
 * character.
 */
const PASSING = '\u0001';

/**
 * Returns the stored name of the category that is displayed under this name, because two categories must not look the
 * same.
 */
export function toStoredCategoryName(shown: string): string {
  const categories = engine.get()?.categories ?? [];
  return categories.find(({ name }) => name === shown || T(name) === shown)?.name ?? shown;
}

/**
 * Returns the stored name for what the user has typed. A translated built-in name that wasn't changed stays as it is
 * stored.
 */
export function resolveCategoryLabel(label: string, stored?: string | null): string {
  const typed = label.trim();
  return stored && typed === T(stored) ? stored : toStoredCategoryName(typed);
}

/**
 * Returns a name that two categories would share, and then changes nothing. Returns null when all are renamed.
 * The caller computes the diary again.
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
