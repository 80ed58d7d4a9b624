import { errorMessage } from '../../foundation/helpers';
import type { ErrorCodeWithOwnMessage } from '../../foundation/network/error-codes';
import { errorText } from '../client/error-text';
import { getRequestErrorCode } from '../server-error';

/** The diary couldn't be written, or the copy was refused here: the connection has nothing to do with it. */
const OF_THE_DEVICE = new Set<unknown>(['not_written', 'not_applied'] satisfies ErrorCodeWithOwnMessage[]);

/** A failure of the cloud copy in the person's words. */
export function cloudErrorText(error: unknown): string {
  return OF_THE_DEVICE.has(getRequestErrorCode(error)) ? errorMessage(error) : errorText(error);
}
