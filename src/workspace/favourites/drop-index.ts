/**
 * Returns the new index of a dragged entry, not counting the entry itself. `oldIndex` is -1 if it comes from another
 * list. `targetIndex` is the entry under the pointer, and `isBelow` tells whether the pointer is in its lower half.
 */
export function getDropIndex(oldIndex: number, targetIndex: number, isBelow: boolean): number {
  const gap = targetIndex + Number(isBelow);
  return oldIndex >= 0 && oldIndex < gap ? gap - 1 : gap;
}
