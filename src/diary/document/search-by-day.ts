import { binarySearch } from '../../foundation/lists';
import type { Day } from '../types';

/**
 * The index of the last entry dated on or before a day; -1 when all entries are later. The list must be in day order.
 */
export function findLastIndexUpTo(list: readonly { d: Day }[], day: Day): number {
  return binarySearch(0, list.length, (i) => (list[i]?.d ?? day) <= day) - 1;
}

/** How many entries are dated before a day. The list must be in day order. */
export function countEntriesBefore(list: readonly { d: Day }[], day: Day): number {
  return binarySearch(0, list.length, (i) => (list[i]?.d ?? day) < day);
}
