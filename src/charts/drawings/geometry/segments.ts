/**
 * Geometry for painting drawings and for finding the one under the pointer. Positions are in pixels, with `y` growing
 * downwards.
 */
import { clamp } from '../../../foundation/helpers';
import type { Point } from '../../model/types';

export type Segment = readonly [from: Point, to: Point];

export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export function getDistance(a: Point, b: Point): number {
  return Math.hypot(b.x - a.x, b.y - a.y);
}

/** Returns the point at a fraction of the way from a to b, by default the middle. */
export function interpolatePoint(a: Point, b: Point, fraction = 0.5): Point {
  return { x: a.x + (b.x - a.x) * fraction, y: a.y + (b.y - a.y) * fraction };
}

export function splitIntoSegments(points: readonly Point[]): Segment[] {
  return points.slice(1).map((to, at) => [points[at] ?? to, to]);
}

function getDistanceToSegment(point: Point, [a, b]: Segment): number {
  const [dx, dy] = [b.x - a.x, b.y - a.y];
  const fraction = ((point.x - a.x) * dx + (point.y - a.y) * dy) / (dx * dx + dy * dy || 1);
  return getDistance(point, interpolatePoint(a, b, clamp(fraction, 0, 1)));
}

export function getDistanceToPolyline(point: Point, points: readonly Point[]): number {
  return Math.min(...splitIntoSegments(points).map((segment) => getDistanceToSegment(point, segment)));
}

export function createBox(a: Point, b: Point): Box {
  return { left: Math.min(a.x, b.x), top: Math.min(a.y, b.y), right: Math.max(a.x, b.x), bottom: Math.max(a.y, b.y) };
}

export function expandBoxByMargin(box: Box, marginX: number, marginY = marginX): Box {
  return { left: box.left - marginX, top: box.top - marginY, right: box.right + marginX, bottom: box.bottom + marginY };
}

export function isInBox({ x, y }: Point, box: Box): boolean {
  return x >= box.left && x <= box.right && y >= box.top && y <= box.bottom;
}

export function getTopEdge({ left, top, right }: Box): Segment {
  return [
    { x: left, y: top },
    { x: right, y: top },
  ];
}

/** Returns the four corners in order, with the first one again at the end. */
export function getClosedBoxOutline(box: Box): Point[] {
  const [start, next] = getTopEdge(box);
  return [start, next, { x: box.right, y: box.bottom }, { x: box.left, y: box.bottom }, start];
}

/**
 * Whether a point is inside a polygon. The polygon's last point must equal its first. The point is inside if a ray from
 * it crosses the outline an odd number of times.
 */
export function isInPolygon({ x, y }: Point, points: readonly Point[]): boolean {
  const crossed = splitIntoSegments(points).filter(
    ([a, b]) => a.y > y !== b.y > y && x < interpolatePoint(a, b, (y - a.y) / (b.y - a.y)).x,
  );
  return crossed.length % 2 === 1;
}

/** Returns the part of the segment inside the box, or null if there is none (Liang–Barsky algorithm). */
export function clipSegmentToBox([a, b]: Segment, box: Box): Segment | null {
  let entry = 0;
  let exit = 1;
  const edges = [
    [a.x - b.x, a.x - box.left],
    [b.x - a.x, box.right - a.x],
    [a.y - b.y, a.y - box.top],
    [b.y - a.y, box.bottom - a.y],
  ] as const;
  for (const [outward, distance] of edges) {
    if (outward < 0) entry = Math.max(entry, distance / outward);
    else if (outward > 0) exit = Math.min(exit, distance / outward);
    else if (distance < 0) return null;
  }
  if (entry > exit) return null;
  return [entry > 0 ? interpolatePoint(a, b, entry) : a, exit < 1 ? interpolatePoint(a, b, exit) : b];
}

/**
 * Returns a point on the ray from a through b that is outside the plot, so that a line to that point reaches the plot's
 * edge.
 */
export function extendRayBeyondPlot(a: Point, b: Point, plot: Box): Point {
  if (a.x === b.x) return { x: a.x, y: b.y < a.y ? plot.top - 4000 : plot.bottom + 4000 };
  const x = b.x > a.x ? plot.right + 40 : plot.left - 40;
  return interpolatePoint(a, b, (x - a.x) / (b.x - a.x));
}
