/**
 * Decides how long "—" is shown in place of today's change while a price or an exchange rate is missing. Usually this
 * takes about a second. A value that doesn't arrive in time may never arrive, so the figures are then calculated
 * without it.
 */
import type { EpochMilliseconds } from '../diary/types';
import { isOlderThan } from '../foundation/time/age';
import { on } from '../foundation/bus';
import { MINUTE } from '../foundation/time/durations';

/**
 * If `shouldKeepWaitingForValue` wasn't called for this long, the device has slept. The waiting then begins anew, and
 * the known prices are outdated.
 */
export const DEVICE_SLEEP_THRESHOLD = 5 * MINUTE;
/**
 * How long to wait for a missing price or exchange rate if all requests for it have failed. The wait doesn't end at the
 * first failure, because a device that wakes up has no connection at first.
 */
const TIMEOUT_AFTER_FAILURE = MINUTE / 6;

/** The longest wait for a missing price or exchange rate. Reconnecting to the app's server doesn't extend it. */
const MAX_WAIT = MINUTE;

/**
 * The waits for missing values, by `waitId`. `began` is when the wait began, and `seen` when the value was last
 * checked. `since` is when the app's server could be reached again, or the same as `began` if the connection hasn't
 * changed since.
 */
const waits = new Map<string, { began: EpochMilliseconds; since: EpochMilliseconds; seen: EpochMilliseconds }>();
on('net:online', () => waits.clear());
on('server:conn', (answers) => {
  if (answers) for (const wait of waits.values()) wait.since = Date.now();
});

interface WaitOptions {
  timeout?: EpochMilliseconds;
  /** Whether fetching the value has failed since the given moment. The wait is then shortened to ten seconds. */
  hasFailedSince?: (since: EpochMilliseconds) => boolean;
}

/**
 * Whether a missing value may still arrive in a moment. `waitId` identifies the wait, so that the next call knows how
 * long it has lasted.
 */
export function shouldKeepWaitingForValue(
  waitId: string,
  isValueMissing: boolean,
  { timeout = MAX_WAIT, hasFailedSince }: WaitOptions = {},
): boolean {
  const now = Date.now();
  const last = waits.get(waitId);
  const { began, since } = last && !isOlderThan(last.seen, DEVICE_SLEEP_THRESHOLD) ? last : { began: now, since: now };
  if (isValueMissing) waits.set(waitId, { began, since, seen: now });
  else waits.delete(waitId);
  const limit = hasFailedSince?.(since) ? Math.min(timeout, TIMEOUT_AFTER_FAILURE) : timeout;
  return isValueMissing && !isOlderThan(began, MAX_WAIT) && !isOlderThan(since, limit);
}
