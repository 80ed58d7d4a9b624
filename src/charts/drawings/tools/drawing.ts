/**
 * A drawing as it is stored in the diary. Its points have times and prices, so that they are right on every timeframe.
 */
import { isFiniteNumber, isRecord } from '../../../foundation/type-guards';
import type { TimePricePoint } from '../geometry/coordinates';

export type ToolId =
  | 'trend'
  | 'ray'
  | 'xline'
  | 'arrow'
  | 'hline'
  | 'hray'
  | 'vline'
  | 'channel'
  | 'rect'
  | 'ellipse'
  | 'brush'
  | 'fib'
  | 'measure'
  | 'text';

/** The stored style of a drawing. Values can be missing or invalid; `getDrawingStyle` replaces these with defaults. */
export interface StoredStyle {
  color?: string;
  w?: number;
  dash?: number;
  opacity?: number;
  textColor?: string;
  textSize?: number;
}

export interface DrawingPoints {
  /** The first point of the drawing. A brush stroke has `pts` instead. */
  a?: TimePricePoint;
  /** The second point, for drawings that need two. */
  b?: TimePricePoint;
  /** The points of a brush stroke. Other drawings have `a` and `b` instead. */
  pts?: TimePricePoint[];
  /** The difference in price between the two lines of a channel. */
  off?: number;
}

export interface DrawingPatch extends StoredStyle, DrawingPoints {
  /** The text of a text drawing, or the label that the user has added to another drawing. */
  text?: string;
  showText?: boolean;
  lock?: boolean;
  /** The shortest timeframe on which the drawing is visible, in milliseconds; 0 is no limit. */
  minTf?: number;
  /** The longest timeframe on which the drawing is visible, in milliseconds; 0 is no limit. */
  maxTf?: number;
}

/** A drawing that has no id yet and can be unfinished. Functions that don't need the id take this type, too. */
export interface DrawingSketch extends DrawingPatch {
  type: ToolId;
}

export interface Drawing extends DrawingSketch {
  id: string;
  /**
   * When the user last placed the drawing, or when its prices were last adjusted for a share split. Only later splits
   * adjust them again.
   */
  setAt?: number;
  /** How many shares one share has become through splits since the user placed the drawing. */
  units?: number;
  /**
   * The points as the user placed them, before any share split. Only an earlier version of the app has stored these.
   */
  asSet?: DrawingPoints;
}

export const MAX_BRUSH_POINTS = 90;
export const MAX_DRAWING_TEXT_LENGTH = 120;
/** The latest time that a `Date` can have, in milliseconds. */
const MAX_DATE_MS = 8.64e15;
const UNKNOWN_POINT: TimePricePoint = { t: NaN, v: NaN };

export function isTimePricePoint(value: unknown): value is TimePricePoint {
  return (
    isRecord(value) && isFiniteNumber(value['t']) && Math.abs(value['t']) <= MAX_DATE_MS && isFiniteNumber(value['v'])
  );
}

export function isBrushPath(value: unknown): value is TimePricePoint[] {
  return Array.isArray(value) && value.length >= 2 && value.length <= MAX_BRUSH_POINTS && value.every(isTimePricePoint);
}

/** Returns the first and the last point of a drawing. They are the same if the drawing has a single point. */
export function getDrawingEnds({
  type,
  a = UNKNOWN_POINT,
  b = a,
  pts = [],
}: DrawingSketch): readonly [a: TimePricePoint, b: TimePricePoint] {
  return type === 'brush' ? [pts[0] ?? UNKNOWN_POINT, pts.at(-1) ?? UNKNOWN_POINT] : [a, b];
}

/** Copies only the fields that place a drawing on the chart. Fields that aren't set are left out. */
export function pickDrawingPoints({ a, b, pts, off }: DrawingPoints): DrawingPoints {
  return { ...(a && { a }), ...(b && { b }), ...(pts && { pts }), ...(off !== undefined && { off }) };
}

/** Returns a price after a share split in which one share became `splitRatio` shares. */
export const adjustPriceForSplit = (price: number, splitRatio: number): number =>
  Number((price / splitRatio).toPrecision(12));

export function adjustPointsForSplit({ a, b, pts, off }: DrawingPoints, splitRatio: number): DrawingPoints {
  const adjustPoint = (point: TimePricePoint): TimePricePoint => ({
    ...point,
    v: adjustPriceForSplit(point.v, splitRatio),
  });
  return pickDrawingPoints({
    a: a && adjustPoint(a),
    b: b && adjustPoint(b),
    pts: pts?.map(adjustPoint),
    off: off === undefined ? off : adjustPriceForSplit(off, splitRatio),
  });
}

export function getLatestPointTime({ a, b, pts = [] }: DrawingPoints): number {
  return Math.max(...[a, b, ...pts].map((point) => point?.t ?? -Infinity));
}

export function getChannelPriceOffset({ off: priceOffset }: DrawingPoints): number {
  return isFiniteNumber(priceOffset) ? priceOffset : 0;
}

export function normalizeDrawingText(text: string): string {
  return text.replace(/\s+/g, ' ').trim().slice(0, MAX_DRAWING_TEXT_LENGTH);
}
