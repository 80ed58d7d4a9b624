/** The possible distances between labels on the time axis. */
import { DAY, HOUR, MINUTE, SECOND } from '../../foundation/time/durations';

export type TimeUnit = 's' | 'm' | 'h' | 'd' | 'M' | 'Y';
export interface TimeStep {
  unit: TimeUnit;
  count: number;
}

const UNIT_LENGTHS: Readonly<Record<TimeUnit, number>> = {
  s: SECOND,
  m: MINUTE,
  h: HOUR,
  d: DAY,
  M: 30 * DAY,
  Y: 365 * DAY,
};
const UNIT_COUNTS: readonly (readonly [TimeUnit, readonly number[]])[] = [
  ['s', [1, 5, 15, 30]],
  ['m', [1, 5, 15, 30]],
  ['h', [1, 2, 3, 6, 12]],
  ['d', [1, 2, 7, 14]],
  ['M', [1, 3, 6]],
  ['Y', [1]],
];
const STEPS: readonly TimeStep[] = UNIT_COUNTS.flatMap(([unit, counts]) => counts.map((count) => ({ unit, count })));
const YEAR: TimeStep = { unit: 'Y', count: 1 };

function getStepLength({ unit, count }: TimeStep): number {
  return UNIT_LENGTHS[unit] * count;
}

/**
 * Returns the shortest useful step between time labels for bars of this length. With this step, each bar can have a
 * label. Labels can't be placed between bars.
 */
function getShortestStep(barLengthMs: number): TimeStep {
  if (barLengthMs >= UNIT_LENGTHS.Y) return YEAR;
  if (barLengthMs >= 28 * DAY) return { unit: 'M', count: 1 };
  if (barLengthMs >= DAY) return { unit: 'd', count: 1 };
  const unit = barLengthMs >= HOUR ? 'h' : barLengthMs >= MINUTE ? 'm' : 's';
  return { unit, count: Math.max(1, Math.round(barLengthMs / UNIT_LENGTHS[unit])) };
}

/**
 * Returns the shortest step between labels that is at least `minLengthMs` milliseconds long, or one year if there is
 * none. If a bar is longer than this step, returns a step with which each bar can have a label.
 */
export function chooseTimeLabelStep(minLengthMs: number, barLengthMs: number): TimeStep {
  const step = STEPS.find((candidate) => getStepLength(candidate) >= minLengthMs) ?? YEAR;
  return getStepLength(step) < barLengthMs ? getShortestStep(barLengthMs) : step;
}
