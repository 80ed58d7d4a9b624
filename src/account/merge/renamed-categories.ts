/**
 * Before a merge, gives each renamed category the same name in the last common copy, in this device's document and in
 * the other side's. Otherwise a rename would count as an edit of every record that contains the category's name.
 */
import { findCategory, renameCategory, reassignCategoryHistory } from '../../diary/document/categories';
import { copyWithoutPrototype } from '../../diary/opening/document-shape';
import type { Diary } from '../../diary/types';
import { deepCopy } from '../../foundation/helpers';
import { arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { type UnknownRecord } from './backup-data';
import { getTimestamp } from './alert-history';
import { createCurrentCategoryNameLookup } from './restore-references';
import { createItemKeyGetter } from './merge-rules';

type DocumentVersions = [base: UnknownRecord, local: UnknownRecord, remote: UnknownRecord];

interface CategoryRename {
  /** The category's name in the last common copy, on this device and on the other side. */
  from: [string, string, string];
  to: string;
}

const getName = createItemKeyGetter('name');

/**
 * Returns a function that finds a category's name on one side of the merge by its name in the last common copy. A
 * category that was already deleted in that copy is found by the time of its deletion. Its name may have changed since,
 * because a deleted category is renamed when a new one takes its name.
 */
function createNameLookupForSide(side: UnknownRecord, base: UnknownRecord): (baseName: string) => string | undefined {
  const current = createCurrentCategoryNameLookup(side);
  const deletions = new Map(arrayOrEmpty(side['formerCats']).map((gone) => [getTimestamp(gone), getName(gone)]));
  const deleted = new Map(
    arrayOrEmpty(base['formerCats']).map((gone) => [getName(gone), deletions.get(getTimestamp(gone))]),
  );
  for (const one of arrayOrEmpty(base['categories'])) deleted.delete(getName(one));
  return (baseName) => deleted.get(baseName) ?? current(baseName);
}

/**
 * Finds the categories that were renamed since the last common copy. If both sides renamed a category, this device's
 * name wins.
 */
function findCategoryRenames([base, local, remote]: DocumentVersions): CategoryRename[] {
  const getNameInBase = createCurrentCategoryNameLookup(base);
  const sides = [local, remote].map((side) => createNameLookupForSide(side, base));
  // Deleted categories come first, because another category may have taken a deleted one's name.
  const known = new Set([...arrayOrEmpty(base['formerCats']), ...arrayOrEmpty(base['categories'])].map(getName));
  return [...known].flatMap((baseName = '') => {
    const [here = baseName, there = baseName] = sides.map((getNameOnSide) => {
      const name = getNameOnSide(baseName) ?? baseName;
      // If the name belonged to another category in the last common copy and still does on this side, this category
      // doesn't count as renamed.
      return getNameInBase(name) === name && getNameOnSide(name) === name ? baseName : name;
    });
    const to = here === baseName ? there : here;
    return to === baseName ? [] : [{ from: [baseName, here, there], to }];
  });
}

function copyDocument(doc: UnknownRecord): UnknownRecord {
  const copy = deepCopy(doc);
  copy['catAlias'] = copyWithoutPrototype(recordOrEmpty(copy['catAlias']));
  return copy;
}

function renameInDocument(doc: Diary, from: string, to: string): void {
  // If the category was deleted in this document, only old entries contain its name.
  if (!renameCategory(doc, from, to)) reassignCategoryHistory(doc, from, to);
}

/**
 * Applies the renames of categories to the last common copy and to both sides' documents, so that a renamed category
 * has the same name in all three. If one side has meanwhile created another category with the new name, the two are
 * merged into one. A rename is skipped in two cases: the side that created the other category has deleted the renamed
 * one, or the last common copy already had another category with the new name. The given documents stay unchanged.
 */
export function applyCategoryRenamesToAllVersions(versions: DocumentVersions): DocumentVersions {
  const renames = findCategoryRenames(versions);
  const docs = versions.map((doc, side) =>
    renames.some(({ from, to }) => from[side] !== to) ? copyDocument(doc) : doc,
  ) as unknown as Diary[];
  for (const { from, to } of renames) {
    const outdated = docs.flatMap((doc, side) => (from[side] === to ? [] : { doc, name: from[side] ?? '' }));
    // The rename is skipped if another category has the new name in the last common copy, or on a side that has deleted
    // the renamed category.
    if (outdated.some(({ doc, name }) => findCategory(doc, to) && (doc === docs[0] || !findCategory(doc, name))))
      continue;
    for (const { doc, name } of outdated) {
      // A category created there under the new name is treated as the renamed one, whose target share and role are
      // kept.
      doc.categories = doc.categories.filter((one) => one.name !== to);
      renameInDocument(doc, name, to);
    }
  }
  return docs as unknown as DocumentVersions;
}
