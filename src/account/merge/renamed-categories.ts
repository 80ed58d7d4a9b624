/**
 * A category's new name is written into every record that names it. Told apart from what the person did to those records,
 * it neither outdoes the other side's edits nor brings back what that side deleted.
 */
import { category, renameCategory, reassignCategoryHistory } from '../../diary/document/categories';
import { bare } from '../../diary/opening/document-shape';
import type { Diary } from '../../diary/types';
import { deepCopy } from '../../foundation/helpers';
import { arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { type UnknownRecord } from './backup-data';
import { momentOf } from './alert-history';
import { createCategoryNameLookup } from './references';
import { field } from './merge-rules';

type Sides = [base: UnknownRecord, local: UnknownRecord, remote: UnknownRecord];

interface Renaming {
  /** What the base, this device and the other side call it. */
  from: [string, string, string];
  to: string;
}

const nameOf = field('name');

/** Answers what a side calls a category of the base. A deleted one may have given up its name there: its moment tells it apart. */
function namesIn(side: UnknownRecord, base: UnknownRecord): (former: string) => string | undefined {
  const current = createCategoryNameLookup(side);
  const deletions = new Map(arrayOrEmpty(side['formerCats']).map((gone) => [momentOf(gone), nameOf(gone)]));
  const deleted = new Map(
    arrayOrEmpty(base['formerCats']).map((gone) => [nameOf(gone), deletions.get(momentOf(gone))]),
  );
  for (const one of arrayOrEmpty(base['categories'])) deleted.delete(nameOf(one));
  return (former) => deleted.get(former) ?? current(former);
}

/** Named anew on both sides, it bears this device's name. */
function renamings([base, local, remote]: Sides): Renaming[] {
  const inBase = createCategoryNameLookup(base);
  const sides = [local, remote].map((side) => namesIn(side, base));
  // A deleted category gets the new name too, in every record of its past, before another one takes its own.
  const known = new Set([...arrayOrEmpty(base['formerCats']), ...arrayOrEmpty(base['categories'])].map(nameOf));
  return [...known].flatMap((former = '') => {
    const [here = former, there = former] = sides.map((nameIn) => {
      const name = nameIn(former) ?? former;
      // Another one of the base is still called so there.
      return inBase(name) === name && nameIn(name) === name ? former : name;
    });
    const to = here === former ? there : here;
    return to === former ? [] : [{ from: [former, here, there], to }];
  });
}

function copyOf(doc: UnknownRecord): UnknownRecord {
  const copy = deepCopy(doc);
  copy['catAlias'] = bare(recordOrEmpty(copy['catAlias']));
  return copy;
}

function rename(doc: Diary, from: string, to: string): void {
  // Deleted here: only the past still names it, and devices that haven't heard of the new name yet.
  if (!renameCategory(doc, from, to)) reassignCategoryHistory(doc, from, to);
}

/** The three documents with one name for each category. */
export function unifyCategoryNames(sides: Sides): Sides {
  const found = renamings(sides);
  const docs = sides.map((doc, side) =>
    found.some(({ from, to }) => from[side] !== to) ? copyOf(doc) : doc,
  ) as unknown as Diary[];
  for (const { from, to } of found) {
    const behind = docs.flatMap((doc, side) => (from[side] === to ? [] : { doc, name: from[side] ?? '' }));
    // Another category had that name before, or got it after this one was deleted.
    if (behind.some(({ doc, name }) => category(doc, to) && (doc === docs[0] || !category(doc, name)))) continue;
    for (const { doc, name } of behind) {
      // One that was made there under the new name is this one from now on, which knows its plan and whether it pays.
      doc.categories = doc.categories.filter((one) => one.name !== to);
      rename(doc, name, to);
    }
  }
  return docs as unknown as Sides;
}
