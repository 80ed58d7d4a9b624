/**
 * What one side has ended is over, also where the other has changed the stake. Only one that ended with the write-off of its coins goes
 * on where that is taken back (`ended-stake.ts`). Where the write-off stays, because the other side has edited it, the end stays with it:
 * else the stake would earn on nothing.
 */
import { arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { same } from './canonical-json';
import { type UnknownRecord } from './backup-data';
import { momentOf } from './alert-history';
import { hasAssetReference } from './references';
import { field } from './merge-rules';

const idOf = field('id');
const opsOf = (doc: UnknownRecord): unknown[] => arrayOrEmpty(doc['ops']);
const stakeIn = (doc: UnknownRecord, id: string | undefined): UnknownRecord =>
  recordOrEmpty(arrayOrEmpty(doc['stakes']).find((stake) => idOf(stake) === id));
const has = (doc: UnknownRecord, op: unknown): boolean => opsOf(doc).some((one) => same(one, op));

export function keepStakesEnded(
  merged: UnknownRecord,
  base: UnknownRecord,
  local: UnknownRecord,
  remote: UnknownRecord,
): UnknownRecord {
  /** How a stake ended on one side, unless the other has taken that back. */
  const endOn = (side: UnknownRecord, other: UnknownRecord, id: string | undefined): UnknownRecord | null => {
    const { asset, ended, endedAt } = stakeIn(side, id);
    if (!ended) return null;
    if (!stakeIn(base, id)['ended']) return { ended, endedAt };
    const isItsEnd = (op: unknown): boolean => momentOf(op) === endedAt && hasAssetReference(op, String(asset));
    // An earlier version moves the operation without the end.
    const taking = new Set([...opsOf(base), ...opsOf(side)].filter(isItsEnd).map(idOf));
    const kept = opsOf(merged).find((op) => taking.has(idOf(op)) && has(side, op) && !has(other, op));
    return kept ? { ended, endedAt: momentOf(kept) } : null;
  };
  const withEnd = (stake: unknown): unknown => {
    const [id, isOver] = [idOf(stake), recordOrEmpty(stake)['ended']];
    const end = isOver ? null : (endOn(local, remote, id) ?? endOn(remote, local, id));
    return end ? { ...recordOrEmpty(stake), ...end } : stake;
  };
  return merged['stakes'] === undefined ? merged : { ...merged, stakes: arrayOrEmpty(merged['stakes']).map(withEnd) };
}
