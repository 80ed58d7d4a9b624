/** A drawing as the diary keeps it: by times and prices, so that it stands in place on every timeframe. */
import { isNumber, isRecord } from '../../../foundation/type-guards';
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

/** As stored: any of it may be missing or wrong. `styleOf` tells what counts. */
export interface StoredStyle {
  color?: string;
  w?: number;
  dash?: number;
  opacity?: number;
  textColor?: string;
  textSize?: number;
}

export interface DrawingPoints {
  /** A brush has `pts`; all others have `a`, and most of them `b`. */
  a?: TimePricePoint;
  b?: TimePricePoint;
  pts?: TimePricePoint[];
  /** How far in price a channel's second line lies from its first. */
  off?: number;
}

export interface DrawingPatch extends StoredStyle, DrawingPoints {
  /** The text itself, or a label along the drawing. */
  text?: string;
  showText?: boolean;
  lock?: boolean;
  /** It is shown only on candles at least and at most so long; 0 is no bound. */
  minTf?: number;
  maxTf?: number;
}

/** What is painted: a drawing that may still be in the making. */
export interface Sketch extends DrawingPatch {
  type: ToolId;
}

export interface Drawing extends Sketch {
  id: string;
  /** Since when its prices are in their units, and how many of these were one when it was drawn: a share's split has changed both. */
  setAt?: number;
  units?: number;
  /** An earlier version kept the place itself where it was drawn. */
  asSet?: DrawingPoints;
}

export const MAX_PATH = 90;
export const MAX_TEXT = 120;
/** The farthest moment that a date can hold. */
const END_OF_TIME = 8.64e15;
const NOWHERE: TimePricePoint = { t: NaN, v: NaN };

export function isTimePricePoint(value: unknown): value is TimePricePoint {
  return isRecord(value) && isNumber(value['t']) && Math.abs(value['t']) <= END_OF_TIME && isNumber(value['v']);
}

export function isPath(value: unknown): value is TimePricePoint[] {
  return Array.isArray(value) && value.length >= 2 && value.length <= MAX_PATH && value.every(isTimePricePoint);
}

/** Its first and its last point; one and the same where it has only one. */
export function ends({ type, a = NOWHERE, b = a, pts = [] }: Sketch): readonly [a: TimePricePoint, b: TimePricePoint] {
  return type === 'brush' ? [pts[0] ?? NOWHERE, pts.at(-1) ?? NOWHERE] : [a, b];
}

export function pickPoints({ a, b, pts, off }: DrawingPoints): DrawingPoints {
  return { ...(a && { a }), ...(b && { b }), ...(pts && { pts }), ...(off !== undefined && { off }) };
}

/** The price of a unit of which there are so many now. */
export const adjustPriceForSplit = (price: number, units: number): number => Number((price / units).toPrecision(12));

export function adjustPointsForSplit({ a, b, pts, off }: DrawingPoints, units: number): DrawingPoints {
  const moved = (spot: TimePricePoint): TimePricePoint => ({ ...spot, v: adjustPriceForSplit(spot.v, units) });
  return pickPoints({
    a: a && moved(a),
    b: b && moved(b),
    pts: pts?.map(moved),
    off: off === undefined ? off : adjustPriceForSplit(off, units),
  });
}

export function getLastPointTime({ a, b, pts = [] }: DrawingPoints): number {
  return Math.max(...[a, b, ...pts].map((spot) => spot?.t ?? -Infinity));
}

export function getChannelWidth({ off }: DrawingPoints): number {
  return isNumber(off) ? off : 0;
}

export function cleanLabelText(text: string): string {
  return text.replace(/\s+/g, ' ').trim().slice(0, MAX_TEXT);
}
