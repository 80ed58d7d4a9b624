/** Whether earlier readings may be trusted. */
import type { Ms } from '../../diary/types';
import { positive } from '../link/fields';
import { needsHistory } from '../link/link';
import type { Account } from './account';

/** What earlier readings have found is right, and a whole history read again only adds to it. */
export function canTrustEarlierReadings({ link, snapshot: { at, from = at, deep } }: Account): boolean {
  return !deep || (!needsHistory(link) && positive(link.last) >= from);
}

/** From then on the next reading has found whatever no list tells: nothing has to be made up for it. */
export function reconciledSince(account: Account): Ms {
  return (canTrustEarlierReadings(account) && positive(account.link.created)) || Infinity;
}
