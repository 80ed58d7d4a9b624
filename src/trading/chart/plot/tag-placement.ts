/** Where a tag stands: as far right as there is room at its own height, else at the next height that has room. */

/** In the chart. */
export interface Box {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

export interface TagPosition {
  /** Its right end. */
  x: number;
  y: number;
}

/** Between two tags, and beside what covers the chart. */
const GAP = 6;
/** Of a tag's height, with the space under it. */
const HALF = 12.5;

/** Null when there is no room. `width` is only asked for where something else stands at that height. */
function rightmost(y: number, width: () => number, { left, right }: Box, taken: readonly Box[]): number | null {
  const there = taken.filter(({ top, bottom }) => top < y + HALF && bottom > y - HALF);
  if (there.length === 0) return right;
  let x = right;
  for (const box of there.toSorted((a, b) => b.right - a.right)) {
    if (x - width() >= box.right + GAP) return x;
    x = Math.min(x, box.left - GAP);
  }
  return x - width() >= left ? x : null;
}

/** First what is below, then what is above; where the plot is full, over the others. */
export function findFreeTagPosition(y: number, width: () => number, plot: Box, taken: readonly Box[]): TagPosition {
  const below = taken.map(({ bottom }) => bottom + HALF).filter((at) => at > y && at <= plot.bottom);
  const above = taken.map(({ top }) => top - HALF).filter((at) => at < y && at >= plot.top);
  for (const at of [y, ...below.toSorted((a, b) => a - b), ...above.toSorted((a, b) => b - a)]) {
    const x = rightmost(at, width, plot, taken);
    if (x !== null) return { x, y: at };
  }
  return { x: plot.right, y };
}

/** With less beside it, a box has tags over and under it alone. */
const LEAST_ROOM = 160;

/** How wide a tag may be: beside a box that leaves little over and under it, a wider one would stand far from its line. */
export function getMaxTagWidth({ left, right, top, bottom }: Box, covered: readonly Box[]): number {
  const high = covered.filter((box) => box.bottom - box.top > (bottom - top) / 2);
  const rooms = high.map((box) => Math.max(right - box.right, box.left - left) - GAP);
  return Math.floor(Math.min(right - left, ...rooms.filter((room) => room >= LEAST_ROOM)));
}

/** The tag's own box, for those that come after it. */
export function getTagBox({ x, y }: TagPosition, width: () => number): Box {
  return {
    right: x,
    top: y - HALF,
    bottom: y + HALF,
    get left() {
      return x - width();
    },
  };
}
