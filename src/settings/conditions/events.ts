/** The dated events that the server's owner announces, and their banners. */
import type { EpochMilliseconds } from '../../diary/types';
import { clamp, padToTwoDigits } from '../../foundation/helpers';
import { emit } from '../../foundation/bus';
import { HOUR } from '../../foundation/time/durations';
import { appendIdIfMissing } from '../device-record';
import { getServerOwnerSettings, storedOwnerSettings, getServerTime } from './stored-conditions';
import type { ScheduledEvent } from './parse-conditions';

/**
 * How long after the beginning or the end of an event or announcement the app checks for changes, in milliseconds. A
 * timer that fired slightly too early would find no change.
 */
export const CHECK_DELAY_MARGIN = 1500;
const MAX_CHECK_DELAY = 6 * HOUR;
const MIN_CHECK_DELAY = 5000;
const MAX_DISMISSED_IDS = 50;

/**
 * Returns how long to wait before the next check, in milliseconds: until an event begins or ends, but at least five
 * seconds and at most six hours.
 */
export function getDelayUntilEventCheck(events: readonly ScheduledEvent[], time: EpochMilliseconds): number {
  const edges = events.flatMap(({ from, to }) => [from, to]).filter((edge) => edge > time);
  return clamp(Math.min(...edges) - time + CHECK_DELAY_MARGIN, MIN_CHECK_DELAY, MAX_CHECK_DELAY);
}

export const isBannerDismissed = (id: string): boolean => storedOwnerSettings.get().dismissed.includes(id);

/** Returns the current events that have a banner, except those whose banner the user has closed. */
export function listCurrentBanners(at = getServerTime()): ScheduledEvent[] {
  const events = getServerOwnerSettings()?.events ?? [];
  return events.filter(({ id, banner, from, to }) => banner && from <= at && at < to && !isBannerDismissed(id));
}

/** Closes a banner permanently. */
export function dismissBanner(id: string): void {
  storedOwnerSettings.change({
    dismissed: appendIdIfMissing(storedOwnerSettings.get().dismissed, id, MAX_DISMISSED_IDS),
  });
  emit('cond', { dismissed: id });
}

/**
 * Returns the last day of an event as "DD.MM". `end` is the moment at which the event ends. If this is midnight, the
 * last day is the day before.
 */
export function formatLastDayOfEvent(end: EpochMilliseconds): string {
  const day = new Date(end - 1);
  return `${padToTwoDigits(day.getDate())}.${padToTwoDigits(day.getMonth() + 1)}`;
}
