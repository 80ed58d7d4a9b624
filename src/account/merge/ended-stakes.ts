/**
 * What one side has ended is over, also where the other has changed the stake. Only one that ended with the write-off of its coins goes
 * on where that is taken back (`ended-stake.ts`). Where the write-off stays, because the other side has edited it, the end stays with it:
 * else the stake would earn on nothing.
 */
import { listOr, recordOr } from '../../foundation/untrusted';
import { same } from './canonical';
import { type Loose } from './copy';
import { momentOf } from './firings';
import { isAbout } from './references';
import { field } from './rules';

const idOf = field('id');
const opsOf = (doc: Loose): unknown[] => listOr(doc['ops']);
const stakeIn = (doc: Loose, id: string | undefined): Loose =>
  recordOr(listOr(doc['stakes']).find((stake) => idOf(stake) === id));
const has = (doc: Loose, op: unknown): boolean => opsOf(doc).some((one) => same(one, op));

export function withKeptEnds(merged: Loose, base: Loose, local: Loose, remote: Loose): Loose {
  /** How a stake ended on one side, unless the other has taken that back. */
  const endOn = (side: Loose, other: Loose, id: string | undefined): Loose | null => {
    const { asset, ended, endedAt } = stakeIn(side, id);
    if (!ended) return null;
    if (!stakeIn(base, id)['ended']) return { ended, endedAt };
    const isItsEnd = (op: unknown): boolean => momentOf(op) === endedAt && isAbout(op, String(asset));
    // An earlier version moves the operation without the end.
    const taking = new Set([...opsOf(base), ...opsOf(side)].filter(isItsEnd).map(idOf));
    const kept = opsOf(merged).find((op) => taking.has(idOf(op)) && has(side, op) && !has(other, op));
    return kept ? { ended, endedAt: momentOf(kept) } : null;
  };
  const withEnd = (stake: unknown): unknown => {
    const [id, isOver] = [idOf(stake), recordOr(stake)['ended']];
    const end = isOver ? null : (endOn(local, remote, id) ?? endOn(remote, local, id));
    return end ? { ...recordOr(stake), ...end } : stake;
  };
  return merged['stakes'] === undefined ? merged : { ...merged, stakes: listOr(merged['stakes']).map(withEnd) };
}
