/**
 * Recognises requests that a device repeats because it got no response. The device then gets the result of the first
 * request. Most repetitions are only recognised within `RETRY_WINDOW_MS`.
 */
import { MINUTE } from '../../../src/foundation/time/durations';
import { hashSecret } from '../../secrets';

export const RETRY_WINDOW_MS = 10 * MINUTE;

/**
 * Returns a hash of what a request has sent. A repeated request has the same hash, by which the result of the first one
 * is found.
 */
export function createFingerprint(...values: unknown[]): string {
  return hashSecret(JSON.stringify(values));
}
