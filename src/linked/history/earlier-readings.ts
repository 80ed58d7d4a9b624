/** Whether the results of earlier readings can be relied on. */
import type { EpochMilliseconds } from '../../diary/types';
import { parseNonNegativeNumber } from '../link/parse-fields';
import { needsHistory } from '../link/account-link';
import type { LinkedAccount } from './linked-account';

/** True if the history was read without a gap, so that a new reading of the whole history only adds to it. */
export function canTrustEarlierReadings({ link, snapshot: { at, from = at, deep } }: LinkedAccount): boolean {
  return !deep || (!needsHistory(link) && parseNonNegativeNumber(link.last) >= from);
}

/**
 * From this time on, regular readings have recorded every unexplained change as a correction, so no operations need to
 * be inferred. Infinity if there is no such time.
 */
export function getReconciledSince(account: LinkedAccount): EpochMilliseconds {
  return (canTrustEarlierReadings(account) && parseNonNegativeNumber(account.link.created)) || Infinity;
}
