/**
 * Keeps a stake ended after a merge if one side has ended it, even if the other side has changed it. If the other side
 * has undone an earlier end, the stake continues, unless the operation that wrote off its coins is kept because it was
 * edited.
 */
import { arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { isEqualCanonicalJson } from './canonical-json';
import { type UnknownRecord } from './backup-data';
import { getTimestamp } from './alert-history';
import { hasAssetReference } from './restore-references';
import { createItemKeyGetter } from './merge-rules';

const getId = createItemKeyGetter('id');
const listOps = (doc: UnknownRecord): unknown[] => arrayOrEmpty(doc['ops']);
const findStake = (doc: UnknownRecord, id: string | undefined): UnknownRecord =>
  recordOrEmpty(arrayOrEmpty(doc['stakes']).find((stake) => getId(stake) === id));
const hasOp = (doc: UnknownRecord, op: unknown): boolean => listOps(doc).some((one) => isEqualCanonicalJson(one, op));

export function restoreStakeEndsLostInMerge(
  merged: UnknownRecord,
  base: UnknownRecord,
  local: UnknownRecord,
  remote: UnknownRecord,
): UnknownRecord {
  /**
   * Returns when and how a stake ended in one of the two merged copies. Null if it didn't end there, or if the other
   * copy has undone the end and the operation that wrote off the coins is gone.
   */
  const findEndOnSide = (side: UnknownRecord, other: UnknownRecord, id: string | undefined): UnknownRecord | null => {
    const { asset, ended, endedAt } = findStake(side, id);
    if (!ended) return null;
    if (!findStake(base, id)['ended']) return { ended, endedAt };
    const isEndOp = (op: unknown): boolean => getTimestamp(op) === endedAt && hasAssetReference(op, String(asset));
    // Older versions change the time of the operation but not of the stake's end.
    const endOpIds = new Set([...listOps(base), ...listOps(side)].filter(isEndOp).map(getId));
    const keptOp = listOps(merged).find((op) => endOpIds.has(getId(op)) && hasOp(side, op) && !hasOp(other, op));
    return keptOp ? { ended, endedAt: getTimestamp(keptOp) } : null;
  };
  const addEnd = (stake: unknown): unknown => {
    const [id, isOver] = [getId(stake), recordOrEmpty(stake)['ended']];
    const end = isOver ? null : (findEndOnSide(local, remote, id) ?? findEndOnSide(remote, local, id));
    return end ? { ...recordOrEmpty(stake), ...end } : stake;
  };
  return merged['stakes'] === undefined ? merged : { ...merged, stakes: arrayOrEmpty(merged['stakes']).map(addEnd) };
}
