/** Merges the history of fired alerts, which is sorted from newest to oldest. */
import { MINUTE } from '../../foundation/time/durations';
import { arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import {
  createRulePreferringChangedVersion,
  createItemKeyGetter,
  pickLongerVersion,
  createListMerger,
} from './merge-rules';

/** If an alert fires on two devices within this time, it counts as one firing, because both watch the same prices. */
const SAME_FIRING_WINDOW = 5 * MINUTE;

const getAlertId = createItemKeyGetter('alert');
export const getTimestamp = (record: unknown): number => Number(recordOrEmpty(record)['t']) || 0;

function getEntryKey(entry: unknown): string {
  const { t, alert, title } = recordOrEmpty(entry);
  return createItemKeyGetter('id')(entry) ?? `${String(t ?? '')}:${String(alert ?? title ?? '')}`;
}

/**
 * Chooses the earlier of two history entries with the same id. An id doesn't contain the exact time, so two offline
 * devices can give the same id to firings at different times.
 */
function pickEarlier(one: unknown, other: unknown): unknown {
  const later = getTimestamp(one) - getTimestamp(other);
  return later === 0 ? pickLongerVersion(one, other) : later < 0 ? one : other;
}

/** An entry that was read on one device counts as read. */
const mergeReadState = createRulePreferringChangedVersion((_, local, remote) => ({
  ...recordOrEmpty(pickEarlier(local, remote)),
  read: Boolean(recordOrEmpty(local)['read'] || recordOrEmpty(remote)['read']),
}));

const mergeEntries = createListMerger(getEntryKey, { both: mergeReadState });

/** Returns the entries of `log` that none of the other lists contains. */
function findNewEntries(log: unknown, ...others: unknown[]): unknown[] {
  const known = new Set(others.flatMap((other) => arrayOrEmpty(other).map(getEntryKey)));
  return arrayOrEmpty(log).filter((entry) => !known.has(getEntryKey(entry)));
}

export function mergeAlertHistory(base: unknown, local: unknown, remote: unknown): unknown[] {
  const newRemoteEntries = findNewEntries(remote, base, local);
  const isAlsoRemote = (entry: unknown): boolean =>
    newRemoteEntries.some(
      (other) =>
        getAlertId(entry) === getAlertId(other) &&
        Math.abs(getTimestamp(entry) - getTimestamp(other)) < SAME_FIRING_WINDOW,
    );
  const duplicates = new Set(
    findNewEntries(local, base, remote).filter((entry) => getAlertId(entry) && isAlsoRemote(entry)),
  );
  const localEntries = arrayOrEmpty(local).filter((entry) => !duplicates.has(entry));
  return mergeEntries(base, localEntries, remote).toSorted((a, b) => getTimestamp(b) - getTimestamp(a));
}

function getLastFiring(rule: unknown): string {
  const { firedDay, lastFired } = recordOrEmpty(rule);
  return `${String(firedDay ?? '')} ${String(lastFired ?? '')}`;
}

/**
 * Chooses between two versions of an alert that the user has changed on neither device. The version with the more
 * recent firing wins, because with the older one the alert could fire twice on the same day.
 */
export function pickLaterFiredAlert(one: unknown, other: unknown): unknown {
  const [a, b] = [getLastFiring(one), getLastFiring(other)];
  return a === b ? pickLongerVersion(one, other) : a > b ? one : other;
}
