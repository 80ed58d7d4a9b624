/** The history of the alerts, newest first. */
import { MINUTE } from '../../foundation/time/durations';
import { listOr, recordOr } from '../../foundation/untrusted';
import { changedSide, field, fuller, listBy } from './rules';

/** What a rule says on two devices within it, before either hears of the other, is one firing: both watch the same prices. */
const AT_ONCE = 5 * MINUTE;

const alertOf = field('alert');
export const momentOf = (record: unknown): number => Number(recordOr(record)['t']) || 0;

function keyOf(entry: unknown): string {
  const { t, alert, title } = recordOr(entry);
  return field('id')(entry) ?? `${String(t ?? '')}:${String(alert ?? title ?? '')}`;
}

/** Read on one device, it is read. */
const readOnEither = changedSide((_, local, remote) => ({
  ...recordOr(fuller(local, remote)),
  read: Boolean(recordOr(local)['read'] || recordOr(remote)['read']),
}));

const united = listBy(keyOf, { both: readOnEither });

/** Those of `log` that none of the others holds. */
function newIn(log: unknown, ...others: unknown[]): unknown[] {
  const known = new Set(others.flatMap((other) => listOr(other).map(keyOf)));
  return listOr(log).filter((entry) => !known.has(keyOf(entry)));
}

/**
 * Devices that are apart name alike what a rule said next on each of them, be it days later: then they are two firings, and
 * the later one gets another name, on every device the same.
 */
function namedApart(log: unknown, other: unknown, base: unknown): unknown[] {
  const agreed = new Set(listOr(base).map(keyOf));
  const there = new Map(listOr(other).map((entry) => [keyOf(entry), momentOf(entry)]));
  return listOr(log).map((entry) => {
    const key = keyOf(entry);
    const isOther = !agreed.has(key) && momentOf(entry) - (there.get(key) ?? Infinity) >= AT_ONCE;
    return isOther ? { ...recordOr(entry), id: `${key}+` } : entry;
  });
}

export function firings(base: unknown, here: unknown, there: unknown): unknown[] {
  const [local, remote] = [namedApart(here, there, base), namedApart(there, here, base)];
  const theirs = newIn(remote, base, local);
  const isTheirs = (entry: unknown): boolean =>
    theirs.some((other) => alertOf(entry) === alertOf(other) && Math.abs(momentOf(entry) - momentOf(other)) < AT_ONCE);
  const twice = new Set(newIn(local, base, remote).filter((entry) => alertOf(entry) && isTheirs(entry)));
  const own = listOr(local).filter((entry) => !twice.has(entry));
  return united(base, own, remote).toSorted((a, b) => momentOf(b) - momentOf(a));
}

function firingOf(rule: unknown): string {
  const { firedDay, lastFired } = recordOr(rule);
  return `${String(firedDay ?? '')} ${String(lastFired ?? '')}`;
}

/** Of a rule that both have fired. Where the next day has begun, the earlier firing would be followed by one more. */
export function laterFired(one: unknown, other: unknown): unknown {
  const [a, b] = [firingOf(one), firingOf(other)];
  return a === b ? fuller(one, other) : a > b ? one : other;
}
