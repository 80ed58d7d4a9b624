/** The history of the alerts, newest first. */
import { MINUTE } from '../../foundation/time/durations';
import { arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { takeChangedSide, field, pickMoreDetailed, createListMerger } from './merge-rules';

/** What a rule says on two devices within it, before either hears of the other, is one firing: both watch the same prices. */
const AT_ONCE = 5 * MINUTE;

const alertOf = field('alert');
export const momentOf = (record: unknown): number => Number(recordOrEmpty(record)['t']) || 0;

function keyOf(entry: unknown): string {
  const { t, alert, title } = recordOrEmpty(entry);
  return field('id')(entry) ?? `${String(t ?? '')}:${String(alert ?? title ?? '')}`;
}

/** Devices that are apart name alike what a rule said next on each: the first time counts, as the next one has another name. */
function earlier(one: unknown, other: unknown): unknown {
  const later = momentOf(one) - momentOf(other);
  return later === 0 ? pickMoreDetailed(one, other) : later < 0 ? one : other;
}

/** Read on one device, it is read. */
const readOnEither = takeChangedSide((_, local, remote) => ({
  ...recordOrEmpty(earlier(local, remote)),
  read: Boolean(recordOrEmpty(local)['read'] || recordOrEmpty(remote)['read']),
}));

const united = createListMerger(keyOf, { both: readOnEither });

/** Those of `log` that none of the others holds. */
function newIn(log: unknown, ...others: unknown[]): unknown[] {
  const known = new Set(others.flatMap((other) => arrayOrEmpty(other).map(keyOf)));
  return arrayOrEmpty(log).filter((entry) => !known.has(keyOf(entry)));
}

export function mergeAlertHistory(base: unknown, local: unknown, remote: unknown): unknown[] {
  const theirs = newIn(remote, base, local);
  const isTheirs = (entry: unknown): boolean =>
    theirs.some((other) => alertOf(entry) === alertOf(other) && Math.abs(momentOf(entry) - momentOf(other)) < AT_ONCE);
  const twice = new Set(newIn(local, base, remote).filter((entry) => alertOf(entry) && isTheirs(entry)));
  const own = arrayOrEmpty(local).filter((entry) => !twice.has(entry));
  return united(base, own, remote).toSorted((a, b) => momentOf(b) - momentOf(a));
}

function firingOf(rule: unknown): string {
  const { firedDay, lastFired } = recordOrEmpty(rule);
  return `${String(firedDay ?? '')} ${String(lastFired ?? '')}`;
}

/** Of a rule that both have fired. Where the next day has begun, the earlier firing would be followed by one more. */
export function pickLaterFiring(one: unknown, other: unknown): unknown {
  const [a, b] = [firingOf(one), firingOf(other)];
  return a === b ? pickMoreDetailed(one, other) : a > b ? one : other;
}
