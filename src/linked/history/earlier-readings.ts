/** Decides whether a reading of an account can rely on the results of earlier ones. */
import type { EpochMilliseconds } from '../../diary/types';
import { parseNonNegativeNumberOrZero } from '../connection/parse-fields';
import { shouldReadWholeHistory } from '../connection/account-connection';
import type { LinkedAccount } from './linked-account';

/**
 * Whether the results of earlier readings can be used. A regular reading can always use them. A reading of the whole
 * history can use them only if the current version of the code made them, and if there is no gap between them and the
 * new history.
 */
export function canTrustEarlierAccountReadings({
  connection,
  snapshot: { at, from = at, deep },
}: LinkedAccount): boolean {
  return !deep || (!shouldReadWholeHistory(connection) && parseNonNegativeNumberOrZero(connection.last) >= from);
}

/**
 * Returns the time since which the account has been read regularly. Unexplained changes after this time were recorded
 * as corrections, so no operations need to be inferred for them. Returns Infinity if this time isn't known, or if the
 * earlier readings can't be relied on.
 */
export function getTrustedReadingsStart(account: LinkedAccount): EpochMilliseconds {
  return (
    (canTrustEarlierAccountReadings(account) && parseNonNegativeNumberOrZero(account.connection.created)) || Infinity
  );
}
