/** Where a dragged tile goes. All places in px of the window. */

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

/** Beside which of the other tiles it goes, and on which side; null in an empty grid. */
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
