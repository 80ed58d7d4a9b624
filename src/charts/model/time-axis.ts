/** Which bars carry a label on the time axis. Knows places and moments, no canvas. */
import { binarySearch } from '../../foundation/lists';
import { DAY } from '../../foundation/time/durations';
import { spacing } from './points';
import { chooseTimeStep } from './time-steps';
import { formatBarLabel, getCalendarUnit, formatCalendarLabel } from './time-labels';

/** All places in px. */
export interface TimeAxisInput {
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

/** The first bar from `from` on that lies in another cell than the bar before it, or one past `last`. */
function nextTurn(cell: (bar: number) => string, from: number, last: number): number {
  const before = cell(from - 1);
  let same = from - 1;
  let other = from;
  for (let leap = 2; other <= last && cell(other) === before; leap *= 2) [same, other] = [other, other + leap];
  return binarySearch(same + 1, Math.min(other, last + 1), (bar) => cell(bar) === before);
}

/** Leaps from turn to turn: asking the time zone about every bar would cost more than all the painting. */
function cellLabels({ i0, i1, points, x, slot }: TimeAxisInput, bar: number, scale: number): TimeLabel[] {
  const step = chooseTimeStep((spacing(points) / slot) * ROOM * scale, bar);
  const timeOf = (i: number): number => points[i]?.t ?? 0;
  const cell = (i: number): string => getCalendarUnit(timeOf(i), step);
  const apart = Math.max(1, Math.ceil((LEAST_ROOM * scale) / slot));
  const labels: TimeLabel[] = [];
  for (let i = nextTurn(cell, Math.max(1, i0), i1); i <= i1; i = nextTurn(cell, i + apart, i1))
    labels.push({ x: x(i), text: formatCalendarLabel(timeOf(i), step, timeOf(i - 1)) });
  return labels;
}

function evenLabels({ i0, i1, points, x, slot, left, width }: TimeAxisInput, bar: number, scale: number): TimeLabel[] {
  const every = Math.max(1, Math.round((EVEN_ROOM * scale) / Math.max(1, slot)));
  // Where days lie between two labels, the hour alone would say nothing.
  const told = every * bar < DAY ? bar : Math.max(bar, DAY);
  const labels: TimeLabel[] = [];
  for (let i = Math.max(0, i0 - (i0 % every)); i <= i1; i += every) {
    const point = points[i];
    if (point && x(i) > left + MARGIN && x(i) < left + width - MARGIN)
      labels.push({ x: x(i), text: formatBarLabel(point.t, told) });
  }
  return labels;
}

/** Labels stand where the calendar turns; a view without such turns gets them evenly. */
export function computeTimeLabels(plot: TimeAxisInput): TimeLabel[] {
  const bar = plot.tfMs || spacing(plot.points);
  const scale = plot.fontPx / 10.5;
  const labels = cellLabels(plot, bar, scale);
  return labels.length < 2 && plot.i1 > plot.i0 ? evenLabels(plot, bar, scale) : labels;
}
