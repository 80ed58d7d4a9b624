/**
 * A rule of a three-way merge. It gets the value from the last common copy, this device's value and the other side's
 * value; `undefined` means that a value is missing. Unless a rule says otherwise, this device's value wins if both
 * sides changed it.
 */
import { isRecord, arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { hashCanonicalJson, getOwnProperty, isEqualCanonicalJson } from './canonical-json';
import { type UnknownRecord } from './backup-data';

export type MergeRule<Value = unknown> = (base: Value | undefined, local: Value, remote: Value) => unknown;

/**
 * Creates a rule that takes the value of the side that has changed it since the last common copy. If both sides have,
 * `resolveConflict` decides. A value that is missing in the last common copy counts as null.
 */
export function createRulePreferringChangedVersion(resolveConflict: MergeRule = (_, local) => local): MergeRule {
  return (base, local, remote) => {
    if (isEqualCanonicalJson(local, remote)) return local;
    const before = base ?? null;
    if (isEqualCanonicalJson(before, local)) return remote;
    return isEqualCanonicalJson(before, remote) ? local : resolveConflict(base, local, remote);
  };
}

export const mergeAsWhole = createRulePreferringChangedVersion();
export const preferLocal: MergeRule = (_, local, remote) => (local === undefined ? remote : local);

/**
 * Chooses between two versions written by the app, not by the user. Every device chooses the same: the longer one, then
 * the one with the greater hash.
 */
export function pickLongerVersion<Value>(one: Value, other: Value): Value {
  const [a, b] = [hashCanonicalJson(one), hashCanonicalJson(other)];
  return (parseInt(b) - parseInt(a) || Number(b > a)) > 0 ? other : one;
}

/**
 * Creates a rule that prefers the user's changes to automatic ones. `extractUserPart` returns the part of a record that
 * only the user changes. If only one side has changed the record since the last common copy, its version wins. If both
 * have, the side that has changed the user's part wins. If both have changed this part, `resolveConflict` decides. If
 * neither has, `pickAppVersion` decides.
 */
export function createRulePreferringUserChanges(
  extractUserPart: (record: unknown) => unknown,
  resolveConflict: MergeRule = (_, local) => local,
  pickAppVersion: (one: unknown, other: unknown) => unknown = pickLongerVersion,
): Pick<ListMergeRule<unknown>, 'both' | 'untouched'> {
  const untouched = (base: unknown, now: unknown): boolean =>
    base !== undefined && isEqualCanonicalJson(extractUserPart(base), extractUserPart(now));
  const decide: MergeRule = (base, local, remote) => {
    const [isLocalChanged, isRemoteChanged] = [!untouched(base, local), !untouched(base, remote)];
    if (isLocalChanged && isRemoteChanged) return resolveConflict(base, local, remote);
    return isLocalChanged ? local : isRemoteChanged ? remote : pickAppVersion(local, remote);
  };
  return { untouched, both: createRulePreferringChangedVersion(decide) };
}

/**
 * Extends a merge rule to values that only one side has. Such a value is kept if this side has added or changed it
 * since the last common copy. Otherwise the other side has deleted it, and it is removed. If both sides have the value,
 * the given rule merges it.
 */
export function addDeletionHandlingToMergeRule(
  rule: MergeRule,
  isUnchanged: ListMergeRule<unknown>['untouched'] = isEqualCanonicalJson,
): MergeRule {
  return (base, local, remote) => {
    if (local !== undefined && remote !== undefined) return rule(base, local, remote);
    const remaining = preferLocal(base, local, remote);
    return isUnchanged(base, remaining) ? undefined : remaining;
  };
}

/**
 * Merges two versions of a record field by field. `getRule` returns the rule that merges the values of a field. The
 * rule is also called if only one version has the field.
 */
export function mergeRecordFields(
  base: unknown,
  local: unknown,
  remote: unknown,
  getRule: (key: string) => MergeRule,
): UnknownRecord {
  const [b, l, r] = [recordOrEmpty(base), recordOrEmpty(local), recordOrEmpty(remote)];
  const keys = [...new Set([...Object.keys(l), ...Object.keys(r)])];
  const merged = keys.map(
    (key) => [key, getRule(key)(getOwnProperty(b, key), getOwnProperty(l, key), getOwnProperty(r, key))] as const,
  );
  return Object.fromEntries(merged.filter(([, value]) => value !== undefined));
}

export interface ListMergeRule<Item> {
  keyOf(item: Item): string | undefined;
  /** Merges the two versions of an item that is in both lists. */
  both: MergeRule<Item>;
  /**
   * Whether an item counts as unchanged since the last common copy. If the other side has deleted such an item, it is
   * removed.
   */
  untouched(base: Item, now: Item): boolean;
}

/**
 * Merges two lists: this device's items in their order, then the items that only the other side has. An item that one
 * side has deleted is left out, unless the other side has changed it. Items without a key stay only if they are this
 * device's.
 */
export function mergeLists<Item>(base: Item[], local: Item[], remote: Item[], rule: ListMergeRule<Item>): Item[] {
  const indexOf = (items: Item[]): Map<string | undefined, Item> => {
    const index = new Map<string | undefined, Item>();
    for (const item of items) index.set(rule.keyOf(item), item);
    index.delete(undefined);
    return index;
  };
  const [baseItems, remoteItems] = [indexOf(base), indexOf(remote)];
  const isDeleted = (key: string | undefined, item: Item): boolean => {
    const before = baseItems.get(key);
    return before !== undefined && rule.untouched(before, item);
  };

  const merged: Item[] = [];
  const seenKeys = new Set<string | undefined>([undefined]);
  for (const item of local) {
    const key = rule.keyOf(item);
    const other = remoteItems.get(key);
    seenKeys.add(key);
    if (other !== undefined) merged.push(rule.both(baseItems.get(key), item, other) as Item);
    else if (!isDeleted(key, item)) merged.push(item);
  }
  for (const item of remote) {
    const key = rule.keyOf(item);
    if (!seenKeys.has(key) && !isDeleted(key, item)) merged.push(item);
  }
  return merged;
}

type ItemKeyGetter = ListMergeRule<unknown>['keyOf'];

export function createItemKeyGetter(propertyName: string): ItemKeyGetter {
  return (item) => {
    const key = recordOrEmpty(item)[propertyName];
    return key == null || key === '' ? undefined : String(key);
  };
}

type ListMerger = (base: unknown, local: unknown, remote: unknown) => unknown[];

function isReordered(base: unknown[], now: unknown[], keyOf: ItemKeyGetter): boolean {
  const keysOf = (list: unknown[]): string[] => list.flatMap((item) => keyOf(item) ?? []);
  const [before, after] = [keysOf(base), keysOf(now)];
  const [known, left] = [new Set(before), new Set(after)];
  const kept = after.filter((key) => known.has(key));
  return before.filter((key) => left.has(key)).some((key, place) => key !== kept[place]);
}

/** Sorts the merged items as in `list`. Items that `list` doesn't contain come last. */
function sortLike(list: unknown[], merged: unknown[], keyOf: ItemKeyGetter): unknown[] {
  const places = new Map(list.map((item, place) => [keyOf(item), place]));
  const placeOf = (item: unknown): number => places.get(keyOf(item)) ?? list.length;
  return merged.toSorted((a, b) => placeOf(a) - placeOf(b));
}

/**
 * Creates a function that merges lists of records by a key. If only the other side has reordered its list, the result
 * has the other side's order.
 */
export function createListMerger(keyOf: ItemKeyGetter, options: Partial<ListMergeRule<unknown>> = {}): ListMerger {
  const rule = { keyOf, both: mergeAsWhole, untouched: isEqualCanonicalJson, ...options };
  return (...given) => {
    const [base, local, remote] = given.map(arrayOrEmpty) as [unknown[], unknown[], unknown[]];
    const merged = mergeLists(base, local, remote, rule);
    const isTheirs = isReordered(base, remote, keyOf) && !isReordered(base, local, keyOf);
    return isTheirs ? sortLike(remote, merged, keyOf) : merged;
  };
}

export const mergeListsById = createListMerger(createItemKeyGetter('id'));

/** Possible keys for the items of any list: the id, the name, or the hash of the whole item. */
const ENTRY_KEYS: readonly ItemKeyGetter[] = [
  createItemKeyGetter('id'),
  createItemKeyGetter('name'),
  hashCanonicalJson,
];

const isNamed = (entry: unknown): boolean => typeof entry === 'string' || isRecord(entry);

/**
 * Chooses the key that identifies the items: the first of id, name and hash of the whole item that is unique within
 * each list. Returns undefined if a list contains equal items, or items that are neither records nor texts, because
 * their positions matter.
 */
function findEntryKey(...lists: unknown[][]): ItemKeyGetter | undefined {
  const tellsApart = (keyOf: ItemKeyGetter): boolean =>
    lists.every((list) => new Set(list.flatMap((entry) => keyOf(entry) ?? [])).size === list.length);
  return lists.flat().every(isNamed) ? ENTRY_KEYS.find(tellsApart) : undefined;
}

/**
 * Creates the rule for lists. A list that both sides changed is merged item by item. Without `getItemKey`, the id, the
 * name or the hash identifies the items; if they can't be told apart, this device's list wins.
 */
export function createListMergeRule(getItemKey?: ItemKeyGetter): MergeRule {
  return createRulePreferringChangedVersion((base, local, remote) => {
    if (!Array.isArray(local) || !Array.isArray(remote)) return local;
    const keyOf = getItemKey ?? findEntryKey(arrayOrEmpty(base), local, remote);
    return keyOf ? createListMerger(keyOf)(base, local, remote) : local;
  });
}

/**
 * Creates a rule for values of any kind. Records that both sides changed are merged key by key down to `maxDepth`
 * levels, and lists item by item.
 */
export function createDeepMergeRule(maxDepth: number): MergeRule {
  if (maxDepth === 0) return mergeAsWhole;
  const inner = addDeletionHandlingToMergeRule(createDeepMergeRule(maxDepth - 1));
  return createRulePreferringChangedVersion((base, local, remote) =>
    isRecord(local) && isRecord(remote)
      ? mergeRecordFields(base, local, remote, () => inner)
      : createListMergeRule()(base, local, remote),
  );
}

/**
 * Creates a rule for merging records. The list under `listKey` is merged by `listRule`, and all other fields by
 * `otherRule`.
 */
export function createRuleForRecordWithList(
  listKey: string,
  listRule: MergeRule,
  otherRule: MergeRule = mergeAsWhole,
): MergeRule {
  return createRulePreferringChangedVersion((base, local, remote) =>
    mergeRecordFields(base, local, remote, (key) =>
      addDeletionHandlingToMergeRule(key === listKey ? listRule : otherRule),
    ),
  );
}
