/*
 * Checks that the moment of an account's deletion is shown as the local calendar day.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { formatDate } from '../../foundation/time/date-text';
import { formatDeletionDate } from './restore-account';

afterEach(() => vi.unstubAllEnvs());

// 01:00 UTC is 17:00 of the day before in Los Angeles and 10:00 of the same day in Tokyo.
it.each([
  ['America/Los_Angeles', '2027-01-14'],
  ['Asia/Tokyo', '2027-01-15'],
])('in the time zone %s the deletion date of an account is the user’s local day', (zone, day) => {
  vi.stubEnv('TZ', zone);
  expect(formatDeletionDate('2027-01-15T01:00:00.000Z')).toBe(formatDate(day));
  expect(formatDeletionDate()).toBe('');
});
