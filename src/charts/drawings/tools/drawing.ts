/** A drawing as the diary keeps it: by times and prices, so that it stands in place on every timeframe. */
import { isNumber, isRecord } from '../../../foundation/untrusted';
import type { Spot } from '../geometry/view';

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
export interface Look {
  color?: string;
  w?: number;
  dash?: number;
  opacity?: number;
  textColor?: string;
  textSize?: number;
}

export interface Points {
  /** A brush has `pts`; all others have `a`, and most of them `b`. */
  a?: Spot;
  b?: Spot;
  pts?: Spot[];
  /** How far in price a channel's second line lies from its first. */
  off?: number;
}

export interface Patch extends Look, Points {
  /** The text itself, or a label along the drawing. */
  text?: string;
  showText?: boolean;
  lock?: boolean;
  /** It is shown only on candles at least and at most so long; 0 is no bound. */
  minTf?: number;
  maxTf?: number;
}

/** What is painted: a drawing that may still be in the making. */
export interface Sketch extends Patch {
  type: ToolId;
}

export interface Drawing extends Sketch {
  id: string;
  /** Since when its prices are in their units, and how many of these were one when it was drawn: a share's split has changed both. */
  setAt?: number;
  units?: number;
  /** An earlier version kept the place itself where it was drawn. */
  asSet?: Points;
}

export const MAX_PATH = 90;
export const MAX_TEXT = 120;
/** The farthest moment that a date can hold. */
const END_OF_TIME = 8.64e15;
const NOWHERE: Spot = { t: NaN, v: NaN };

export function isSpot(value: unknown): value is Spot {
  return isRecord(value) && isNumber(value['t']) && Math.abs(value['t']) <= END_OF_TIME && isNumber(value['v']);
}

export function isPath(value: unknown): value is Spot[] {
  return Array.isArray(value) && value.length >= 2 && value.length <= MAX_PATH && value.every(isSpot);
}

/** Its first and its last point; one and the same where it has only one. */
export function ends({ type, a = NOWHERE, b = a, pts = [] }: Sketch): readonly [a: Spot, b: Spot] {
  return type === 'brush' ? [pts[0] ?? NOWHERE, pts.at(-1) ?? NOWHERE] : [a, b];
}

export function pointsOf({ a, b, pts, off }: Points): Points {
  return { ...(a && { a }), ...(b && { b }), ...(pts && { pts }), ...(off !== undefined && { off }) };
}

/** The price of a unit of which there are so many now. */
export const inUnits = (price: number, units: number): number => Number((price / units).toPrecision(12));

export function pointsInUnits({ a, b, pts, off }: Points, units: number): Points {
  const moved = (spot: Spot): Spot => ({ ...spot, v: inUnits(spot.v, units) });
  return pointsOf({
    a: a && moved(a),
    b: b && moved(b),
    pts: pts?.map(moved),
    off: off === undefined ? off : inUnits(off, units),
  });
}

export function lastMoment({ a, b, pts = [] }: Points): number {
  return Math.max(...[a, b, ...pts].map((spot) => spot?.t ?? -Infinity));
}

export function widthOf({ off }: Points): number {
  return isNumber(off) ? off : 0;
}

export function cleanText(text: string): string {
  return text.replace(/\s+/g, ' ').trim().slice(0, MAX_TEXT);
}
