/**
 * A stake ends with the operation that takes its coins, and goes on where that is taken back (`ended-stake.ts`). Where the operation
 * stays, because the other side has made or edited it, the end stays with it: else the stake would earn on nothing.
 */
import { listOr, recordOr } from '../../foundation/untrusted';
import { same } from './canonical';
import { type Loose } from './copy';
import { momentOf } from './firings';
import { isAbout } from './references';
import { field } from './rules';

const idOf = field('id');
const opsOf = (doc: Loose): unknown[] => listOr(doc['ops']);
const has = (doc: Loose, op: unknown): boolean => opsOf(doc).some((one) => same(one, op));

export function withKeptEnds(merged: Loose, base: Loose, local: Loose, remote: Loose): Loose {
  /** How a stake ended on one side, if what took its coins has stayed as that side alone has it. */
  const endOn = (side: Loose, other: Loose, id: string | undefined): Loose | null => {
    const { asset, ended, endedAt } = recordOr(listOr(side['stakes']).find((stake) => idOf(stake) === id));
    if (!ended) return null;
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
