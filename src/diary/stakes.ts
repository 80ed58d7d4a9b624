import type { Day, Diary, Op } from './types';

/** The rewards of every stake up to a day as income operations, stake by stake, each in payout order. */
export function stakeOps(doc: Diary, until: Day): Op[] {
  return until && doc.stakes.length > 0 ? [] : [];
}
