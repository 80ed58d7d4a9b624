/** Finds the place in which a dragged tile is dropped. All positions are in pixels, relative to the window. */

export interface TileBounds {
  left: number;
  top: number;
  width: number;
  height: number;
}

export interface Point {
  x: number;
  y: number;
}

export function isInside({ x, y }: Point, { left, top, width, height }: TileBounds): boolean {
  return x >= left && x <= left + width && y >= top && y <= top + height;
}

/**
 * Returns the index of the nearest other tile and whether the dragged tile comes after it, or null if there are no
 * other tiles.
 */
export function findDropPosition(
  pointer: Point,
  others: readonly TileBounds[],
): { tile: number; after: boolean } | null {
  const away = others.map(({ left, top, width, height }) =>
    Math.hypot(left + width / 2 - pointer.x, top + height / 2 - pointer.y),
  );
  const tile = away.indexOf(Math.min(...away));
  const box = others[tile];
  if (!box) return null;
  const low = box.top + box.height * 0.75;
  const level = pointer.y >= box.top && pointer.y <= low;
  return { tile, after: pointer.y > low || (level && pointer.x > box.left + box.width / 2) };
}
