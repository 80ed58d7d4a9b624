/**
 * Where something dragged goes, counted without itself. `from` is its place in the same list, or −1 when it comes from
 * another; `over` is the place under the pointer, `below` whether the pointer is in its lower half.
 */
export function getDropIndex(from: number, over: number, below: boolean): number {
  const gap = over + Number(below);
  return from >= 0 && from < gap ? gap - 1 : gap;
}
