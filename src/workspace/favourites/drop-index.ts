/**
 * Returns the new index of a dragged entry, not counting the entry itself. `oldIndex` is -1 if it comes from another
 * list. `targetIndex` is the entry under the pointer, and `isBelow` tells whether the pointer is in its lower half.
 */
export function getDropIndex(from: number, over: number, below: boolean): number {
  const gap = over + Number(below);
  return from >= 0 && from < gap ? gap - 1 : gap;
}
