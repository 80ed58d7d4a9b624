/** A category's deletion is a record in `formerCats`, and the operations of that very moment, which emptied it. */
import { CATEGORY_FIELDS } from '../../diary/document/op-fields';
import { listOr, recordOr } from '../../foundation/untrusted';
import { same } from './canonical';
import { type Loose, without } from './copy';

const listed = (doc: Loose, key: string): Loose[] => listOr(doc[key]).map(recordOr);
const named = (doc: Loose, key: string, name: unknown): Loose[] =>
  listed(doc, key).filter((one) => one['name'] === name);

function byMoment(a: Loose, b: Loose): number {
  return String(a['d']).localeCompare(String(b['d'])) || Number(a['t']) - Number(b['t']);
}

function withoutDeletion(merged: Loose, side: Loose, undone: Loose, kept: Loose): Loose {
  const its = new Set(listed(side, 'ops').flatMap((op) => (byMoment(op, undone) === 0 ? [op['id']] : [])));
  const isUndone = (gone: Loose): boolean =>
    gone['name'] === undone['name'] && byMoment(gone, undone) === 0 && byMoment(gone, kept) !== 0;
  return {
    ...merged,
    ops: listed(merged, 'ops').filter((op) => !its.has(op['id'])),
    formerCats: listed(merged, 'formerCats').filter((gone) => !isUndone(gone)),
  };
}

/** Deleted on both sides, its funds would leave twice. The later deletion stays: both sides' entries lie before it. */
export function deletedOnce(merged: Loose, base: Loose, local: Loose, remote: Loose): Loose {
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

/** A category stays when the other side went on using it: what came in after its deletion would lie in none. */
export function withUsedCategories(merged: Loose, local: Loose, remote: Loose): Loose {
  const lastDeletions = new Map(listed(merged, 'formerCats').map((gone) => [gone['name'], gone]));
  const used = [...lastDeletions].flatMap(([name, gone]) => {
    const [held] = [local, remote].flatMap((side) => named(side, 'categories', name));
    if (!held || named(merged, 'categories', name).length > 0) return [];
    const names = (record: Loose): boolean => CATEGORY_FIELDS.some((key) => record[key] === name);
    const inherits = ({ heir }: Loose): boolean => heir === name;
    const isUsed =
      listed(merged, 'assets').some(names) ||
      listed(merged, 'ops').some((op) => names(op) && byMoment(op, gone) > 0) ||
      listed(merged, 'formerCats').some((other) => inherits(other) && byMoment(other, gone) > 0);
    // The role of the fund has gone to its heir.
    return isUsed ? [without(held, ['fund'])] : [];
  });
  return used.length > 0 ? { ...merged, categories: [...listOr(merged['categories']), ...used] } : merged;
}
