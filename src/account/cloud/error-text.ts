import { errorMessage } from '../../foundation/helpers';
import type { WordedFailure } from '../../foundation/network/failure-codes';
import { errorText } from '../client/error-text';
import { codeOf } from '../failure';

/** The diary couldn't be written, or the copy was refused here: the connection has nothing to do with it. */
const OF_THE_DEVICE = new Set<unknown>(['not_written', 'not_applied'] satisfies WordedFailure[]);

/** A failure of the cloud copy in the person's words. */
export function cloudErrorText(error: unknown): string {
  return OF_THE_DEVICE.has(codeOf(error)) ? errorMessage(error) : errorText(error);
}
