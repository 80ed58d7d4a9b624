/** A device whose answer was lost sends the same again, and gets what the first request made. */
import { MINUTE } from '../../../src/foundation/time/durations';
import { hashSecret } from '../../secrets';

export const RETRY_WINDOW_MS = 10 * MINUTE;

/** Kept with what a request made, so that a repeat finds it after a restart too. */
export function fingerprintOf(...sent: unknown[]): string {
  return hashSecret(JSON.stringify(sent));
}
