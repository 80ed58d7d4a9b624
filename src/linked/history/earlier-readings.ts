/** Decides whether a reading of an account can rely on the results of earlier ones. */
import type { EpochMilliseconds } from '../../diary/types';
import { parseNonNegativeNumberOrZero } from '../connection/parse-fields';
import { needsHistory } from '../connection/account-connection';
import type { LinkedAccount } from './linked-account';

/**
 * Whether the results of earlier readings can be used. For a regular reading they always can. For a reading of the
 * whole history, the current version of the code must have made them, and the new history must begin before the last of
 * them, so that no events in between are missing.
 */
export function canTrustEarlierAccountReadings({
  connection,
  snapshot: { at, from = at, deep },
}: LinkedAccount): boolean {
  return !deep || (!needsHistory(connection) && parseNonNegativeNumberOrZero(connection.last) >= from);
}

/**
 * From this time on, regular readings have recorded every unexplained change as a correction, so no operations need to
 * be inferred. Infinity if there is no such time.
 */
export function getTrustedReadingsStart(account: LinkedAccount): EpochMilliseconds {
  return (
    (canTrustEarlierAccountReadings(account) && parseNonNegativeNumberOrZero(account.connection.created)) || Infinity
  );
}
