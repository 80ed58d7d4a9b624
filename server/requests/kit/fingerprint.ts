/**
 * Recognises repeated requests. A device that got no response may repeat its request within `RETRY_WINDOW_MS`, and then
 * gets the result of the first one.
 */
import { MINUTE } from '../../../src/foundation/time/durations';
import { hashSecret } from '../../secrets';

export const RETRY_WINDOW_MS = 10 * MINUTE;

/**
 * Returns a hash of what a request has sent. It is stored with the request's result, so that a repetition is recognised
 * even after a restart.
 */
export function createFingerprint(...values: unknown[]): string {
  return hashSecret(JSON.stringify(values));
}
