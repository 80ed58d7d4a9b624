import { getErrorMessage } from '../../foundation/helpers';
import type { ErrorCodeWithOwnMessage } from '../../foundation/network/error-codes';
import { getServerErrorText } from '../client/error-text';
import { getRequestErrorCode } from '../server-error';

/**
 * Errors of this device, such as a failed write. Their own messages are shown, because the connection isn't the cause.
 */
const DEVICE_ERROR_CODES = new Set<unknown>(['not_written', 'not_applied'] satisfies ErrorCodeWithOwnMessage[]);

export function getSyncErrorText(error: unknown): string {
  return DEVICE_ERROR_CODES.has(getRequestErrorCode(error)) ? getErrorMessage(error) : getServerErrorText(error);
}
