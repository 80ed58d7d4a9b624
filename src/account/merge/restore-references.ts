/**
 * Repairs references after a merge: an entry from one device may refer to an asset or a category that the other device
 * has deleted or renamed.
 */
import { ASSET_FIELDS, CATEGORY_FIELDS, UNIT_FIELDS } from '../../diary/document/operation-fields';
import { arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { getOwnProperty } from './canonical-json';
import { type UnknownRecord } from './backup-data';
import { createItemKeyGetter } from './merge-rules';

const getId = createItemKeyGetter('id');
const MAX_RENAMES = 10;

/** Whether an operation or a stake refers to the asset. */
export function hasAssetReference(entry: unknown, assetId: string): boolean {
  const record = recordOrEmpty(entry);
  return (
    ASSET_FIELDS.some((field) => record[field] === assetId) ||
    UNIT_FIELDS.some((field) => Object.hasOwn(recordOrEmpty(record[field]), assetId))
  );
}

function listReferences(doc: UnknownRecord, id: string): unknown[] {
  return [...arrayOrEmpty(doc['ops']), ...arrayOrEmpty(doc['stakes'])].filter((record) =>
    hasAssetReference(record, id),
  );
}

/**
 * Returns the assets that one side deleted and the other side's entries need. Entries that the deleting side already
 * had don't count, because the user deleted the asset in spite of them.
 */
function findNeededAssets(
  merged: UnknownRecord,
  sideWithAsset: UnknownRecord,
  sideWithoutAsset: UnknownRecord,
): unknown[] {
  const kept = new Set(arrayOrEmpty(merged['assets']).map(getId));
  return arrayOrEmpty(sideWithAsset['assets']).filter((asset) => {
    const id = getId(asset);
    if (id === undefined || kept.has(id)) return false;
    const known = new Set(listReferences(sideWithoutAsset, id).map(getId));
    return listReferences(merged, id).some((record) => !known.has(getId(record)));
  });
}

/** Restores assets that one side has deleted while the other side has used them in a new operation or stake. */
export function restoreReferencedAssets(
  merged: UnknownRecord,
  local: UnknownRecord,
  remote: UnknownRecord,
): UnknownRecord {
  const needed = [...findNeededAssets(merged, local, remote), ...findNeededAssets(merged, remote, local)];
  return needed.length > 0 ? { ...merged, assets: [...arrayOrEmpty(merged['assets']), ...needed] } : merged;
}

/**
 * Returns a function that gives a category's current name for a current or former name. The function also knows deleted
 * categories, and returns undefined for unknown names.
 */
export function createCurrentCategoryNameLookup(doc: UnknownRecord): (oldName: string) => string | undefined {
  const aliases = recordOrEmpty(doc['catAlias']);
  const names = new Set<unknown>(
    [...arrayOrEmpty(doc['categories']), ...arrayOrEmpty(doc['formerCats'])].map(createItemKeyGetter('name')),
  );
  return (oldName) => {
    let name: unknown = oldName;
    for (let step = 0; step < MAX_RENAMES && !names.has(name); step++) name = getOwnProperty(aliases, String(name));
    return names.has(name) ? String(name) : undefined;
  };
}

function mapOldToCurrentNames(doc: UnknownRecord): Map<unknown, string> {
  const getCurrentName = createCurrentCategoryNameLookup(doc);
  const renamed = new Map<unknown, string>();
  for (const former of Object.keys(recordOrEmpty(doc['catAlias']))) {
    const name = getCurrentName(former);
    if (name !== undefined && name !== former) renamed.set(former, name);
  }
  return renamed;
}

/**
 * Replaces former names of categories in the operations, assets and deleted categories. Otherwise coins and shares
 * bought under a former name would belong to no category.
 */
export function replaceFormerCategoryNames(merged: UnknownRecord): UnknownRecord {
  const renamed = mapOldToCurrentNames(merged);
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
