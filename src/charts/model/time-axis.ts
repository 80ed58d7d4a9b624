/** Which bars carry a label on the time axis. Knows places and moments, no canvas. */
import { DAY } from '../../foundation/time/durations';
import { timeStep } from './time-steps';
import { barText, cellOf, cellText } from './time-texts';

/** All places in px. */
export interface TimePlot {
  /** The first and the last bar that is painted. */
  i0: number;
  i1: number;
  points: readonly { readonly t: number }[];
  /** The length of a bar; without one, what lies between two on average. */
  tfMs?: number | null;
  /** The middle of a bar. */
  x(bar: number): number;
  /** How much room one bar has. */
  slot: number;
  left: number;
  width: number;
  fontPx: number;
}

export interface TimeLabel {
  x: number;
  text: string;
}

/** For texts of 10.5 px: the room that a label should have, must have, and has when all stand evenly. */
const ROOM = 74;
const LEAST_ROOM = 56;
const EVEN_ROOM = 120;
const MARGIN = 20;

function spacing(points: readonly { readonly t: number }[]): number {
  const first = points[0];
  const last = points.at(-1);
  return first && last && points.length > 1 ? (last.t - first.t) / (points.length - 1) : DAY;
}

function cellLabels({ i0, i1, points, x, slot }: TimePlot, bar: number, scale: number): TimeLabel[] {
  const step = timeStep((spacing(points) / slot) * ROOM * scale, bar);
  const labels: TimeLabel[] = [];
  let lastCell: string | null = null;
  for (let i = Math.max(0, i0 - 1); i <= i1; i++) {
    const point = points[i];
    if (!point) break;
    const cell = cellOf(point.t, step);
    const turns = lastCell !== null && lastCell !== cell;
    lastCell = cell;
    if (!turns) continue;
    const last = labels.at(-1);
    if (last && x(i) - last.x < LEAST_ROOM * scale) continue;
    labels.push({ x: x(i), text: cellText(point.t, step, points[i - 1]?.t ?? null) });
  }
  return labels;
}

function evenLabels({ i0, i1, points, x, slot, left, width }: TimePlot, bar: number, scale: number): TimeLabel[] {
  const every = Math.max(1, Math.round((EVEN_ROOM * scale) / Math.max(1, slot)));
  const labels: TimeLabel[] = [];
  for (let i = Math.max(0, i0 - (i0 % every)); i <= i1; i += every) {
    const point = points[i];
    if (point && x(i) > left + MARGIN && x(i) < left + width - MARGIN)
      labels.push({ x: x(i), text: barText(point.t, bar) });
  }
  return labels;
}

/** Labels stand where the calendar turns; a view without such turns gets them evenly. */
export function timeLabels(plot: TimePlot): TimeLabel[] {
  const bar = plot.tfMs || spacing(plot.points);
  const scale = plot.fontPx / 10.5;
  const labels = cellLabels(plot, bar, scale);
  return labels.length < 2 && plot.i1 > plot.i0 ? evenLabels(plot, bar, scale) : labels;
}
