/** A tool tells once what its drawing is made of. Painting, the hit test, the label, the bell and the price tags all read that. */
import type { Point } from '../../model/types';
import type { Box, Segment } from '../geometry/segments';
import type { TimePricePoint, DrawingCoordinates } from '../geometry/coordinates';
import { ends, type DrawingPoints, type Sketch } from './drawing';
import type { DrawingStyle } from './style';

/** Where a shape differs from the drawing's own style. */
export interface ShapeStyle {
  color?: string;
  alpha?: number;
  w?: number;
  dash?: readonly number[];
}

export type Shape =
  /** A `guide` is only seen: no press takes the drawing by it. */
  | { kind: 'line'; points: readonly Point[]; pen?: ShapeStyle; guide?: boolean }
  /** From `x` to the plot's right edge. */
  | { kind: 'level'; x: number; y: number; pen?: ShapeStyle }
  /** Over the plot's whole height. */
  | { kind: 'upright'; x: number; pen?: ShapeStyle }
  /** Filled. A drawing that is picked can be taken anywhere inside. */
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

/** A drawing on the screen. */
export interface DrawingFigure {
  shapes: readonly Shape[];
  /** What its label is written along, and its bell hangs on. */
  spine?: Segment;
  /** How far a press is from it, where the shapes don't tell. */
  near?(press: Point): number;
  /** Marks it in place of the dots on its handles. */
  dots?: readonly Point[];
  frame?: Box;
}

/** How a chart writes. */
export interface TextMeasurer {
  size: number;
  widthOf(text: string, size: number): number;
}

export interface PlacedDrawing {
  drawing: Sketch;
  style: DrawingStyle;
  /** Its ends on the screen. */
  a: Point;
  b: Point;
  view: DrawingCoordinates;
  lettering: TextMeasurer;
}

/** A point that a drawing is reshaped by. */
export interface DrawingHandle {
  key: 'a' | 'b' | 'ab' | 'ba' | 'c';
  spot: TimePricePoint;
  /** What changes when it is put there. */
  put(to: TimePricePoint): DrawingPoints;
}

export interface DrawingTool {
  /** The Russian phrase. */
  name: string;
  /** A path on a grid of 24 × 24. */
  icon: string;
  /** How many points make it. One point moves only as a whole. */
  pts: 1 | 2 | 3 | 'path';
  /** It stands in the middle of a candle on every timeframe. */
  centred?: boolean;
  /** A coordinate that means nothing to it. */
  ignores?: keyof TimePricePoint;
  /** Its price stands on the scale even while it isn't picked. */
  level?: boolean;
  handles(drawing: Sketch, view: DrawingCoordinates): DrawingHandle[];
  figure(placed: PlacedDrawing): DrawingFigure;
  /** From when to when a price can cross it. Only a tool that has this can carry an alert. */
  lasts?(a: TimePricePoint, b: TimePricePoint): readonly [from: number, to: number];
}

export function getPointHandle(drawing: Sketch): DrawingHandle[] {
  return [{ key: 'a', spot: ends(drawing)[0], put: (a) => ({ a }) }];
}

export function getEndHandles(drawing: Sketch): DrawingHandle[] {
  return [...getPointHandle(drawing), { key: 'b', spot: ends(drawing)[1], put: (b) => ({ b }) }];
}

export function getCornerHandles(drawing: Sketch): DrawingHandle[] {
  const [a, b] = ends(drawing);
  return [
    ...getEndHandles(drawing),
    { key: 'ab', spot: { t: a.t, v: b.v }, put: ({ t, v }) => ({ a: { t, v: a.v }, b: { t: b.t, v } }) },
    { key: 'ba', spot: { t: b.t, v: a.v }, put: ({ t, v }) => ({ a: { t: a.t, v }, b: { t, v: b.v } }) },
  ];
}

export function getTimeSpan(a: TimePricePoint, b: TimePricePoint): readonly [number, number] {
  return [Math.min(a.t, b.t), Math.max(a.t, b.t)];
}

export function forever(): readonly [number, number] {
  return [-Infinity, Infinity];
}

export function createLineFigure(from: Point, to: Point): DrawingFigure {
  return { shapes: [{ kind: 'line', points: [from, to] }], spine: [from, to] };
}

/** An outline over a tint. */
export function createTintedArea(points: readonly Point[], guide = false): Shape[] {
  return [
    { kind: 'area', points, pen: { alpha: 0.12 } },
    { kind: 'line', points, guide },
  ];
}

/** A filled head with its tip at `tip`, pointing the way of `angle`. */
export function head(tip: Point, angle: number, depth: number, width: number, pen?: ShapeStyle): Shape {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const corner = (side: number): Point => ({
    x: tip.x - depth * cos - side * sin,
    y: tip.y - depth * sin + side * cos,
  });
  return { kind: 'area', points: [tip, corner(width / 2), corner(-width / 2), tip], pen };
}

/** A small ring in an icon's path. */
export function ring(x: number, y: number): string {
  return `M${x - 2} ${y}a2 2 0 1 0 4 0a2 2 0 1 0-4 0`;
}
