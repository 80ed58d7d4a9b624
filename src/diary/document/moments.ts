import type { Day, EpochMilliseconds, Operation } from '../types';
import { isoAt } from '../../foundation/time/clock';
import { parseIso } from '../../foundation/time/days';
import { pad } from '../../foundation/helpers';

const CLOCK = /^(\d{1,2}):(\d{2})$/;

/** "HH:MM" of a moment on the device's clock. */
export function hhmm(ms: EpochMilliseconds): string {
  const date = new Date(ms);
  return `${pad(date.getHours())}:${pad(date.getMinutes())}`;
}

/** The moment of a time of day on the device's clock; noon without a time. */
export function momentOf(day: Day, time?: string | null): EpochMilliseconds {
  const clock = CLOCK.exec(time ?? '');
  const date = parseIso(day);
  date.setHours(clock ? Number(clock[1]) : 12, clock ? Number(clock[2]) : 0, 0, 0);
  return date.getTime();
}

/** Sorts what has happened. */
export function compareByTime(a: Pick<Operation, 'd' | 't'>, b: Pick<Operation, 'd' | 't'>): number {
  return a.d === b.d ? a.t - b.t : a.d < b.d ? -1 : 1;
}

/**
 * What orders an operation among those of its day. Rewards come first wherever one is: they stand at the device's
 * midnight, and what was typed elsewhere may lie before it.
 */
export function getSortKeyWithinDay({ t, type, gen }: Partial<Operation>): EpochMilliseconds {
  return gen && type === 'income' ? -1 : t || 0;
}

function ownMoment(op: Operation): EpochMilliseconds | null {
  return !op.imported && Number.isFinite(op.t) && op.t > 0 ? op.t : null;
}

/** The time shown for an operation. */
export function opTime(op: Operation | null | undefined): string | null {
  if (!op) return null;
  if (CLOCK.test(op.time ?? '')) return String(op.time).padStart(5, '0');
  const moment = ownMoment(op);
  return moment === null ? null : hhmm(moment);
}

/** Where a chart places an operation: one written later than its day keeps its time of day. */
export function opMoment(op: Operation | null | undefined): EpochMilliseconds | null {
  if (!op?.d) return null;
  const moment = ownMoment(op);
  return moment !== null && isoAt(moment) === op.d ? moment : momentOf(op.d, opTime(op));
}
