/** Merges the history of fired alerts, which is sorted from newest to oldest. */
import { MINUTE } from '../../foundation/time/durations';
import { arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { takeChangedSide, field, pickMoreDetailed, createListMerger } from './merge-rules';

/** If an alert fires on two devices within this time, it counts as one firing, because both watch the same prices. */
const AT_ONCE = 5 * MINUTE;

const alertOf = field('alert');
export const momentOf = (record: unknown): number => Number(recordOrEmpty(record)['t']) || 0;

function keyOf(entry: unknown): string {
  const { t, alert, title } = recordOrEmpty(entry);
  return field('id')(entry) ?? `${String(t ?? '')}:${String(alert ?? title ?? '')}`;
}

/**
 * Chooses the earlier of two entries with the same id. Devices without a connection give the next firing of an alert
 * the same id, and a later firing gets another one.
 */
function earlier(one: unknown, other: unknown): unknown {
  const later = momentOf(one) - momentOf(other);
  return later === 0 ? pickMoreDetailed(one, other) : later < 0 ? one : other;
}

/** An entry that was read on one device counts as read. */
const readOnEither = takeChangedSide((_, local, remote) => ({
  ...recordOrEmpty(earlier(local, remote)),
  read: Boolean(recordOrEmpty(local)['read'] || recordOrEmpty(remote)['read']),
}));

const united = createListMerger(keyOf, { both: readOnEither });

/** Returns the entries of `log` that none of the other lists contains. */
function newIn(log: unknown, ...others: unknown[]): unknown[] {
  const known = new Set(others.flatMap((other) => arrayOrEmpty(other).map(keyOf)));
  return arrayOrEmpty(log).filter((entry) => !known.has(keyOf(entry)));
}

export function mergeAlertHistory(base: unknown, local: unknown, remote: unknown): unknown[] {
  const newRemoteEntries = newIn(remote, base, local);
  const isAlsoRemote = (entry: unknown): boolean =>
    newRemoteEntries.some(
      (other) => alertOf(entry) === alertOf(other) && Math.abs(momentOf(entry) - momentOf(other)) < AT_ONCE,
    );
  const duplicates = new Set(newIn(local, base, remote).filter((entry) => alertOf(entry) && isAlsoRemote(entry)));
  const localEntries = arrayOrEmpty(local).filter((entry) => !duplicates.has(entry));
  return united(base, localEntries, remote).toSorted((a, b) => momentOf(b) - momentOf(a));
}

function firingOf(rule: unknown): string {
  const { firedDay, lastFired } = recordOrEmpty(rule);
  return `${String(firedDay ?? '')} ${String(lastFired ?? '')}`;
}

/**
 * Chooses between two versions of an alert that has fired on both devices. The later firing wins, because with the
 * earlier one the alert could fire again on the new day.
 */
export function pickLaterFiring(one: unknown, other: unknown): unknown {
  const [a, b] = [firingOf(one), firingOf(other)];
  return a === b ? pickMoreDetailed(one, other) : a > b ? one : other;
}
