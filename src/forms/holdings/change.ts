/** A change of holdings is worked out first, from the diary and the prices alone, and then written at once. */
import type { PriceLookup } from '../../diary/ledger/allocation';
import { DiaryIndex } from '../../diary/document/diary-index';
import { replayLedger } from '../../diary/ledger/ledger';
import type { Allocation, Day, Diary, EpochMilliseconds, NewOperation, Stake } from '../../diary/types';
import { pushOp } from '../operation/append';
import { dayStartMs, addDays, isoDate } from '../../foundation/time/days';

/** The diary at the moment of a change. */
export interface ChangeContext {
  doc: Diary;
  now: EpochMilliseconds;
  /** 0 for an asset that never had one. */
  price: PriceLookup;
}

export interface HoldingsChange {
  ops: NewOperation[];
  /** They take the place of the stored ones. */
  stakes?: Stake[];
  /** What happens to the records of assets and categories. */
  records?(doc: Diary): void;
}

export function getChangeDay({ now }: ChangeContext): Day {
  return isoDate(new Date(now));
}

/** Now, yet after all that the holdings are counted from: today's other operations, a report that settles today. */
export function getChangeTime(standing: ChangeContext): { d: Day; t: EpochMilliseconds } {
  const { doc, now } = standing;
  const today = getChangeDay(standing);
  const d = doc.baseline && doc.baseline.d >= today ? addDays(doc.baseline.d, 1) : today;
  const rewarded = dayStartMs(today) + 1;
  const last = doc.ops.reduce((t, op) => (op.d === d && op.t > t ? op.t : t), rewarded);
  return { d, t: Math.max(now, last + 1) };
}

function withStakes(doc: Diary, changed: readonly Stake[]): Stake[] {
  return doc.stakes.map((stake) => changed.find(({ id }) => id === stake.id) ?? stake);
}

/** What each category holds; with the last rewards of stakes that are about to end. */
export function calculateAllocation(standing: ChangeContext, ending: readonly Stake[] = []): Allocation {
  const doc = { ...standing.doc, stakes: withStakes(standing.doc, ending) };
  return replayLedger(new DiaryIndex(doc), getChangeDay(standing)).final.alloc;
}

/** The rebuild is the caller's. */
export function applyChange(doc: Diary, { ops, stakes, records }: HoldingsChange): void {
  if (stakes?.length) doc.stakes = withStakes(doc, stakes);
  for (const op of ops) pushOp(doc, op);
  records?.(doc);
}
