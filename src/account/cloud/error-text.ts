import { errorMessage } from '../../foundation/helpers';
import type { ErrorCodeWithOwnMessage } from '../../foundation/network/error-codes';
import { errorText } from '../client/error-text';
import { getRequestErrorCode } from '../server-error';

/**
 * Errors of this device, such as a failed write. Their own messages are shown, because the connection isn't the cause.
 */
const OF_THE_DEVICE = new Set<unknown>(['not_written', 'not_applied'] satisfies ErrorCodeWithOwnMessage[]);

/** Returns the text for the user that explains a failed synchronisation. */
export function cloudErrorText(error: unknown): string {
  return OF_THE_DEVICE.has(getRequestErrorCode(error)) ? errorMessage(error) : errorText(error);
}
