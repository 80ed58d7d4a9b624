/** What was on its way while the whole history was read: it carries an earlier moment, and came afterwards. */
import type { Op } from '../../diary/types';
import { dustOf } from '../link/coins';
import { positive } from '../link/fields';
import { LOOK_BACK } from '../link/link';
import type { Account } from './account';
import { eventOps } from './events';
import { stateAfter } from './whole-history';

/** Only deposits that the balances lack: the reading may have found one on the account before it was listed. */
export function lateDeposits(account: Account, ops: readonly Op[]): Op[] {
  const since = positive(account.link.since);
  const listed = eventOps(account, (ts) => since - LOOK_BACK < ts && ts <= since, ops);
  const deposits = listed.filter(({ type }) => type === 'deposit');
  if (deposits.length === 0) return [];
  const events = ops.filter(({ api }) => api !== 'adjust');
  const units = stateAfter(account, events).q;
  return deposits.filter(({ asset = '', qty = 0 }) => {
    const code = account.doc.assets.find(({ id }) => id === asset)?.api?.code ?? '';
    const explained = (units[asset] ?? 0) + qty;
    if (explained > account.held(code) + dustOf(explained)) return false;
    units[asset] = explained;
    return true;
  });
}
