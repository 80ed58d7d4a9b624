export function sum(list: readonly number[]): number;
export function sum<Item>(list: readonly Item[], of: (item: Item) => number | null | undefined): number;
export function sum<Item>(list: readonly Item[], of?: (item: Item) => number | null | undefined): number {
  let total = 0;
  for (const item of list) total += (of ? of(item) : Number(item)) ?? 0;
  return total;
}

/** Whether two lists have the very same items, in the same order. */
export function areArraysShallowEqual<Item>(a: readonly Item[], b: readonly Item[]): boolean {
  return a.length === b.length && a.every((item, i) => item === b[i]);
}

/**
 * Ascending `t`, one record for each `t`, the latest in the list winning.
 * A list already in order comes back as it is: candle sources call this on every answer.
 */
export function byTime<Item extends { t: number }>(list: Item[]): Item[] {
  let rising = true;
  let falling = true;
  for (let i = 1; i < list.length; i++) {
    const step = (list[i]?.t ?? 0) - (list[i - 1]?.t ?? 0);
    if (!(step > 0)) rising = false;
    if (!(step < 0)) falling = false;
  }
  if (rising) return list;
  if (falling) return list.toReversed();
  const kept: Item[] = [];
  for (const item of list.toSorted((a, b) => a.t - b.t)) {
    if (kept.at(-1)?.t === item.t) kept.pop();
    kept.push(item);
  }
  return kept;
}

/**
 * The first index from `from` on, and before `to`, at which `holds` is no longer true; `to` when it always is.
 * Halves the way at each step, so it must not become true again.
 */
export function binarySearch(from: number, to: number, holds: (index: number) => boolean): number {
  let low = from;
  let high = to;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (holds(middle)) low = middle + 1;
    else high = middle;
  }
  return low;
}
