/**
 * Today's change needs what something cost at midnight and what it costs now. While either is missing "—" stands there: mostly for
 * a second. What doesn't come in time may never come, and then the figures go by the best that is known.
 */
import type { EpochMilliseconds } from '../diary/types';
import { isOlderThan } from '../foundation/time/age';
import { QZ } from '../foundation/qz';
import { MINUTE } from '../foundation/time/durations';

/** Where nobody has looked for so long the device slept: it has waited for nothing, and what it knows is old. */
export const DEVICE_SLEEP_THRESHOLD = 5 * MINUTE;
/** A device that wakes is refused everything until its line is back. */
const AFTER_REFUSAL = MINUTE / 6;

/** A line that comes and goes prolongs no wait beyond this. */
const LONGEST = MINUTE;

/** Since when each is waited for, since when there has been a line for it, and when somebody looked last. */
const waits = new Map<string, { began: EpochMilliseconds; since: EpochMilliseconds; seen: EpochMilliseconds }>();
QZ.on('net:online', () => waits.clear());
QZ.on('server:conn', (answers) => {
  if (answers) for (const wait of waits.values()) wait.since = Date.now();
});

interface Patience {
  most?: EpochMilliseconds;
  /** Whether everybody who could tell has been asked in vain since then. */
  refused?: (since: EpochMilliseconds) => boolean;
}

/** Whether something is missing that may still come in a moment. */
export function shouldKeepWaiting(
  name: string,
  isMissing: boolean,
  { most = LONGEST, refused }: Patience = {},
): boolean {
  const now = Date.now();
  const last = waits.get(name);
  const { began, since } = last && !isOlderThan(last.seen, DEVICE_SLEEP_THRESHOLD) ? last : { began: now, since: now };
  if (isMissing) waits.set(name, { began, since, seen: now });
  else waits.delete(name);
  const patience = refused?.(since) ? Math.min(most, AFTER_REFUSAL) : most;
  return isMissing && !isOlderThan(began, LONGEST) && !isOlderThan(since, patience);
}
