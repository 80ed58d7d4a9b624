/**
 * Merges deletions of categories. A deletion consists of a record in `formerCats` and the operations of the same
 * moment, which emptied the category.
 */
import { pickCategoryColor } from '../../diary/document/categories';
import { CATEGORY_FIELDS } from '../../diary/document/operation-fields';
import type { Category } from '../../diary/types';
import { arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { isEqualCanonicalJson } from './canonical-json';
import { type UnknownRecord, omitKeys } from './backup-data';
import { createCurrentCategoryNameLookup } from './restore-references';

const listRecords = (diary: UnknownRecord, key: string): UnknownRecord[] => arrayOrEmpty(diary[key]).map(recordOrEmpty);
const findRecordsByName = (diary: UnknownRecord, key: string, name: unknown): UnknownRecord[] =>
  listRecords(diary, key).filter((one) => one['name'] === name);

/** Lists the deletions of categories. The records of assets that only left a category aren't deletions. */
const listDeletions = (diary: UnknownRecord): UnknownRecord[] =>
  listRecords(diary, 'formerCats').filter(({ name, heir }) => heir !== name);
const findDeletions = (diary: UnknownRecord, categoryName: unknown): UnknownRecord[] =>
  listDeletions(diary).filter(({ name }) => name === categoryName);

function compareMoments(a: UnknownRecord, b: UnknownRecord): number {
  return String(a['d']).localeCompare(String(b['d'])) || Number(a['t']) - Number(b['t']);
}

function undoDeletion(
  merged: UnknownRecord,
  side: UnknownRecord,
  undoneDeletion: UnknownRecord,
  keptDeletion: UnknownRecord,
): UnknownRecord {
  const deletionOpIds = new Set(
    listRecords(side, 'ops').flatMap((op) => (compareMoments(op, undoneDeletion) === 0 ? [op['id']] : [])),
  );
  const isUndone = (deletion: UnknownRecord): boolean =>
    deletion['name'] === undoneDeletion['name'] &&
    compareMoments(deletion, undoneDeletion) === 0 &&
    compareMoments(deletion, keptDeletion) !== 0;
  return {
    ...merged,
    ops: listRecords(merged, 'ops').filter((op) => !deletionOpIds.has(op['id'])),
    formerCats: listRecords(merged, 'formerCats').filter((deletion) => !isUndone(deletion)),
  };
}

/**
 * If both devices have deleted the same category, undoes the earlier deletion. Otherwise the category's money would be
 * moved out twice.
 */
export function undoDuplicateCategoryDeletions(
  merged: UnknownRecord,
  base: UnknownRecord,
  local: UnknownRecord,
  remote: UnknownRecord,
): UnknownRecord {
  let result = merged;
  for (const { name } of listRecords(base, 'categories')) {
    const knownDeletions = findDeletions(base, name).length;
    const [localDeletion, remoteDeletion] = [local, remote].map((side) => findDeletions(side, name)[knownDeletions]);
    if (!localDeletion || !remoteDeletion || isEqualCanonicalJson(localDeletion, remoteDeletion)) continue;
    result =
      compareMoments(localDeletion, remoteDeletion) < 0
        ? undoDeletion(result, local, localDeletion, remoteDeletion)
        : undoDeletion(result, remote, remoteDeletion, localDeletion);
  }
  return result;
}

/** Returns for each category the last moment at which something may have been put into it. */
function findLastUses(diary: UnknownRecord, nameOf: (name: string) => string): Map<string, UnknownRecord> {
  const last = new Map<string, UnknownRecord>();
  const note = (given: unknown, moment: UnknownRecord): void => {
    const name = nameOf(String(given ?? ''));
    const known = last.get(name);
    if (!known || compareMoments(moment, known) > 0) last.set(name, moment);
  };
  for (const op of listRecords(diary, 'ops')) {
    // A category from which money was moved counts as used, because it may have a debt since. Moving units out leaves
    // nothing behind, so that doesn't count.
    for (const key of CATEGORY_FIELDS) if (key !== 'fromCat' || !op['asset']) note(op[key], op);
  }
  for (const deletion of listDeletions(diary)) note(deletion['heir'], deletion);
  const baseline = recordOrEmpty(diary['baseline']);
  for (const name of Object.keys(recordOrEmpty(baseline['alloc']))) note(name, baseline);
  // Income of an asset can be added to its category at any time, so this category counts as used after any deletion.
  for (const { cat } of listRecords(diary, 'assets')) note(cat, { d: '9999-12-31' });
  return last;
}

/**
 * Returns the categories that are missing from the merged diary, but are in the category list or the list of deleted
 * categories of at least one side. The keys are the categories' current names, after any renaming.
 */
function findMissingCategories(merged: UnknownRecord, sides: readonly UnknownRecord[]): Map<string, UnknownRecord> {
  const getCurrentName = createCurrentCategoryNameLookup(merged);
  const missing = new Map<string, UnknownRecord>();
  const color = pickCategoryColor(listRecords(merged, 'categories') as unknown as Category[]);
  const deleted = sides
    .flatMap((side) => listRecords(side, 'formerCats'))
    .map(({ name }) => ({ name, plan: 0, color }));
  for (const one of [...deleted, ...sides.flatMap((side) => listRecords(side, 'categories'))]) {
    const name = getCurrentName(String(one['name'])) ?? String(one['name']);
    if (findRecordsByName(merged, 'categories', name).length === 0) missing.set(name, { ...one, name });
  }
  return missing;
}

/**
 * Restores categories that are still used. One side may have deleted a category that the other side used afterwards, or
 * may have restored an older file without it. A used category that neither side lists is added later, when the diary
 * opens.
 */
export function restoreDeletedCategoriesInUse(
  merged: UnknownRecord,
  local: UnknownRecord,
  remote: UnknownRecord,
): UnknownRecord {
  const missing = findMissingCategories(merged, [remote, local]);
  if (missing.size === 0) return merged;
  const [getCurrentName, getMissingName] = [merged, { ...merged, categories: [...missing.values()] }].map(
    createCurrentCategoryNameLookup,
  );
  const uses = findLastUses(merged, (name) => getCurrentName?.(name) ?? getMissingName?.(name) ?? name);
  const deletions = new Map(listDeletions(merged).map((deletion) => [deletion['name'], deletion]));
  const used = [...missing].filter(([name]) => {
    const [use, deletion] = [uses.get(name), deletions.get(name)];
    return use && (!deletion || compareMoments(use, deletion) > 0);
  });
  // When a cash fund is deleted, another category becomes the cash fund. A restored category therefore isn't the cash
  // fund any more.
  const restored = used.map(([, one]) => omitKeys(one, ['fund']));
  return restored.length > 0 ? { ...merged, categories: [...arrayOrEmpty(merged['categories']), ...restored] } : merged;
}
