/**
 * A stake that was ended on one side stays ended, even if the other side has changed it. It continues only if its end
 * was undone together with the operation that wrote off its coins. If that operation stays because the other side has
 * edited it, the stake stays ended too, because it has no coins left to earn on.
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
  /** Returns when and how a stake ended on one side, unless the other side has undone that. */
  const findEndOnSide = (side: UnknownRecord, other: UnknownRecord, id: string | undefined): UnknownRecord | null => {
    const { asset, ended, endedAt } = stakeIn(side, id);
    if (!ended) return null;
    if (!stakeIn(base, id)['ended']) return { ended, endedAt };
    const isEndOp = (op: unknown): boolean => momentOf(op) === endedAt && hasAssetReference(op, String(asset));
    // Older versions change the time of the operation but not of the stake's end.
    const endOpIds = new Set([...opsOf(base), ...opsOf(side)].filter(isEndOp).map(idOf));
    const keptOp = opsOf(merged).find((op) => endOpIds.has(idOf(op)) && has(side, op) && !has(other, op));
    return keptOp ? { ended, endedAt: momentOf(keptOp) } : null;
  };
  const addEnd = (stake: unknown): unknown => {
    const [id, isOver] = [idOf(stake), recordOrEmpty(stake)['ended']];
    const end = isOver ? null : (findEndOnSide(local, remote, id) ?? findEndOnSide(remote, local, id));
    return end ? { ...recordOrEmpty(stake), ...end } : stake;
  };
  return merged['stakes'] === undefined ? merged : { ...merged, stakes: arrayOrEmpty(merged['stakes']).map(addEnd) };
}
