/** An entry made on one device may name what the other has deleted or renamed meanwhile. */
import { ASSET_FIELDS, CATEGORY_FIELDS, UNIT_FIELDS } from '../../diary/document/op-fields';
import { listOr, recordOr } from '../../foundation/untrusted';
import { own } from './canonical';
import { type Loose } from './copy';
import { field } from './rules';

const idOf = field('id');
const MOST_RENAMINGS = 10;

/** Whether an operation or a stake is about an asset. */
export function isAbout(given: unknown, id: string): boolean {
  const record = recordOr(given);
  return (
    ASSET_FIELDS.some((field) => record[field] === id) ||
    UNIT_FIELDS.some((field) => Object.hasOwn(recordOr(record[field]), id))
  );
}

function naming(doc: Loose, id: string): unknown[] {
  return [...listOr(doc['ops']), ...listOr(doc['stakes'])].filter((record) => isAbout(record, id));
}

/** What the deleting side's own records name, it has deleted knowingly. */
function stillNeeded(merged: Loose, holder: Loose, deleter: Loose): unknown[] {
  const kept = new Set(listOr(merged['assets']).map(idOf));
  return listOr(holder['assets']).filter((asset) => {
    const id = idOf(asset);
    if (id === undefined || kept.has(id)) return false;
    const known = new Set(naming(deleter, id).map(idOf));
    return naming(merged, id).some((record) => !known.has(idOf(record)));
  });
}

/** An asset that an operation or a stake names stays. */
export function withNamedAssets(merged: Loose, local: Loose, remote: Loose): Loose {
  const needed = [...stillNeeded(merged, local, remote), ...stillNeeded(merged, remote, local)];
  return needed.length > 0 ? { ...merged, assets: [...listOr(merged['assets']), ...needed] } : merged;
}

/** Answers what a document calls a category by now; nothing when it has none of that name. Deleted ones bear theirs. */
export function currentNames(doc: Loose): (former: string) => string | undefined {
  const aliases = recordOr(doc['catAlias']);
  const names = new Set<unknown>([...listOr(doc['categories']), ...listOr(doc['formerCats'])].map(field('name')));
  return (former) => {
    let name: unknown = former;
    for (let step = 0; step < MOST_RENAMINGS && !names.has(name); step++) name = own(aliases, String(name));
    return names.has(name) ? String(name) : undefined;
  };
}

/** From each name that no category has any more to the name that it has now. */
function newNames(doc: Loose): Map<unknown, string> {
  const nameNow = currentNames(doc);
  const renamed = new Map<unknown, string>();
  for (const former of Object.keys(recordOr(doc['catAlias']))) {
    const name = nameNow(former);
    if (name !== undefined && name !== former) renamed.set(former, name);
  }
  return renamed;
}

/** Units bought into a category's former name would lie in no category at all. */
export function underNewNames(merged: Loose): Loose {
  const renamed = newNames(merged);
  if (renamed.size === 0) return merged;
  const follow = (given: unknown): unknown => {
    const record = recordOr(given);
    const stale = CATEGORY_FIELDS.filter((key) => renamed.has(record[key]));
    return stale.length > 0
      ? { ...record, ...Object.fromEntries(stale.map((key) => [key, renamed.get(record[key])])) }
      : given;
  };
  const inherit = (given: unknown): unknown => {
    const gone = recordOr(given);
    const heir = renamed.get(gone['heir']);
    return heir === undefined ? given : { ...gone, heir };
  };
  return {
    ...merged,
    ops: listOr(merged['ops']).map(follow),
    assets: listOr(merged['assets']).map(follow),
    ...(merged['formerCats'] !== undefined && { formerCats: listOr(merged['formerCats']).map(inherit) }),
  };
}
