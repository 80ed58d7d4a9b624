/** Computes the texts and positions of the labels on the time axis. */
import { binarySearch } from '../../foundation/lists';
import { DAY } from '../../foundation/time/durations';
import { getAverageIntervalMs } from './points';
import { chooseTimeLabelStep } from './time-steps';
import { formatBarTime, getCalendarUnitKey, formatTimeAxisLabel, getLabelledMoment } from './time-labels';

/** The visible part of a chart. All positions and widths are in pixels. */
export interface TimeAxisInput {
  /** The index of the first bar to paint. */
  i0: number;
  /** The index of the last bar to paint. */
  i1: number;
  points: readonly { readonly t: number }[];
  /** The length of a bar in milliseconds. By default it is the average time between two points. */
  tfMs?: number | null;
  /** Returns the horizontal centre of a bar. */
  x(bar: number): number;
  /** The distance between the centres of two neighbouring bars. */
  slot: number;
  left: number;
  width: number;
  fontPx: number;
}

export interface TimeLabel {
  x: number;
  text: string;
}

/** The ideal width per label in pixels, for a font of 10.5 px. */
const IDEAL_LABEL_WIDTH = 74;
/** The smallest width per label in pixels, for a font of 10.5 px. */
const MIN_LABEL_WIDTH = 56;
/** The approximate distance in pixels between time labels that are evenly spaced, for a font of 10.5 px. */
const EVEN_LABEL_WIDTH = 120;
const EDGE_MARGIN = 20;

/**
 * Returns the index of the first bar at or after `from` that begins a new calendar unit, such as a day or a month.
 * Returns `last` + 1 if there is none.
 */
function findNextUnitStart(getUnit: (bar: number) => string, from: number, last: number): number {
  const before = getUnit(from - 1);
  let same = from - 1;
  let other = from;
  for (let leap = 2; other <= last && getUnit(other) === before; leap *= 2) [same, other] = [other, other + leap];
  return binarySearch(same + 1, Math.min(other, last + 1), (bar) => getUnit(bar) === before);
}

/**
 * Creates labels at bars that begin a new calendar unit. These bars are found by binary search, because converting the
 * time of every bar to the user's time zone would be slow.
 */
function createCalendarLabels(
  { i0, i1, points, x, slot }: TimeAxisInput,
  barLengthMs: number,
  scale: number,
): TimeLabel[] {
  const step = chooseTimeLabelStep((getAverageIntervalMs(points) / slot) * IDEAL_LABEL_WIDTH * scale, barLengthMs);
  const timeOf = (i: number): number => getLabelledMoment(points[i]?.t ?? 0, barLengthMs);
  const getUnit = (i: number): string => getCalendarUnitKey(timeOf(i), step);
  const minBarDistance = Math.max(1, Math.ceil((MIN_LABEL_WIDTH * scale) / slot));
  const labels: TimeLabel[] = [];
  for (
    let i = findNextUnitStart(getUnit, Math.max(1, i0), i1);
    i <= i1;
    i = findNextUnitStart(getUnit, i + minBarDistance, i1)
  )
    labels.push({ x: x(i), text: formatTimeAxisLabel(timeOf(i), step, timeOf(i - 1)) });
  return labels;
}

function createEvenLabels(
  { i0, i1, points, x, slot, left, width }: TimeAxisInput,
  barLengthMs: number,
  scale: number,
): TimeLabel[] {
  const every = Math.max(1, Math.round((EVEN_LABEL_WIDTH * scale) / Math.max(1, slot)));
  // If labels are days apart, they show the date, because the time alone would mean nothing.
  const labelPrecision = every * barLengthMs < DAY ? barLengthMs : Math.max(barLengthMs, DAY);
  const labels: TimeLabel[] = [];
  for (let i = Math.max(0, i0 - (i0 % every)); i <= i1; i += every) {
    const point = points[i];
    if (point && x(i) > left + EDGE_MARGIN && x(i) < left + width - EDGE_MARGIN)
      labels.push({ x: x(i), text: formatBarTime(getLabelledMoment(point.t, barLengthMs), labelPrecision) });
  }
  return labels;
}

/**
 * Returns the labels of the time axis. They are placed where a new day, month or other unit begins, or at equal
 * distances if fewer than two such places are in view.
 */
export function computeTimeLabels(plot: TimeAxisInput): TimeLabel[] {
  const barLengthMs = plot.tfMs || getAverageIntervalMs(plot.points);
  const scale = plot.fontPx / 10.5;
  const labels = createCalendarLabels(plot, barLengthMs, scale);
  return labels.length < 2 && plot.i1 > plot.i0 ? createEvenLabels(plot, barLengthMs, scale) : labels;
}
