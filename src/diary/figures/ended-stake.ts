/**
 * What a stake earns on may be written off, and the stake ends with it. Its end bears the moment of that withdrawal: whoever takes the
 * withdrawal back has the stake back, too. One that the person has ended stays so, whatever becomes of what took its coins.
 */
import type { ComputedDiary } from '../document/computed-diary';
import { DiaryIndex } from '../document/diary-index';
import { getUnitChange } from '../ledger/allocation';
import { replayLedger } from '../ledger/ledger';
import type { Day, Operation, Stake } from '../types';

/** Sums of fractions differ by less. */
const ALL = 1 - 1e-9;

/** What took a stake's coins away as it ended: units by operation, of which there are several when they lay in several categories. */
function takenFrom({ asset, endedAt }: Stake, { walk }: ComputedDiary): Map<string, number> {
  const taken = walk.steps
    .flatMap(({ entries }) => entries.filter(({ op }) => op.type === 'withdraw' && op.t === endedAt))
    .map(({ op, moves }) => [op.id, -getUnitChange(moves, asset)] as const);
  return new Map(taken.filter(([, units]) => units > 0));
}

export function isStakeEndedBy(book: ComputedDiary, stake: Stake, { id, t }: Operation): boolean {
  return Boolean(stake.ended) && stake.endedAt === t && takenFrom(stake, book).has(id);
}

/**
 * The stakes once an operation has become another one, or is gone (null). One that had ended with it goes on when all that was taken is
 * there again; else its end follows the operation's moment. Its day stays: the rewards up to then were written off, too.
 */
export function getStakesAfterEdit(book: ComputedDiary, id: string, now: Operation | null, today: Day): Stake[] {
  const { doc, index, walk } = book;
  const before = doc.ops.find((op) => op.id === id);
  const ended = new Set(before && doc.stakes.filter((stake) => isStakeEndedBy(book, stake, before)));
  if (ended.size === 0) return doc.stakes;
  const ops = doc.ops.flatMap((op) => (op.id === id ? (now ?? []) : op));
  const after = replayLedger(new DiaryIndex({ ...doc, ops }, index), today, walk).final.q;
  return doc.stakes.map((stake) => {
    const taken = ended.has(stake) ? takenFrom(stake, book) : null;
    if (taken?.size !== 1) return stake;
    const { ended: day, endedAt, ...running } = stake;
    const back = (after[stake.asset] ?? 0) - (walk.final.q[stake.asset] ?? 0);
    return back < (taken.get(id) ?? 0) * ALL ? { ...running, ended: day, endedAt: now?.t ?? endedAt } : running;
  });
}
