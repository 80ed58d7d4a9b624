// Checks that are the same for all sprite sheets.
import type { Cell } from '../../src/themes/scene/cell';
import type { Pixels } from './set';

/** A fainter pixel counts as the edge of a shadow, not as part of the picture. */
const VISIBLE = 40;

/** The smallest rectangle around what is painted in a cell; undefined for an empty cell. */
export function findPaintedArea({ data, width: stride }: Pixels, [left, top, width, height]: Cell): Cell | undefined {
  let [minX, minY, maxX, maxY] = [Infinity, Infinity, -1, -1];
  for (let y = top; y < top + height; y++) {
    for (let x = left; x < left + width; x++) {
      if ((data[4 * (y * stride + x) + 3] ?? 0) < VISIBLE) continue;
      minX = Math.min(minX, x);
      minY = Math.min(minY, y);
      maxX = Math.max(maxX, x);
      maxY = y;
    }
  }
  return maxX < 0 ? undefined : [minX, minY, maxX - minX + 1, maxY - minY + 1];
}

/** Returns what is wrong: a cell is empty, or its picture touches the cell's edge, where the app would cut it off. */
export function findCellFaults(pixels: Pixels, cells: Readonly<Record<string, Cell>>): string[] {
  return Object.entries(cells).flatMap(([name, cell]) => {
    const figure = findPaintedArea(pixels, cell);
    if (!figure) return [`has nothing in "${name}"`];
    const [[x, y, width, height], [left, top, across, down]] = [figure, cell];
    const clear = x > left && y > top && x + width < left + across && y + height < top + down;
    return clear ? [] : [`touches the edge of "${name}"`];
  });
}

export const getCellCorners = (cells: Readonly<Record<string, Cell>>): { x: number; y: number }[] =>
  Object.values(cells).flatMap(([x, y, width, height]) => [
    { x, y },
    { x: x + width, y: y + height },
  ]);
