// Sorts triangles into a tree of nested boxes, so that a ray needs to be tested against only a few of them.

/**
 * Eight numbers per node: its box (six), then, as whole numbers, its first child or triangle and its number of
 * triangles.
 */
export const NODE = 8;
const BINS = 12;
const LEAF = 3;

export interface BoxTree {
  boxes: Float32Array;
  links: Int32Array;
  /** The triangles in the order of the tree's leaves. */
  order: Uint32Array;
}

function empty(box: Float32Array, at: number): void {
  box[at] = box[at + 1] = box[at + 2] = Infinity;
  box[at + 3] = box[at + 4] = box[at + 5] = -Infinity;
}

function grow(box: Float32Array, at: number, by: Float32Array, from: number): void {
  for (let axis = 0; axis < 3; axis++) {
    if (by[from + axis] < box[at + axis]) box[at + axis] = by[from + axis];
    if (by[from + axis + 3] > box[at + axis + 3]) box[at + axis + 3] = by[from + axis + 3];
  }
}

function area(box: Float32Array): number {
  const x = box[3] - box[0];
  const y = box[4] - box[1];
  const z = box[5] - box[2];
  return x * y + y * z + z * x;
}

function boundsOf(corners: readonly number[]): Float32Array {
  const bounds = new Float32Array((corners.length / 9) * 6);
  for (let i = 0; i < corners.length / 9; i++)
    for (let axis = 0; axis < 3; axis++) {
      const at = i * 9 + axis;
      bounds[i * 6 + axis] = Math.min(corners[at], corners[at + 3], corners[at + 6]) - 2e-4;
      bounds[i * 6 + axis + 3] = Math.max(corners[at], corners[at + 3], corners[at + 6]) + 2e-4;
    }
  return bounds;
}

const binBoxes = new Float32Array(BINS * 6);
const binCounts = new Int32Array(BINS);
const costAbove = new Float64Array(BINS);
const sweep = new Float32Array(6);

/**
 * Returns the plane that splits the triangles best: with the smallest sum of surface times number of triangles. `at` is
 * twice its coordinate.
 */
function bestCut(bounds: Float32Array, members: Uint32Array): { axis: number; at: number } {
  const best = { axis: 0, at: -Infinity, cost: Infinity };
  for (let axis = 0; axis < 3; axis++) {
    let low = Infinity;
    let high = -Infinity;
    for (const i of members) {
      const middle = bounds[i * 6 + axis] + bounds[i * 6 + axis + 3];
      if (middle < low) low = middle;
      if (middle > high) high = middle;
    }
    const width = (high - low) / BINS;
    if (width < 1e-5) continue;
    binCounts.fill(0);
    for (let bin = 0; bin < BINS; bin++) empty(binBoxes, bin * 6);
    for (const i of members) {
      const bin = Math.min(BINS - 1, Math.floor((bounds[i * 6 + axis] + bounds[i * 6 + axis + 3] - low) / width));
      binCounts[bin]++;
      grow(binBoxes, bin * 6, bounds, i * 6);
    }
    empty(sweep, 0);
    for (let bin = BINS - 1, count = 0; bin > 0; bin--) {
      grow(sweep, 0, binBoxes, bin * 6);
      costAbove[bin] = area(sweep) * (count += binCounts[bin]);
    }
    empty(sweep, 0);
    for (let bin = 1, count = 0; bin < BINS; bin++) {
      grow(sweep, 0, binBoxes, (bin - 1) * 6);
      const cost = area(sweep) * (count += binCounts[bin - 1]) + costAbove[bin];
      if (cost < best.cost) Object.assign(best, { axis, at: low + bin * width, cost });
    }
  }
  return best;
}

/** Moves the triangles below the best plane to the front, and returns their number. */
function divide(bounds: Float32Array, members: Uint32Array): number {
  const { axis, at } = bestCut(bounds, members);
  let below = 0;
  for (let k = 0; k < members.length; k++) {
    const i = members[k];
    if (bounds[i * 6 + axis] + bounds[i * 6 + axis + 3] >= at) continue;
    members[k] = members[below];
    members[below++] = i;
  }
  return below > 0 && below < members.length ? below : members.length >> 1;
}

export function buildBoxTree(corners: readonly number[]): BoxTree {
  const bounds = boundsOf(corners);
  const order = Uint32Array.from({ length: corners.length / 9 }, (_, i) => i);
  const boxes = new Float32Array(order.length * 2 * NODE);
  const links = new Int32Array(boxes.buffer);
  let free = NODE;
  const fill = (node: number, first: number, count: number): void => {
    const members = order.subarray(first, first + count);
    empty(boxes, node);
    for (const i of members) grow(boxes, node, bounds, i * 6);
    if (count <= LEAF) return links.set([first, count], node + 6);
    const below = divide(bounds, members);
    const child = (links[node + 6] = free);
    free += 2 * NODE;
    fill(child, first, below);
    fill(child + NODE, first + below, count - below);
  };
  fill(0, 0, order.length);
  return { boxes, links, order };
}
