/**
 * Changes of holdings that aren't entered in the operation form, such as moving or deleting an asset. A change is first
 * prepared from the diary and the prices, and then written in one step.
 */
import type { PriceLookup } from '../../diary/ledger/allocation';
import { DiaryIndex } from '../../diary/document/diary-index';
import { replayLedger } from '../../diary/ledger/ledger';
import type { Allocation, Day, Diary, EpochMilliseconds, NewOperation, Stake } from '../../diary/types';
import { appendOperation } from '../operation/append-operation';
import { getStartOfDay, addDays, formatIsoDay } from '../../foundation/time/days';

/** The diary and the prices at the time of a change. */
export interface ChangeContext {
  doc: Diary;
  now: EpochMilliseconds;
  /** Returns an asset's latest known dollar price, or 0 if the asset never had a price. */
  price: PriceLookup;
}

export interface HoldingsChange {
  ops: NewOperation[];
  /** Changed stakes, which replace the stored ones with the same ids. */
  stakes?: Stake[];
  /** Changes the diary's assets and categories. Called after the operations in `ops` were added to the diary. */
  records?(doc: Diary): void;
}

export function getCurrentDay({ now }: ChangeContext): Day {
  return formatIsoDay(new Date(now));
}

/**
 * Returns the day and time for new operations. This is the current time, or a later one if an operation of today has a
 * later time. If an imported report already contains today's holdings, the day after the report is returned.
 */
export function getNextOperationTime(context: ChangeContext): { d: Day; t: EpochMilliseconds } {
  const { doc, now } = context;
  const today = getCurrentDay(context);
  const d = doc.baseline && doc.baseline.d >= today ? addDays(doc.baseline.d, 1) : today;
  const afterRewards = getStartOfDay(today) + 1;
  const last = doc.ops.reduce((t, op) => (op.d === d && op.t > t ? op.t : t), afterRewards);
  return { d, t: Math.max(now, last + 1) };
}

function withStakes(doc: Diary, changedStakes: readonly Stake[]): Stake[] {
  return doc.stakes.map((stake) => changedStakes.find(({ id }) => id === stake.id) ?? stake);
}

/**
 * Returns the current units in each category. `endingStakes` are changed copies of stakes that are about to end. They
 * are used instead of the stored ones, so that their last rewards are included.
 */
export function calculateCurrentHoldingsByCategory(
  context: ChangeContext,
  endingStakes: readonly Stake[] = [],
): Allocation {
  const doc = { ...context.doc, stakes: withStakes(context.doc, endingStakes) };
  return replayLedger(new DiaryIndex(doc), getCurrentDay(context)).finalState.alloc;
}

/** Writes a change into the diary. The caller must recompute the diary afterwards. */
export function applyHoldingsChangeToDiary(doc: Diary, { ops, stakes, records }: HoldingsChange): void {
  if (stakes?.length) doc.stakes = withStakes(doc, stakes);
  for (const op of ops) appendOperation(doc, op);
  records?.(doc);
}
