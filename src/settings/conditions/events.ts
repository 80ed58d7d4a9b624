/** The dated events that the server's owner announces, and their banners. */
import type { EpochMilliseconds } from '../../diary/types';
import { clamp, pad } from '../../foundation/helpers';
import { QZ } from '../../foundation/qz';
import { HOUR } from '../../foundation/time/durations';
import { appendRecentId } from '../device-record';
import { config, copy, now } from './copy';
import type { ScheduledEvent } from './records';

/**
 * Each check runs a little later than the moment that it waits for, in milliseconds, so that the moment has passed for
 * certain.
 */
export const CHECK_DELAY_MARGIN = 1500;
const REFRESH = 6 * HOUR;
const SHORTEST_WAIT = 5000;
const DISMISSED_KEPT = 50;

/** The time until an event begins or ends, but at most until the next regular request for the conditions. */
export function getNextCheckDelay(events: readonly ScheduledEvent[], at: EpochMilliseconds): number {
  const edges = events.flatMap(({ from, to }) => [from, to]).filter((edge) => edge > at);
  return clamp(Math.min(...edges) - at + CHECK_DELAY_MARGIN, SHORTEST_WAIT, REFRESH);
}

export const isDismissed = (id: string): boolean => copy.get().dismissed.includes(id);

/** The events with a banner that are on now and that the user hasn't closed. */
export function banners(at = now()): ScheduledEvent[] {
  const events = config()?.events ?? [];
  return events.filter(({ id, banner, from, to }) => banner && from <= at && at < to && !isDismissed(id));
}

/** Closes a banner permanently. */
export function dismiss(id: string): void {
  copy.change({ dismissed: appendRecentId(copy.get().dismissed, id, DISMISSED_KEPT) });
  QZ.emit('cond', { dismissed: id });
}

/**
 * The last day of an event that ends at this moment, as "DD.MM". An event that ends at midnight includes the day
 * before.
 */
export function dateOf(end: EpochMilliseconds): string {
  const day = new Date(end - 1);
  return `${pad(day.getDate())}.${pad(day.getMonth() + 1)}`;
}
