/**
 * Ends stakes again whose end was lost in a merge. A stake that one side has ended since the last common copy stays
 * ended, even if the other side has changed it. A stake that had already ended in the last common copy continues if one
 * side has resumed it, with one exception: if the other side has edited the withdrawal that ended the stake, and the
 * merge has kept the edited withdrawal, the stake stays ended.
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
   * Returns the fields that store the end of a stake on one side of the merge. Returns null if the stake didn't end on
   * this side, or if the other side has resumed it since the last common copy. A resumed stake still counts as ended if
   * the merge has kept this side's version of the withdrawal that ended it.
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
