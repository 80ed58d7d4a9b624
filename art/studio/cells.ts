// What every sheet of sprites must keep to.
import type { Cell } from '../../src/themes/scene/cell';
import type { Pixels } from './set';

/** Fainter than this, a pixel is only the fringe of a shadow. */
const VISIBLE = 40;

/** The smallest rectangle around what is painted inside a cell; none when nothing is. */
export function paintedIn({ data, width: stride }: Pixels, [left, top, width, height]: Cell): Cell | undefined {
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

/** Each cell holds a figure, and none reaches its cell's edge, where the app would cut it. */
export function cellFaults(pixels: Pixels, cells: Readonly<Record<string, Cell>>): string[] {
  return Object.entries(cells).flatMap(([name, cell]) => {
    const figure = paintedIn(pixels, cell);
    if (!figure) return [`has nothing in "${name}"`];
    const [[x, y, width, height], [left, top, across, down]] = [figure, cell];
    const clear = x > left && y > top && x + width < left + across && y + height < top + down;
    return clear ? [] : [`touches the edge of "${name}"`];
  });
}

export const cornersOf = (cells: Readonly<Record<string, Cell>>): { x: number; y: number }[] =>
  Object.values(cells).flatMap(([x, y, width, height]) => [
    { x, y },
    { x: x + width, y: y + height },
  ]);
