/**
 * The three-way rules. Each is given what both sides last agreed on, this device's value and the other side's;
 * `undefined` is a value that isn't there. Where both changed the same thing, this device's stays.
 */
import { isRecord, arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { hashCanonicalJson, own, same } from './canonical-json';
import { type UnknownRecord } from './backup-data';

export type MergeRule<Value = unknown> = (base: Value | undefined, local: Value, remote: Value) => unknown;

/** The side that changed it; `both` decides when each did, and differently. Null, where nothing was agreed, is no choice. */
export function takeChangedSide(both: MergeRule = (_, local) => local): MergeRule {
  return (base, local, remote) => {
    if (same(local, remote)) return local;
    const before = base ?? null;
    if (same(before, local)) return remote;
    return same(before, remote) ? local : both(base, local, remote);
  };
}

export const mergeAsWhole = takeChangedSide();
export const mine: MergeRule = (_, local, remote) => (local === undefined ? remote : local);

/** Of two versions that no person made, every device keeps the same one: that which tells more. */
export function pickMoreDetailed<Value>(one: Value, other: Value): Value {
  const [a, b] = [hashCanonicalJson(one), hashCanonicalJson(other)];
  return (parseInt(b) - parseInt(a) || Number(b > a)) > 0 ? other : one;
}

/**
 * What a person did, on whichever device, goes before what the app did by itself. `dataOf` gives a record's part that is
 * the person's alone; `both` decides between two persons' versions, and `ofApp` between two of the app's.
 */
export function preferUserChanges(
  dataOf: (record: unknown) => unknown,
  both: MergeRule = (_, local) => local,
  ofApp: (one: unknown, other: unknown) => unknown = pickMoreDetailed,
): Pick<ListMergeRule<unknown>, 'both' | 'untouched'> {
  const untouched = (base: unknown, now: unknown): boolean => base !== undefined && same(dataOf(base), dataOf(now));
  const decide: MergeRule = (base, local, remote) => {
    const [here, there] = [!untouched(base, local), !untouched(base, remote)];
    if (here && there) return both(base, local, remote);
    return here ? local : there ? remote : ofApp(local, remote);
  };
  return { untouched, both: takeChangedSide(decide) };
}

/** What one side deleted goes, unless the other changed it. */
export function allowDeletion(rule: MergeRule, untouched: ListMergeRule<unknown>['untouched'] = same): MergeRule {
  return (base, local, remote) => {
    if (local !== undefined && remote !== undefined) return rule(base, local, remote);
    const left = mine(base, local, remote);
    return untouched(base, left) ? undefined : left;
  };
}

/** Key by key. The rules are asked about keys that one side lacks too. */
export function mergeKeys(
  base: unknown,
  local: unknown,
  remote: unknown,
  ruleOf: (key: string) => MergeRule,
): UnknownRecord {
  const [b, l, r] = [recordOrEmpty(base), recordOrEmpty(local), recordOrEmpty(remote)];
  const keys = [...new Set([...Object.keys(l), ...Object.keys(r)])];
  const merged = keys.map((key) => [key, ruleOf(key)(own(b, key), own(l, key), own(r, key))] as const);
  return Object.fromEntries(merged.filter(([, value]) => value !== undefined));
}

export interface ListMergeRule<Item> {
  keyOf(item: Item): string | undefined;
  /** For a record that both sides hold. */
  both: MergeRule<Item>;
  /** Whether a record that the other side deleted is as it was. */
  untouched(base: Item, now: Item): boolean;
}

/** This device's records in their order, then the other side's additions. A record without a key stays only here. */
export function mergeLists<Item>(base: Item[], local: Item[], remote: Item[], rule: ListMergeRule<Item>): Item[] {
  const indexOf = (items: Item[]): Map<string | undefined, Item> => {
    const index = new Map<string | undefined, Item>();
    for (const item of items) index.set(rule.keyOf(item), item);
    index.delete(undefined);
    return index;
  };
  const [agreed, theirs] = [indexOf(base), indexOf(remote)];
  const isDeleted = (key: string | undefined, item: Item): boolean => {
    const before = agreed.get(key);
    return before !== undefined && rule.untouched(before, item);
  };

  const merged: Item[] = [];
  const met = new Set<string | undefined>([undefined]);
  for (const item of local) {
    const key = rule.keyOf(item);
    const other = theirs.get(key);
    met.add(key);
    if (other !== undefined) merged.push(rule.both(agreed.get(key), item, other) as Item);
    else if (!isDeleted(key, item)) merged.push(item);
  }
  for (const item of remote) {
    const key = rule.keyOf(item);
    if (!met.has(key) && !isDeleted(key, item)) merged.push(item);
  }
  return merged;
}

type KeyOf = ListMergeRule<unknown>['keyOf'];

export function field(name: string): KeyOf {
  return (item) => {
    const key = recordOrEmpty(item)[name];
    return key == null || key === '' ? undefined : String(key);
  };
}

type Lists = (base: unknown, local: unknown, remote: unknown) => unknown[];

function isReordered(base: unknown[], now: unknown[], keyOf: KeyOf): boolean {
  const keysOf = (list: unknown[]): string[] => list.flatMap((item) => keyOf(item) ?? []);
  const [before, after] = [keysOf(base), keysOf(now)];
  const [known, left] = [new Set(before), new Set(after)];
  const kept = after.filter((key) => known.has(key));
  return before.filter((key) => left.has(key)).some((key, place) => key !== kept[place]);
}

/** As in this list; what it doesn't know stands last. */
function inOrderOf(list: unknown[], merged: unknown[], keyOf: KeyOf): unknown[] {
  const places = new Map(list.map((item, place) => [keyOf(item), place]));
  const placeOf = (item: unknown): number => places.get(keyOf(item)) ?? list.length;
  return merged.toSorted((a, b) => placeOf(a) - placeOf(b));
}

/** A list of whole records, each known by its key. The order is that of the side that has changed it. */
export function createListMerger(keyOf: KeyOf, more: Partial<ListMergeRule<unknown>> = {}): Lists {
  const rule = { keyOf, both: mergeAsWhole, untouched: same, ...more };
  return (...given) => {
    const [base, local, remote] = given.map(arrayOrEmpty) as [unknown[], unknown[], unknown[]];
    const merged = mergeLists(base, local, remote, rule);
    const isTheirs = isReordered(base, remote, keyOf) && !isReordered(base, local, keyOf);
    return isTheirs ? inOrderOf(remote, merged, keyOf) : merged;
  };
}

export const mergeListsById = createListMerger(field('id'));

/** What the entries of any list may be known by. A text, or a record without a name, is known by all that it says. */
const KEYS: readonly KeyOf[] = [field('id'), field('name'), hashCanonicalJson];

const isNamed = (entry: unknown): boolean => typeof entry === 'string' || isRecord(entry);

/** None for numbers and for lists in which something stands twice: there each place has a meaning of its own. */
function keyIn(...lists: unknown[][]): KeyOf | undefined {
  const tellsApart = (keyOf: KeyOf): boolean =>
    lists.every((list) => new Set(list.flatMap((entry) => keyOf(entry) ?? [])).size === list.length);
  return lists.flat().every(isNamed) ? KEYS.find(tellsApart) : undefined;
}

/** Lists that both changed are merged entry by entry. */
export function mergeListEntries(known?: KeyOf): MergeRule {
  return takeChangedSide((base, local, remote) => {
    if (!Array.isArray(local) || !Array.isArray(remote)) return local;
    const keyOf = known ?? keyIn(arrayOrEmpty(base), local, remote);
    return keyOf ? createListMerger(keyOf)(base, local, remote) : local;
  });
}

/** For whatever has no rule of its own. Records that both changed are merged key by key, so many levels down. */
export function mergeNested(depth: number): MergeRule {
  if (depth === 0) return mergeAsWhole;
  const inner = allowDeletion(mergeNested(depth - 1));
  return takeChangedSide((base, local, remote) =>
    isRecord(local) && isRecord(remote)
      ? mergeKeys(base, local, remote, () => inner)
      : mergeListEntries()(base, local, remote),
  );
}

/** A record whose one list is merged by a rule of its own, and its other keys by `rest`. */
export function holding(name: string, list: MergeRule, rest: MergeRule = mergeAsWhole): MergeRule {
  return takeChangedSide((base, local, remote) =>
    mergeKeys(base, local, remote, (key) => allowDeletion(key === name ? list : rest)),
  );
}
