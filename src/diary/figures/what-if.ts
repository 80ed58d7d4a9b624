/**
 * Calculates which units later operations would lack if an operation were added, edited or deleted, and how a deletion
 * would change the current holdings and average prices. The operations after the change are replayed for this.
 */
import type { ComputedDiary } from '../document/computed-diary';
import { getAverageUnitCost } from './cost-basis';
import { DiaryIndex } from '../document/diary-index';
import { getOperationEffects, replayLedger } from '../ledger/ledger';
import { NO_BITCOIN_AND_USDC_PRICES } from '../rates/market-snapshot';
import { recomputeChangedDays } from '../days/compute-diary';
import type { Amounts, Day, Diary, LedgerReplay, LedgerState, Operation } from '../types';
import { isStakeEndedByWithdrawal, getAllStakesAfterOperationEdit } from './ended-stake';
import { findNewNegativeHoldings, getUnits, UNIT_TOLERANCE, type Shortfall } from './shortfalls';
import { sum } from '../../foundation/lists';

interface HoldingPlace {
  /** Null means the whole portfolio. */
  cat: string | null;
  id: string;
}

const listAssetsIn = (amounts: Amounts, cat: string | null): HoldingPlace[] =>
  Object.keys(amounts).map((id) => ({ cat, id }));

const listHoldingPlaces = ({ q, alloc }: LedgerState, isByCategory: boolean): HoldingPlace[] =>
  isByCategory ? Object.entries(alloc).flatMap(([cat, { a }]) => listAssetsIn(a, cat)) : listAssetsIn(q, null);

const createPlaceKey = ({ cat, id }: HoldingPlace): string => JSON.stringify([cat, id]);

/** The units that differ between two states of the ledger, by asset and, if `isByCategory` is true, by category. */
function listChangedHoldings(from: LedgerState, to: LedgerState, isByCategory: boolean): RemovalPreview['units'] {
  const places = new Map(
    [from, to]
      .flatMap((state) => listHoldingPlaces(state, isByCategory))
      .map((place) => [createPlaceKey(place), place]),
  );
  return [...places.values()]
    .map(({ cat, id }) => ({ cat, id, now: getUnits(from, cat, id), after: getUnits(to, cat, id) }))
    .filter(({ now, after }) => Math.abs(now - after) > UNIT_TOLERANCE);
}

/**
 * Recalculates the diary with the changed parts of its document, which are given in `entries`. If possible, the figures
 * of the days before the first change are reused.
 */
function recomputeWith(computed: ComputedDiary, entries: Partial<Diary>, today: Day): ComputedDiary {
  return recomputeChangedDays({ ...computed, doc: { ...computed.doc, ...entries } }, NO_BITCOIN_AND_USDC_PRICES, today);
}

/**
 * The units that later operations would lack if `op` were saved, either as a new operation or in place of the stored
 * one with the same id.
 */
export function findShortfallsCausedByEdit(
  computed: ComputedDiary,
  op: Operation,
  isByCategory: boolean,
  today: Day,
): Shortfall[] {
  const { doc, ledger } = computed;
  const isStored = doc.ops.some(({ id }) => id === op.id);
  const ops = isStored ? doc.ops.map((one) => (one.id === op.id ? op : one)) : [...doc.ops, op];
  return findNewNegativeHoldings(
    ledger,
    replayLedger(new DiaryIndex({ ...doc, ops }, computed.index), today, ledger),
    isByCategory,
  );
}

/** What would change if an operation were deleted. */
export interface RemovalPreview {
  /**
   * The holdings that would change, each with the units held now and after the deletion. The category is null if the
   * units are those of the whole portfolio.
   */
  units: (HoldingPlace & { now: number; after: number })[];
  /** The average purchase prices that would change if the operation were deleted, in dollars. */
  averages: { id: string; now: number; after: number }[];
  /**
   * By how many dollars the deletion reduces the total money brought into the portfolio. This may differ from the
   * operation's own amount, because a later correction may compensate for it.
   */
  flow: number;
  /**
   * Whether deleting the operation changes the current holdings by exactly the units that the operation moved. False if
   * the result differs, for example because a later operation depended on these units.
   */
  undone: boolean;
  short: Shortfall[];
}

const sumInflow = ({ steps }: LedgerReplay): number => sum(steps, ({ flow }) => flow);

/**
 * Whether deleting an operation changes the current holdings by exactly the units that the operation moved. Then no
 * later operation depended on it. `after` are the holdings without the operation. `computed` must already contain the
 * stakes that resume after the deletion.
 */
function isUndone(computed: ComputedDiary, op: Operation, after: LedgerState): boolean {
  const effects = getOperationEffects(computed, op).list.filter(({ dq }) => Math.abs(dq) > UNIT_TOLERANCE);
  const units = listChangedHoldings(computed.ledger.finalState, after, true);
  return (
    !computed.doc.stakes.some((stake) => isStakeEndedByWithdrawal(computed, stake, op)) &&
    effects.length === units.length &&
    effects.every(({ cat, id, dq }) =>
      units.some((row) => row.cat === cat && row.id === id && Math.abs(row.now - row.after - dq) <= UNIT_TOLERANCE),
    )
  );
}

export function previewOperationRemoval(
  computed: ComputedDiary,
  op: Operation,
  isByCategory: boolean,
  today: Day,
): RemovalPreview {
  const { doc, ledger, index } = computed;
  const stakes = getAllStakesAfterOperationEdit(computed, op.id, null, today);
  const without = recomputeWith(computed, { ops: doc.ops.filter(({ id }) => id !== op.id), stakes }, today);
  const later = without.ledger.finalState;
  const averages = doc.assets.flatMap(({ id }) => {
    const [now, after] = [getAverageUnitCost(computed, id), getAverageUnitCost(without, id)];
    const differs = now && after && !index.isStable(id) && Math.abs(after / now - 1) > 1e-6;
    return differs ? [{ id, now, after }] : [];
  });
  return {
    units: listChangedHoldings(ledger.finalState, later, isByCategory),
    averages,
    flow: sumInflow(ledger) - sumInflow(without.ledger),
    undone: isUndone(stakes === doc.stakes ? computed : recomputeWith(computed, { stakes }, today), op, later),
    short: findNewNegativeHoldings(ledger, without.ledger, isByCategory),
  };
}
