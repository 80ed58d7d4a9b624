/**
 * Returns the index at which a dragged entry must be inserted, after it has been removed from its old place. `oldIndex`
 * is -1 if the entry comes from another list. `targetIndex` is the index of the entry under the pointer, and `isBelow`
 * tells whether the pointer is in the lower half of that entry.
 */
export function getDropIndex(oldIndex: number, targetIndex: number, isBelow: boolean): number {
  const gap = targetIndex + Number(isBelow);
  return oldIndex >= 0 && oldIndex < gap ? gap - 1 : gap;
}
