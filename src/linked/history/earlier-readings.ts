/** Whether earlier readings may be trusted. */
import type { EpochMilliseconds } from '../../diary/types';
import { parseNonNegativeNumber } from '../link/parse-fields';
import { needsHistory } from '../link/link';
import type { Account } from './account';

/** What earlier readings have found is right, and a whole history read again only adds to it. */
export function canTrustEarlierReadings({ link, snapshot: { at, from = at, deep } }: Account): boolean {
  return !deep || (!needsHistory(link) && parseNonNegativeNumber(link.last) >= from);
}

/** From then on the next reading has found whatever no list tells: nothing has to be made up for it. */
export function getReconciledSince(account: Account): EpochMilliseconds {
  return (canTrustEarlierReadings(account) && parseNonNegativeNumber(account.link.created)) || Infinity;
}
