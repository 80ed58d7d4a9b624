/** The definition of a drawing tool, which is used for painting, hit testing, alerts and all labels of a drawing. */
import type { Point } from '../../model/types';
import type { Box, Segment } from '../geometry/segments';
import type { TimePricePoint, DrawingCoordinates } from '../geometry/coordinates';
import { getDrawingEnds, type DrawingPoints, type DrawingSketch } from './drawing';
import type { DrawingStyle } from './drawing-style';

/** Style values of a single shape that override those of the drawing. */
export interface ShapeStyle {
  color?: string;
  alpha?: number;
  w?: number;
  dash?: readonly number[];
}

export type Shape =
  /**
   * A line through the points. If `guide` is true, the line is ignored when the app looks for the drawing under the
   * pointer.
   */
  | { kind: 'line'; points: readonly Point[]; pen?: ShapeStyle; guide?: boolean }
  /** A horizontal line from `x` to the plot's right edge. */
  | { kind: 'level'; x: number; y: number; pen?: ShapeStyle }
  /** A vertical line over the plot's whole height. */
  | { kind: 'upright'; x: number; pen?: ShapeStyle }
  /**
   * A filled area. Hit tests ignore the area unless the drawing is selected, so that the user can otherwise pan the
   * chart there.
   */
  | { kind: 'area'; points: readonly Point[]; pen?: ShapeStyle }
  | { kind: 'plate'; box: Box; pen: ShapeStyle }
  | {
      kind: 'words';
      text: string;
      at: Point;
      size: number;
      baseline: 'middle' | 'bottom';
      pen?: ShapeStyle;
      plain?: true;
    };

/** The shapes of a drawing in screen coordinates. */
export interface DrawingGeometry {
  /** The shapes in the order in which they are painted: later shapes cover earlier ones. */
  shapes: readonly Shape[];
  /** The line along which the label is written, and at whose end the alert's bell is painted. */
  labelLine?: Segment;
  /**
   * Returns an additional distance from a press to the drawing, in pixels. Only needed if the drawing can also be
   * selected beside its shapes, for example anywhere in the box of a text. The smallest of this distance and those to
   * the shapes counts.
   */
  near?(press: Point): number;
  /**
   * The positions of the dots that mark a drawing while it is selected or under the mouse, if they aren't at its
   * handles.
   */
  dots?: readonly Point[];
  /** The frame that marks a drawing, instead of dots, while it is selected or under the mouse. */
  frame?: Box;
}

export interface TextMeasurer {
  size: number;
  measureWidth(text: string, size: number): number;
}

export interface PlacedDrawing {
  drawing: DrawingSketch;
  style: DrawingStyle;
  /** The drawing's first point, in screen coordinates. */
  a: Point;
  /** The drawing's last point, in screen coordinates. */
  b: Point;
  coordinates: DrawingCoordinates;
  textMeasurer: TextMeasurer;
}

/** A point by which the user can reshape a drawing. */
export interface DrawingHandle {
  key: 'a' | 'b' | 'ab' | 'ba' | 'c';
  point: TimePricePoint;
  /** Returns the points that change when the handle is moved to a new time and price. */
  getMovedPoints(to: TimePricePoint): DrawingPoints;
}

export interface DrawingTool {
  /** The Russian name, which is the key of its translations. */
  name: string;
  /** The path of an SVG icon in a box of 24 × 24. */
  icon: string;
  /**
   * The number of points that define a drawing, or "path" for a freehand line with many points. A freehand line and a
   * drawing with one point can only be moved as a whole.
   */
  pts: 1 | 2 | 3 | 'path';
  /** Whether the drawing is always placed in the middle of a candle. */
  centred?: boolean;
  /** The coordinate that this drawing doesn't use, such as the time of a horizontal line. */
  ignoredCoordinate?: keyof TimePricePoint;
  /**
   * Whether the drawing marks a price level. The price scale then always shows its price, and not only while the
   * drawing is selected. In demo trading, an order can be placed at this price.
   */
  level?: boolean;
  handles(drawing: DrawingSketch, coordinates: DrawingCoordinates): DrawingHandle[];
  getGeometry(placed: PlacedDrawing): DrawingGeometry;
  /**
   * Returns the time range in which the price can cross the drawing. Drawings of a tool without this method can't have
   * alerts.
   */
  getAlertTimeRange?(a: TimePricePoint, b: TimePricePoint): readonly [from: number, to: number];
}

export function getFirstPointHandles(drawing: DrawingSketch): DrawingHandle[] {
  return [{ key: 'a', point: getDrawingEnds(drawing)[0], getMovedPoints: (a) => ({ a }) }];
}

export function getEndpointHandles(drawing: DrawingSketch): DrawingHandle[] {
  return [
    ...getFirstPointHandles(drawing),
    { key: 'b', point: getDrawingEnds(drawing)[1], getMovedPoints: (b) => ({ b }) },
  ];
}

export function getCornerHandles(drawing: DrawingSketch): DrawingHandle[] {
  const [a, b] = getDrawingEnds(drawing);
  return [
    ...getEndpointHandles(drawing),
    { key: 'ab', point: { t: a.t, v: b.v }, getMovedPoints: ({ t, v }) => ({ a: { t, v: a.v }, b: { t: b.t, v } }) },
    { key: 'ba', point: { t: b.t, v: a.v }, getMovedPoints: ({ t, v }) => ({ a: { t: a.t, v }, b: { t, v: b.v } }) },
  ];
}

export function getTimeSpan(a: TimePricePoint, b: TimePricePoint): readonly [number, number] {
  return [Math.min(a.t, b.t), Math.max(a.t, b.t)];
}

export function getUnlimitedTimeSpan(): readonly [number, number] {
  return [-Infinity, Infinity];
}

export function createLineGeometry(from: Point, to: Point): DrawingGeometry {
  return { shapes: [{ kind: 'line', points: [from, to] }], labelLine: [from, to] };
}

export function createOutlinedArea(points: readonly Point[], isOutlineUnclickable = false): Shape[] {
  return [
    { kind: 'area', points, pen: { alpha: 0.12 } },
    { kind: 'line', points, guide: isOutlineUnclickable },
  ];
}

/** Returns a filled arrow head with its tip at `tip`, pointing in the direction of `angle` (in radians). */
export function createArrowHead(tip: Point, angle: number, length: number, width: number, pen?: ShapeStyle): Shape {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const corner = (side: number): Point => ({
    x: tip.x - length * cos - side * sin,
    y: tip.y - length * sin + side * cos,
  });
  return { kind: 'area', points: [tip, corner(width / 2), corner(-width / 2), tip], pen };
}

/** Returns the SVG path of a small circle, which marks a point in the icons of drawing tools. */
export function getIconCirclePath(x: number, y: number): string {
  return `M${x - 2} ${y}a2 2 0 1 0 4 0a2 2 0 1 0-4 0`;
}
