/** Helper functions for arrays: sum, comparison, sorting by time and binary search. */

export function sum(list: readonly number[]): number;
export function sum<Item>(list: readonly Item[], getValue: (item: Item) => number | null | undefined): number;
export function sum<Item>(list: readonly Item[], getValue?: (item: Item) => number | null | undefined): number {
  let total = 0;
  for (const item of list) total += (getValue ? getValue(item) : Number(item)) ?? 0;
  return total;
}

export function areArraysShallowEqual<Item>(a: readonly Item[], b: readonly Item[]): boolean {
  return a.length === b.length && a.every((item, i) => item === b[i]);
}

/**
 * Sorts by the time `t`, ascending. If several records have the same time, only the last of them stays. A list that is
 * already in order is returned without being copied, because candle sources call this function for every response.
 */
export function sortAndDedupeByTime<Item extends { t: number }>(list: Item[]): Item[] {
  let rising = true;
  let falling = true;
  for (let i = 1; i < list.length; i++) {
    const step = (list[i]?.t ?? 0) - (list[i - 1]?.t ?? 0);
    if (!(step > 0)) rising = false;
    if (!(step < 0)) falling = false;
  }
  if (rising) return list;
  if (falling) return list.toReversed();
  const unique: Item[] = [];
  for (const item of list.toSorted((a, b) => a.t - b.t)) {
    if (unique.at(-1)?.t === item.t) unique.pop();
    unique.push(item);
  }
  return unique;
}

/**
 * Binary search. Returns the first index from `from` up to `to` at which `isBeforeTarget` is false, or `to` if it is
 * true everywhere. After the first false result all later ones must be false, too.
 */
export function binarySearch(from: number, to: number, isBeforeTarget: (index: number) => boolean): number {
  let low = from;
  let high = to;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (isBeforeTarget(middle)) low = middle + 1;
    else high = middle;
  }
  return low;
}
