/**
 * A category's new name is written into every record that names it. Told apart from what the person did to those records,
 * it neither outdoes the other side's edits nor brings back what that side deleted.
 */
import { category, renameCategory, renameInHistory } from '../../diary/document/categories';
import { bare } from '../../diary/opening/form';
import type { Diary } from '../../diary/types';
import { deepCopy } from '../../foundation/helpers';
import { listOr, recordOr } from '../../foundation/untrusted';
import { own } from './canonical';
import { type Loose } from './copy';
import { field } from './rules';

type Sides = [base: Loose, local: Loose, remote: Loose];

const MOST_RENAMINGS = 10;

const namesIn = (doc: Loose): Set<unknown> => new Set(listOr(doc['categories']).map(field('name')));

/** What a side calls a category of the base; its old name when that stays or the category is gone. */
function nameNow(side: Loose, known: Set<unknown>, former: string): string {
  const [names, aliases] = [namesIn(side), recordOr(side['catAlias'])];
  let name: unknown = former;
  for (let step = 0; step < MOST_RENAMINGS && name !== undefined && !names.has(name); step++)
    name = own(aliases, String(name));
  return names.has(name) && !known.has(name) ? String(name) : former;
}

interface Renaming {
  /** What the base, this device and the other side call it. */
  from: [string, string, string];
  to: string;
}

/** Named anew on both sides, it bears this device's name. */
function renamings([base, local, remote]: Sides): Renaming[] {
  const known = namesIn(base);
  return [...known].flatMap((one) => {
    const former = String(one);
    const [here, there] = [nameNow(local, known, former), nameNow(remote, known, former)];
    const to = here === former ? there : here;
    return to === former ? [] : [{ from: [former, here, there], to }];
  });
}

function rename(doc: Diary, from: string, to: string): void {
  if (from === to) return;
  // Deleted here: only the past still names it.
  if (!renameCategory(doc, from, to)) renameInHistory(doc, from, to);
}

/** The three documents with one name for each category. */
export function underOneName(sides: Sides): Sides {
  const found = renamings(sides);
  if (found.length === 0) return sides;
  const docs = deepCopy(sides) as unknown as [Diary, Diary, Diary];
  for (const doc of docs) doc.catAlias = bare(doc.catAlias);
  for (const { from, to } of found) {
    // Another category has got that name meanwhile.
    if (docs.some((doc, side) => from[side] !== to && category(doc, to))) continue;
    docs.forEach((doc, side) => rename(doc, from[side] ?? to, to));
  }
  return docs as unknown as Sides;
}
