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
const TEMPORARY_PREFIX = '\u0001';

/**
 * Returns the stored name of the category that is displayed under this name. If there is no such category, the name
 * itself is returned.
 */
export function findStoredCategoryName(displayedName: string): string {
  const categories = engine.get()?.categories ?? [];
  return categories.find(({ name }) => name === displayedName || T(name) === displayedName)?.name ?? displayedName;
}

/**
 * Returns the name to store for a category name that the user has typed. If the user left the translated name of a
 * built-in category unchanged, the stored name stays the same.
 */
export function convertTypedToStoredCategoryName(typedName: string, previousName?: string | null): string {
  const trimmedName = typedName.trim();
  return previousName && trimmedName === T(previousName) ? previousName : findStoredCategoryName(trimmedName);
}

/**
 * Renames the categories and returns null. If two categories would get the same name, nothing is renamed, and that name
 * is returned. The caller must recompute the diary afterwards.
 */
export function renameCategoriesOrGetDuplicate(diary: Diary, renames: readonly CategoryRename[]): string | null {
  const known = new Set(diary.categories.map(({ name }) => name));
  const changedNames = new Map(renames.filter(([from, to]) => from !== to && to.trim() && known.has(from)));
  const names = diary.categories.map(({ name }) => changedNames.get(name)?.trim() ?? name);
  const duplicateName = names.find((name, index) => names.indexOf(name) !== index);
  if (duplicateName !== undefined) return duplicateName;

  const steps = [...changedNames].map(([from, to], index) => ({ from, passing: `${TEMPORARY_PREFIX}${index}`, to }));
  for (const { from, passing: temporaryName } of steps) renameCategory(diary, from, temporaryName);
  for (const { passing: temporaryName, to } of steps) {
    renameCategory(diary, temporaryName, to);
    delete diary.catAlias[temporaryName];
  }
  return null;
}
