/**
 * Computes the difference between two versions of a JSON document, record by record, so that it can be applied to
 * another version of the document that was changed elsewhere in the meantime. The difference, called a patch, is JSON
 * itself.
 */
import { isRecord, recordOrEmpty } from '../type-guards';

type JsonRecord = Record<string, unknown>;

/**
 * The fields that can identify the records of a list. The first field whose values are unique in both versions of the
 * list is used.
 */
const IDENTIFYING_FIELDS = ['id', 'd', 'name'] as const;

interface ListPatch {
  by: string;
  drop: string[];
  /**
   * New records. `after` is the key of the record that precedes the new one: null at the beginning of the list, absent
   * at its end.
   */
  add: { record: unknown; after?: string | null }[];
  inside: [key: string, patch: DocumentPatch][];
  /** The keys of all records in their new order, if records were moved. */
  order?: string[];
}

export type DocumentPatch =
  | { to: unknown }
  /** The changed properties of an object; null deletes a property. */
  | { entries: [key: string, patch: DocumentPatch | null][] }
  | ListPatch;

const isText = (value: unknown): boolean => typeof value === 'string';

function isArrayOf(value: unknown, isOne: (one: unknown) => boolean): boolean {
  return Array.isArray(value) && value.every(isOne);
}

function isArrayOfPairs(value: unknown, isSecond: (second: unknown) => boolean): boolean {
  return isArrayOf(value, (pair) => Array.isArray(pair) && isText(pair[0]) && isSecond(pair[1]));
}

/** Whether a value from a storage has the form of a patch. The new values inside the patch aren't checked. */
export function isDocumentPatch(value: unknown): value is DocumentPatch {
  if (!isRecord(value)) return false;
  if ('to' in value) return true;
  const { entries, by, drop, add, inside, order = [] } = value as JsonRecord;
  if ('entries' in value) return isArrayOfPairs(entries, (patch) => patch === null || isDocumentPatch(patch));
  const adds = isArrayOf(add, (one) => isRecord(one) && isRecord(getOwnProperty(one as JsonRecord, 'record')));
  return (
    isText(by) && isArrayOf(drop, isText) && adds && isArrayOfPairs(inside, isDocumentPatch) && isArrayOf(order, isText)
  );
}

/** Sets a property even if its name is "__proto__". */
function setOwnProperty(record: JsonRecord, key: string, value: unknown): void {
  Object.defineProperty(record, key, { value, writable: true, enumerable: true, configurable: true });
}

function getOwnProperty(record: JsonRecord, key: string): unknown {
  return Object.hasOwn(record, key) ? record[key] : undefined;
}

/**
 * Compares two values as JSON would represent them: an undefined property counts as absent. Allocates no memory, so
 * that comparing two versions of a long diary is fast.
 */
function areJsonEqual(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (Array.isArray(a))
    return Array.isArray(b) && a.length === b.length && a.every((value, i) => areJsonEqual(value, b[i]));
  if (!isRecord(a) || !isRecord(b)) return Object.is(a, b);
  let unmatched = 0;
  for (const key in a) {
    if (a[key] !== b[key] && !areJsonEqual(a[key], getOwnProperty(b, key))) return false;
    if (a[key] !== undefined) unmatched++;
  }
  for (const key in b) if (b[key] !== undefined) unmatched--;
  return unmatched === 0;
}

function indexByKey(list: readonly unknown[], by: string): Map<string, JsonRecord> | null {
  const index = new Map<string, JsonRecord>();
  for (const record of list) {
    const key = isRecord(record) ? getOwnProperty(record, by) : null;
    if (typeof key !== 'string' || index.has(key)) return null;
    index.set(key, record as JsonRecord);
  }
  return index;
}

/** Counts the equal records at the beginning of both lists and at their end. */
function countEqualEnds(old: readonly unknown[], now: readonly unknown[]): [head: number, end: number] {
  const shorter = Math.min(old.length, now.length);
  let head = 0;
  while (head < shorter && areJsonEqual(old[head], now[head])) head++;
  let end = 0;
  while (end < shorter - head && areJsonEqual(old.at(-1 - end), now.at(-1 - end))) end++;
  return [head, end];
}

/**
 * Returns the difference between two lists of records, or null if no field identifies the changed records. Most of a
 * long list is unchanged, so equal records at the beginning and the end are skipped.
 */
function createListPatch(old: readonly unknown[], now: readonly unknown[]): ListPatch | null {
  const [head, end] = countEqualEnds(old, now);
  const around = [...now.slice(0, head), ...now.slice(now.length - end)];
  for (const by of IDENTIFYING_FIELDS) {
    const before = indexByKey(old.slice(head, old.length - end), by);
    const after = before && indexByKey(now.slice(head, now.length - end), by);
    if (!before || !after) continue;
    const keyOf = (record: unknown): unknown => (isRecord(record) ? getOwnProperty(record, by) : undefined);
    const standsApart = (key: unknown): boolean => typeof key === 'string' && !before.has(key) && !after.has(key);
    if (!around.every((record) => standsApart(keyOf(record)))) continue;

    const patch: ListPatch = { by, drop: [...before.keys()].filter((key) => !after.has(key)), add: [], inside: [] };
    const keys = [...after.keys()];
    const lastKept = end > 0 ? Infinity : keys.findLastIndex((key) => before.has(key));
    keys.forEach((key, i) => {
      const was = before.get(key);
      const record = after.get(key);
      const previous = keys[i - 1] ?? (head > 0 ? String(keyOf(now[head - 1])) : null);
      if (!was) patch.add.push(i > lastKept ? { record } : { record, after: previous });
      else {
        const inside = createPatch(was, record);
        if (inside) patch.inside.push([key, inside]);
      }
    });
    const stayed = [...before.keys()].filter((key) => after.has(key));
    const kept = keys.filter((key) => before.has(key));
    if (stayed.some((key, i) => key !== kept[i])) patch.order = now.map((record) => String(keyOf(record)));
    return patch;
  }
  return null;
}

/**
 * Returns the difference between two versions of a value, or null if they are equal. An undefined property counts as
 * absent, as in JSON.
 */
export function createPatch(before: unknown, after: unknown): DocumentPatch | null {
  if (areJsonEqual(before, after)) return null;
  if (Array.isArray(before) && Array.isArray(after)) {
    const patch = createListPatch(before, after);
    return patch ?? { to: after };
  }
  if (!isRecord(before) || !isRecord(after)) return { to: after };

  const entries: [string, DocumentPatch | null][] = [];
  for (const key of new Set([...Object.keys(before), ...Object.keys(after)])) {
    const was = getOwnProperty(before, key);
    const is = getOwnProperty(after, key);
    if (is === undefined && was !== undefined) entries.push([key, null]);
    else {
      const patch = createPatch(was, is);
      if (patch) entries.push([key, patch]);
    }
  }
  return entries.length > 0 ? { entries } : null;
}

const MAX_LINEAR_SEARCHES = 8;

function replaceItems(list: unknown[], records: readonly unknown[]): void {
  list.length = 0;
  for (const record of records) list.push(record);
}

function applyListPatch(list: unknown[], { by, drop, add, inside, order }: ListPatch): void {
  const keyOf = (record: unknown): unknown => (isRecord(record) ? getOwnProperty(record, by) : undefined);
  const find = (key: unknown): number => list.findIndex((record) => keyOf(record) === key);

  for (const [key, patch] of inside) {
    const at = find(key);
    if (at >= 0) list[at] = applyPatch(list[at], patch);
  }
  if (drop.length > 0) {
    const gone = new Set<unknown>(drop);
    replaceItems(
      list,
      list.filter((record) => !gone.has(keyOf(record))),
    );
  }
  // A few new records are searched for one by one; for many an index is faster.
  const there = add.length > MAX_LINEAR_SEARCHES ? new Set(list.map(keyOf)) : null;
  for (const { record, after } of add) {
    const before = after == null ? -1 : find(after);
    const at = there?.has(keyOf(record)) === false ? -1 : find(keyOf(record));
    if (at >= 0) list[at] = record;
    else if (after === null) list.unshift(record);
    else if (before >= 0) list.splice(before + 1, 0, record);
    else list.push(record);
  }
  if (!order) return;
  // A record that isn't in the new order stays behind its predecessor.
  const places = new Map<unknown, number>(order.map((key, i) => [key, i]));
  let place = -1;
  const ranked = list.map((record) => ({ record, place: (place = places.get(keyOf(record)) ?? place) }));
  replaceItems(
    list,
    ranked.toSorted((a, b) => a.place - b.place).map(({ record }) => record),
  );
}

/**
 * Applies a patch and returns the result. A record or list is changed in place, unless the patch replaces it as a
 * whole.
 */
export function applyPatch(value: unknown, patch: DocumentPatch): unknown {
  if ('to' in patch) return patch.to;
  if ('entries' in patch) {
    const record = recordOrEmpty(value);
    for (const [key, change] of patch.entries) {
      const there = getOwnProperty(record, key);
      if (change === null) delete record[key];
      // An entry that was deleted elsewhere isn't restored in part.
      else if ('to' in change || there !== undefined) setOwnProperty(record, key, applyPatch(there, change));
    }
    return record;
  }
  const list = Array.isArray(value) ? value : [];
  applyListPatch(list, patch);
  return list;
}
