/**
 * Merges deletions of categories. A deletion consists of a record in `formerCats` and the operations of the same
 * moment, which emptied the category.
 */
import { pickCategoryColor } from '../../diary/document/categories';
import { CATEGORY_FIELDS } from '../../diary/document/operation-fields';
import type { Category } from '../../diary/types';
import { arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { same } from './canonical-json';
import { type UnknownRecord, omitKeys } from './backup-data';
import { createCategoryNameLookup } from './references';

const listed = (doc: UnknownRecord, key: string): UnknownRecord[] => arrayOrEmpty(doc[key]).map(recordOrEmpty);
const named = (doc: UnknownRecord, key: string, name: unknown): UnknownRecord[] =>
  listed(doc, key).filter((one) => one['name'] === name);

function byMoment(a: UnknownRecord, b: UnknownRecord): number {
  return String(a['d']).localeCompare(String(b['d'])) || Number(a['t']) - Number(b['t']);
}

function withoutDeletion(
  merged: UnknownRecord,
  side: UnknownRecord,
  undone: UnknownRecord,
  kept: UnknownRecord,
): UnknownRecord {
  const its = new Set(listed(side, 'ops').flatMap((op) => (byMoment(op, undone) === 0 ? [op['id']] : [])));
  const isUndone = (gone: UnknownRecord): boolean =>
    gone['name'] === undone['name'] && byMoment(gone, undone) === 0 && byMoment(gone, kept) !== 0;
  return {
    ...merged,
    ops: listed(merged, 'ops').filter((op) => !its.has(op['id'])),
    formerCats: listed(merged, 'formerCats').filter((gone) => !isUndone(gone)),
  };
}

/**
 * If both sides deleted a category, its money would be moved twice. Only the later deletion stays, because it includes
 * the operations of both sides.
 */
export function dropDuplicateDeletions(
  merged: UnknownRecord,
  base: UnknownRecord,
  local: UnknownRecord,
  remote: UnknownRecord,
): UnknownRecord {
  let result = merged;
  for (const { name } of listed(base, 'categories')) {
    const known = named(base, 'formerCats', name).length;
    const [here, there] = [local, remote].map((side) => named(side, 'formerCats', name)[known]);
    if (!here || !there || same(here, there)) continue;
    result =
      byMoment(here, there) < 0
        ? withoutDeletion(result, local, here, there)
        : withoutDeletion(result, remote, there, here);
  }
  return result;
}

/** Returns for each category the last moment at which something may have been put into it. */
function lastUses(doc: UnknownRecord, nameOf: (name: string) => string): Map<string, UnknownRecord> {
  const last = new Map<string, UnknownRecord>();
  const note = (given: unknown, moment: UnknownRecord): void => {
    const name = nameOf(String(given ?? ''));
    const known = last.get(name);
    if (!known || byMoment(moment, known) > 0) last.set(name, moment);
  };
  for (const op of listed(doc, 'ops')) {
    // Units that are moved out of a category leave nothing there, but an amount of money may leave a debt.
    for (const key of CATEGORY_FIELDS) if (key !== 'fromCat' || !op['asset']) note(op[key], op);
  }
  for (const gone of listed(doc, 'formerCats')) note(gone['heir'], gone);
  const baseline = recordOrEmpty(doc['baseline']);
  for (const name of Object.keys(recordOrEmpty(baseline['alloc']))) note(name, baseline);
  // Income of an asset can be added to its category at any time.
  for (const { cat } of listed(doc, 'assets')) note(cat, { d: '9999-12-31' });
  return last;
}

/** Returns the categories that one side has or has deleted, but the merged diary lacks, by their current names. */
function lostCategories(merged: UnknownRecord, sides: readonly UnknownRecord[]): Map<string, UnknownRecord> {
  const nameNow = createCategoryNameLookup(merged);
  const lost = new Map<string, UnknownRecord>();
  const color = pickCategoryColor(listed(merged, 'categories') as unknown as Category[]);
  const deleted = sides.flatMap((side) => listed(side, 'formerCats')).map(({ name }) => ({ name, plan: 0, color }));
  for (const one of [...deleted, ...sides.flatMap((side) => listed(side, 'categories'))]) {
    const name = nameNow(String(one['name'])) ?? String(one['name']);
    if (named(merged, 'categories', name).length === 0) lost.set(name, { ...one, name });
  }
  return lost;
}

/**
 * Restores categories that are still used. One side may have deleted a category that the other side used afterwards, or
 * may have restored an older file without it. Categories unknown to both sides are added when the diary opens.
 */
export function restoreUsedCategories(
  merged: UnknownRecord,
  local: UnknownRecord,
  remote: UnknownRecord,
): UnknownRecord {
  const lost = lostCategories(merged, [remote, local]);
  if (lost.size === 0) return merged;
  const [nameNow, nameThen] = [merged, { ...merged, categories: [...lost.values()] }].map(createCategoryNameLookup);
  const uses = lastUses(merged, (name) => nameNow?.(name) ?? nameThen?.(name) ?? name);
  const deletions = new Map(listed(merged, 'formerCats').map((gone) => [gone['name'], gone]));
  const used = [...lost].filter(([name]) => {
    const [use, gone] = [uses.get(name), deletions.get(name)];
    return use && (!gone || byMoment(use, gone) > 0);
  });
  // The category that replaced a deleted cash fund is the cash fund now.
  const back = used.map(([, one]) => omitKeys(one, ['fund']));
  return back.length > 0 ? { ...merged, categories: [...arrayOrEmpty(merged['categories']), ...back] } : merged;
}
