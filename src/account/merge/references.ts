/** An entry made on one device may name what the other has deleted or renamed meanwhile. */
import { ASSET_FIELDS, CATEGORY_FIELDS, UNIT_FIELDS } from '../../diary/document/operation-fields';
import { arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { own } from './canonical-json';
import { type UnknownRecord } from './backup-data';
import { field } from './merge-rules';

const idOf = field('id');
const MOST_RENAMINGS = 10;

/** Whether an operation or a stake is about an asset. */
export function hasAssetReference(given: unknown, id: string): boolean {
  const record = recordOrEmpty(given);
  return (
    ASSET_FIELDS.some((field) => record[field] === id) ||
    UNIT_FIELDS.some((field) => Object.hasOwn(recordOrEmpty(record[field]), id))
  );
}

function naming(doc: UnknownRecord, id: string): unknown[] {
  return [...arrayOrEmpty(doc['ops']), ...arrayOrEmpty(doc['stakes'])].filter((record) =>
    hasAssetReference(record, id),
  );
}

/** What the deleting side's own records name, it has deleted knowingly. */
function stillNeeded(merged: UnknownRecord, holder: UnknownRecord, deleter: UnknownRecord): unknown[] {
  const kept = new Set(arrayOrEmpty(merged['assets']).map(idOf));
  return arrayOrEmpty(holder['assets']).filter((asset) => {
    const id = idOf(asset);
    if (id === undefined || kept.has(id)) return false;
    const known = new Set(naming(deleter, id).map(idOf));
    return naming(merged, id).some((record) => !known.has(idOf(record)));
  });
}

/** An asset that an operation or a stake names stays. */
export function restoreReferencedAssets(
  merged: UnknownRecord,
  local: UnknownRecord,
  remote: UnknownRecord,
): UnknownRecord {
  const needed = [...stillNeeded(merged, local, remote), ...stillNeeded(merged, remote, local)];
  return needed.length > 0 ? { ...merged, assets: [...arrayOrEmpty(merged['assets']), ...needed] } : merged;
}

/** Answers what a document calls a category by now; nothing when it has none of that name. Deleted ones bear theirs. */
export function createCategoryNameLookup(doc: UnknownRecord): (former: string) => string | undefined {
  const aliases = recordOrEmpty(doc['catAlias']);
  const names = new Set<unknown>(
    [...arrayOrEmpty(doc['categories']), ...arrayOrEmpty(doc['formerCats'])].map(field('name')),
  );
  return (former) => {
    let name: unknown = former;
    for (let step = 0; step < MOST_RENAMINGS && !names.has(name); step++) name = own(aliases, String(name));
    return names.has(name) ? String(name) : undefined;
  };
}

/** From each name that no category has any more to the name that it has now. */
function newNames(doc: UnknownRecord): Map<unknown, string> {
  const nameNow = createCategoryNameLookup(doc);
  const renamed = new Map<unknown, string>();
  for (const former of Object.keys(recordOrEmpty(doc['catAlias']))) {
    const name = nameNow(former);
    if (name !== undefined && name !== former) renamed.set(former, name);
  }
  return renamed;
}

/** Units bought into a category's former name would lie in no category at all. */
export function applyCategoryRenames(merged: UnknownRecord): UnknownRecord {
  const renamed = newNames(merged);
  if (renamed.size === 0) return merged;
  const follow = (given: unknown): unknown => {
    const record = recordOrEmpty(given);
    const stale = CATEGORY_FIELDS.filter((key) => renamed.has(record[key]));
    return stale.length > 0
      ? { ...record, ...Object.fromEntries(stale.map((key) => [key, renamed.get(record[key])])) }
      : given;
  };
  const inherit = (given: unknown): unknown => {
    const gone = recordOrEmpty(given);
    const heir = renamed.get(gone['heir']);
    return heir === undefined ? given : { ...gone, heir };
  };
  return {
    ...merged,
    ops: arrayOrEmpty(merged['ops']).map(follow),
    assets: arrayOrEmpty(merged['assets']).map(follow),
    ...(merged['formerCats'] !== undefined && { formerCats: arrayOrEmpty(merged['formerCats']).map(inherit) }),
  };
}
