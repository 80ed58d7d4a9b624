/** The position and size of a tile in pixels, relative to the window. */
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

export function isPointInside({ x, y }: Point, { left, top, width, height }: TileBounds): boolean {
  return x >= left && x <= left + width && y >= top && y <= top + height;
}

/**
 * Finds the place for a dragged tile: the index of the other tile that is nearest to the pointer, and whether the
 * dragged tile goes after it. Returns null if there are no other tiles.
 */
export function findTileDropPosition(
  pointer: Point,
  otherTiles: readonly TileBounds[],
): { tile: number; after: boolean } | null {
  const distances = otherTiles.map(({ left, top, width, height }) =>
    Math.hypot(left + width / 2 - pointer.x, top + height / 2 - pointer.y),
  );
  const tile = distances.indexOf(Math.min(...distances));
  const nearest = otherTiles[tile];
  if (!nearest) return null;
  const lowerEdge = nearest.top + nearest.height * 0.75;
  const isInRow = pointer.y >= nearest.top && pointer.y <= lowerEdge;
  return { tile, after: pointer.y > lowerEdge || (isInRow && pointer.x > nearest.left + nearest.width / 2) };
}
