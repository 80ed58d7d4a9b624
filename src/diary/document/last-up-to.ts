import type { Day } from '../types';

/** The index of the last entry dated on or before a day, -1 when all are later. The list is in day order. */
export function lastUpTo(list: readonly { d: Day }[], day: Day): number {
  let low = 0;
  let high = list.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    const entry = list[middle];
    if (entry && entry.d <= day) low = middle + 1;
    else high = middle;
  }
  return low - 1;
}
