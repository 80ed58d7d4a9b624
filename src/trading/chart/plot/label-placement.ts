/**
 * Places price labels on a chart so that they don't overlap, as long as there is enough space. A label is at the height
 * of its price, as far to the right as possible. If no space is free at this height, the label moves down or up.
 */

/** A rectangle in pixels, measured from the upper left corner of the chart or of an element that contains the chart. */
export interface ChartRectangle {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

export interface LabelPosition {
  /** The position of the label's right edge. */
  x: number;
  y: number;
}

/** The horizontal space in pixels between two labels, and between a label and an element that covers the chart. */
const GAP = 6;
/** Half of the height in pixels that a label needs, including the space between two labels. */
const HALF_HEIGHT = 12.5;

/**
 * Returns the rightmost free position at a height, or null if there is none. `getWidth` is called only if another box
 * is at that height, because measuring a label is slow.
 */
function findRightmostPosition(
  y: number,
  getWidth: () => number,
  { left, right }: ChartRectangle,
  occupiedBoxes: readonly ChartRectangle[],
): number | null {
  const boxesAtHeight = occupiedBoxes.filter(({ top, bottom }) => top < y + HALF_HEIGHT && bottom > y - HALF_HEIGHT);
  if (boxesAtHeight.length === 0) return right;
  let x = right;
  for (const box of boxesAtHeight.toSorted((a, b) => b.right - a.right)) {
    if (x - getWidth() >= box.right + GAP) return x;
    x = Math.min(x, box.left - GAP);
  }
  return x - getWidth() >= left ? x : null;
}

/**
 * Returns a free position for a label: at the height `y` if possible, otherwise at the nearest free height below, and
 * only then above. If the plot is full, the label covers others.
 */
export function findFreeLabelPosition(
  y: number,
  getWidth: () => number,
  plot: ChartRectangle,
  occupiedBoxes: readonly ChartRectangle[],
): LabelPosition {
  const below = occupiedBoxes.map(({ bottom }) => bottom + HALF_HEIGHT).filter((at) => at > y && at <= plot.bottom);
  const above = occupiedBoxes.map(({ top }) => top - HALF_HEIGHT).filter((at) => at < y && at >= plot.top);
  for (const at of [y, ...below.toSorted((a, b) => a - b), ...above.toSorted((a, b) => b - a)]) {
    const x = findRightmostPosition(at, getWidth, plot, occupiedBoxes);
    if (x !== null) return { x, y: at };
  }
  return { x: plot.right, y };
}

/**
 * The smallest free width, in pixels, for which labels are shortened to fit beside a tall element that covers part of
 * the chart. If less is free, labels aren't shortened for this element and may be placed above or below it.
 */
const MIN_LABEL_SPACE = 160;

/**
 * Returns the maximum width of a price label. If a tall element covers a part of the chart, the label should fit beside
 * this element, because there is little free space above and below it.
 */
export function getMaxLabelWidth(
  { left, right, top, bottom }: ChartRectangle,
  coveredAreas: readonly ChartRectangle[],
): number {
  const tallBoxes = coveredAreas.filter((box) => box.bottom - box.top > (bottom - top) / 2);
  const freeWidths = tallBoxes.map((box) => Math.max(right - box.right, box.left - left) - GAP);
  return Math.floor(Math.min(right - left, ...freeWidths.filter((freeWidth) => freeWidth >= MIN_LABEL_SPACE)));
}

/** Returns the rectangle that a placed label covers, which the next labels have to avoid. */
export function getLabelBox({ x, y }: LabelPosition, getWidth: () => number): ChartRectangle {
  return {
    right: x,
    top: y - HALF_HEIGHT,
    bottom: y + HALF_HEIGHT,
    get left() {
      return x - getWidth();
    },
  };
}
