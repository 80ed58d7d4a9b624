/**
 * The ledger: replays all operations and tells what the portfolio held at any time, and which money came in or went
 * out.
 */
import {
  UNIT_EPSILON,
  createMoveIntoOrOutOfPortfolio,
  applyMoveToPortfolioHoldings,
  applyMoveToLedgerState,
  getNetUnitChange,
} from './allocation';
import { applyOperation } from './apply-operation';
import { createAmounts, copyAllocation, copyLedgerState, type ComputedDiary } from '../document/computed-diary';
import { DiaryIndex, AFTER_ALL_DAYS } from '../document/diary-index';
import { countEntriesBefore, findLastIndexUpTo } from '../document/search-by-day';
import { getSortKeyWithinDay } from '../document/moments';
import { createTransfersOutOfDeletedCategories } from '../document/category-roles';
import { type FlowWithOperationRates, getInflowIfOperationHasRates, getImpliedExchangeRates } from './operation-rates';
import { createRewardOperations } from '../staking/stakes';
import { findFirstDayToReplay, createLedgerReplayInputs } from './replay-inputs';
import type {
  Allocation,
  Amounts,
  Day,
  Diary,
  LedgerEntry,
  LedgerState,
  LedgerDay,
  LedgerReplay,
  EpochMilliseconds,
  Operation,
  ReplayInputs,
} from '../types';
import { getToday, addDays, getEndOfDay, getStartOfDay } from '../../foundation/time/days';
import { binarySearch, sum } from '../../foundation/lists';

/**
 * The most days that `getFirstOperationDay` goes back from today, even if the first operation is older. In a diary
 * without imported reports, the app closes all past days from `getFirstOperationDay` on, and must find prices for each
 * of them.
 */
const MAX_DAYS_TO_FIRST_OPERATION = 400;
/**
 * The ledger saves a copy of the holdings each time after this many days with operations. The holdings on any other day
 * are calculated from an earlier copy.
 */
const STEPS_PER_CHECKPOINT = 64;

/**
 * Whether an operation is late enough to change the calculated holdings. Operations up to the day of the baseline don't
 * change them, because the baseline, the stored holdings from which the ledger starts, already includes these
 * operations.
 */
export function canOperationChangeHoldings(doc: Diary, op: Pick<Operation, 'd'>): boolean {
  return !doc.baseline || op.d > doc.baseline.d;
}

function compareForReplay(a: Operation, b: Operation): number {
  if (a.d !== b.d) return a.d < b.d ? -1 : 1;
  return getSortKeyWithinDay(a) - getSortKeyWithinDay(b);
}

export function listSortedOperations(doc: Diary): Operation[] {
  return doc.ops.toSorted(compareForReplay);
}

function createInitialState({ baseline }: Diary): LedgerState {
  return baseline
    ? { q: createAmounts(baseline.q), alloc: copyAllocation(baseline.alloc) }
    : { q: createAmounts(), alloc: copyAllocation({}) };
}

/** The operations of the ledger in order, including generated ones such as staking rewards. */
function listLedgerOperations(doc: Diary, generated: readonly Operation[]): Operation[] {
  return doc.ops
    .concat(generated)
    .filter((op) => op.type !== 'note' && canOperationChangeHoldings(doc, op))
    .toSorted(compareForReplay);
}

/**
 * Whether an entry must be stored in the ledger. False for the generated transfer out of a deleted category if the
 * category had nothing left, which is the usual case.
 */
function hasEffect({ op, moves }: LedgerEntry): boolean {
  return !op.rest || moves.length > 0;
}

/**
 * Prepares a replay of the diary's operations, which calculates the ledger. If `earlier` is given, the days before the
 * first changed one are copied from it and needn't be replayed.
 */
function startReplay({ doc }: DiaryIndex, inputs: ReplayInputs, earlier?: LedgerReplay): LedgerReplay {
  const firstChangedDay = earlier ? findFirstDayToReplay(earlier, inputs, doc) : '';
  if (!earlier || firstChangedDay === '') {
    const initialState = createInitialState(doc);
    return {
      inputs,
      initialState,
      steps: [],
      checkpoints: [],
      finalState: copyLedgerState(initialState),
      assetsAwaitingClose: new Set(),
      firstUnpricedDay: AFTER_ALL_DAYS,
      firstChangedDay: '',
      lastRequested: null,
    };
  }
  const steps = earlier.steps.slice(0, countEntriesBefore(earlier.steps, firstChangedDay));
  return {
    inputs,
    initialState: earlier.initialState,
    steps,
    checkpoints: earlier.checkpoints.slice(0, Math.floor(steps.length / STEPS_PER_CHECKPOINT)),
    finalState: copyLedgerState(getStateAfterSteps(earlier, steps.length)),
    assetsAwaitingClose: earlier.assetsAwaitingClose,
    firstUnpricedDay: AFTER_ALL_DAYS,
    firstChangedDay,
    lastRequested: null,
  };
}

/**
 * Removes tiny remainders of holdings that were sold or moved completely. They are rounding errors: a combined
 * portfolio adds up its members' units in another order than the members did. `changeUnits` doesn't find all of them,
 * because the last units may have been those of a member with a much smaller holding.
 */
function removeRoundingRemainders({ initialState, steps, finalState }: LedgerReplay): void {
  const held = createAmounts(initialState.q);
  const peakUnits = createAmounts(initialState.q);
  for (const { entries } of steps) {
    for (const { moves } of entries) {
      for (const move of moves) {
        applyMoveToPortfolioHoldings(held, move);
        peakUnits[move.id] = Math.max(peakUnits[move.id] ?? 0, Math.abs(held[move.id] ?? 0));
      }
    }
  }
  const isCrumb = (id: string, units = 0): boolean => Math.abs(units) < UNIT_EPSILON * (peakUnits[id] ?? 0);
  for (const id in finalState.q) if (isCrumb(id, finalState.q[id])) finalState.q[id] = 0;
  for (const { a } of Object.values(finalState.alloc)) for (const id in a) if (isCrumb(id, a[id])) delete a[id];
}

/**
 * Replays the operations from the baseline on. Whatever is still valid of an earlier replay of this diary is reused.
 */
export function replayLedger(index: DiaryIndex, today: Day, earlier?: LedgerReplay): LedgerReplay {
  const inputs = createLedgerReplayInputs(index, today, listLedgerOperations, earlier?.inputs);
  const ledger = startReplay(index, inputs, earlier);
  const { steps, checkpoints, finalState, firstChangedDay } = ledger;
  const { ops, dates } = inputs;
  for (
    let from = binarySearch(0, ops.length, (i) => (dates[i] ?? '') < firstChangedDay), to = from;
    from < ops.length;
    from = to
  ) {
    const d = dates[from] ?? '';
    do to++;
    while (dates[to] === d);
    const applied = ops.slice(from, to).map((op) => applyOperation(index, op, finalState));
    // A filtered array reserves memory to grow, and the ledger stores thousands of them.
    const entries = applied.every(hasEffect) ? applied : applied.filter(hasEffect);
    if (entries.length === 0) continue;
    steps.push({ d, flow: sum(entries, ({ flow }) => flow), entries });
    if (steps.length % STEPS_PER_CHECKPOINT === 0) checkpoints.push(copyLedgerState(finalState));
  }
  if (index.doc.sum) removeRoundingRemainders(ledger);
  ledger.assetsAwaitingClose = new Set([...ledger.assetsAwaitingClose, ...index.assetsAwaitingClose]);
  ledger.firstUnpricedDay = index.firstUnpricedDay;
  return ledger;
}

/** The holdings after all operations, for callers that don't need the steps in between. */
export function computeHoldingsAfterAllOperations(index: DiaryIndex, today: Day): LedgerState {
  const { doc } = index;
  const state = createInitialState(doc);
  const generated = [
    ...createRewardOperations(index, today),
    ...createTransfersOutOfDeletedCategories(doc.formerCats ?? []),
  ];
  for (const op of listLedgerOperations(doc, generated)) applyOperation(index, op, state);
  return state;
}

function applySteps(steps: readonly LedgerDay[], state: LedgerState): void {
  for (const { entries } of steps)
    for (const { moves } of entries) for (const move of moves) applyMoveToLedgerState(state, move);
}

/**
 * The ledger state after the first `count` steps; a step is a day that has operations. The caller must not change the
 * result, because it may be the ledger's own state.
 */
function getStateAfterSteps(ledger: LedgerReplay, count: number): LedgerState {
  if (count === ledger.steps.length) return ledger.finalState;
  const checkpointCount = Math.floor(count / STEPS_PER_CHECKPOINT);
  let known = {
    steps: checkpointCount * STEPS_PER_CHECKPOINT,
    state: ledger.checkpoints[checkpointCount - 1] ?? ledger.initialState,
  };
  // Callers often request one day after the other, so the search also considers the last requested state.
  if (ledger.lastRequested && ledger.lastRequested.steps > known.steps && ledger.lastRequested.steps <= count)
    known = ledger.lastRequested;
  if (known.steps === count) return known.state;
  const state = copyLedgerState(known.state);
  applySteps(ledger.steps.slice(known.steps, count), state);
  ledger.lastRequested = { steps: count, state };
  return state;
}

/** The holdings at the end of a day. The caller must not change them, because they may be the ledger's own. */
export function getHoldingsAtEndOfDay(ledger: LedgerReplay, day: Day): LedgerState {
  return getStateAfterSteps(ledger, findLastIndexUpTo(ledger.steps, day) + 1);
}

/**
 * The total units of each asset at the end of a day, not divided into categories. This is faster than
 * `getHoldingsAtEndOfDay` for callers that go through many days. The caller must not change the result.
 */
export function getUnitsHeldAt(ledger: LedgerReplay, day: Day): Amounts {
  const count = findLastIndexUpTo(ledger.steps, day) + 1;
  if (count === ledger.steps.length) return ledger.finalState.q;
  const checkpointCount = Math.floor(count / STEPS_PER_CHECKPOINT);
  const units = createAmounts((ledger.checkpoints[checkpointCount - 1] ?? ledger.initialState).q);
  for (const { entries } of ledger.steps.slice(checkpointCount * STEPS_PER_CHECKPOINT, count)) {
    for (const { moves } of entries) for (const move of moves) applyMoveToPortfolioHoldings(units, move);
  }
  return units;
}

function isWithin(day: Day, after: Day | null, upTo: Day | null): boolean {
  return (!after || day > after) && (!upTo || day <= upTo);
}

/**
 * The money brought in after `afterDay` (null: from the start) and up to `upToDay` (null: to the end), less the money
 * taken out.
 */
export function getNetInflowBetween(
  { ledger, doc: { baseline } }: Pick<ComputedDiary, 'ledger' | 'doc'>,
  afterDay: Day | null,
  upToDay: Day | null,
): number {
  let flow = baseline?.flow && isWithin(addDays(baseline.d, 1), afterDay, upToDay) ? baseline.flow : 0;
  for (let i = afterDay ? findLastIndexUpTo(ledger.steps, afterDay) + 1 : 0; i < ledger.steps.length; i++) {
    const step = ledger.steps[i];
    if (!step || !isWithin(step.d, afterDay, upToDay)) break;
    flow += step.flow;
  }
  return flow;
}

/**
 * Returns the money that operations brought in or took out after `afterDay` and up to `upToDay`. Operations without an
 * exchange rate of their own are left out. If one of the days is null, the period has no limit on that side.
 */
export function listInflowsWithOwnExchangeRates(
  { ledger, index }: ComputedDiary,
  afterDay: Day | null,
  upToDay: Day | null,
): FlowWithOperationRates[] {
  const flows: FlowWithOperationRates[] = [];
  for (let i = afterDay ? findLastIndexUpTo(ledger.steps, afterDay) + 1 : 0; i < ledger.steps.length; i++) {
    const step = ledger.steps[i];
    if (!step || !isWithin(step.d, afterDay, upToDay)) break;
    for (const entry of step.entries) {
      const own = getInflowIfOperationHasRates(index, entry);
      if (own) flows.push(own);
    }
  }
  return flows;
}

/** The money brought in on a day, less the money taken out, in dollars. */
export function getNetInflowOfDay(computed: ComputedDiary, day: Day): number {
  return getNetInflowBetween(computed, addDays(day, -1), day);
}

/** The units held now, by asset id. */
export function getUnitsHeldNow({ ledger }: ComputedDiary): Amounts {
  return ledger.finalState.q;
}

/** The units held now, by category. */
export function getCategoryHoldingsNow({ ledger }: ComputedDiary): Allocation {
  return ledger.finalState.alloc;
}

/** How many units of an asset a category has now. */
export function getUnitsHeldInCategory({ ledger }: ComputedDiary, category: string, assetId: string): number {
  return ledger.finalState.alloc[category]?.a[assetId] ?? 0;
}

/**
 * The ids of all assets in any category. This includes an asset of which the portfolio as a whole has none, but which
 * one category owes to another.
 */
export function listAssetIdsInCategories({ ledger }: ComputedDiary): Set<string> {
  return new Set(Object.values(ledger.finalState.alloc).flatMap(({ a }) => Object.keys(a)));
}

/** The units held at the end of a day, by asset id. */
export function getUnitsHeldOnDay({ ledger }: ComputedDiary, day: Day): Amounts {
  return getUnitsHeldAt(ledger, day);
}

/** The units held at the end of a day, by category. */
export function getCategoryHoldingsOnDay({ ledger }: ComputedDiary, day: Day): Allocation {
  return getHoldingsAtEndOfDay(ledger, day).alloc;
}

/**
 * The ids of all assets that were held at any time since the first day for which the portfolio has figures
 * (`getFirstDayWithHoldings`). Assets that were bought and sold on the same day are included.
 */
export function listAssetIdsEverHeld(computed: ComputedDiary, today = getToday()): Set<string> {
  const { ledger, views } = computed;
  const first = getFirstDayWithHoldings(computed, today) ?? '';
  const units = createAmounts(first ? getUnitsHeldAt(ledger, addDays(first, -1)) : ledger.initialState.q);
  // Only imported days are read, because reading the holdings of any other view would compute them.
  const reported = views.flatMap((view) => (view.src === 'excel' ? Object.keys(view.a ?? {}) : []));
  const held = new Set([...reported, ...Object.keys(units).filter((id) => units[id])]);
  for (const { entries } of ledger.steps.slice(countEntriesBefore(ledger.steps, first))) {
    for (const { moves } of entries) {
      for (const move of moves) applyMoveToPortfolioHoldings(units, move);
      for (const { id } of moves) if (units[id]) held.add(id);
    }
  }
  return held;
}

/**
 * Returns a function that tells whether an operation comes before `requested` in the ledger. `requested` may be an
 * edited version of a stored operation, with another date or time.
 */
function createIsBeforeCheck(
  { ops }: Diary,
  requested: { id?: string; d: Day; t: EpochMilliseconds },
): (op: Operation) => boolean {
  const place = requested.id ? ops.findIndex((op) => op.id === requested.id) : -1;
  return (op) => {
    if (op.id === requested.id) return false;
    if (op.d !== requested.d) return op.d < requested.d;
    const t = getSortKeyWithinDay(op);
    return t < requested.t || (t === requested.t && !op.gen && (place < 0 || ops.indexOf(op) < place));
  };
}

/** An operation that may be incomplete or not saved yet, for example in an open form. */
export type DraftOperation = Partial<Operation> & Pick<Operation, 'type'>;

/**
 * Returns the diary as if a share split had never been entered. Rewards of stakes from before the split are then in the
 * old units.
 */
function withoutSplit(computed: ComputedDiary, split: Operation): ComputedDiary {
  const doc = { ...computed.doc, ops: computed.doc.ops.filter((op) => op !== split) };
  const index = new DiaryIndex(doc, computed.index);
  return { ...computed, doc, index, ledger: replayLedger(index, computed.rebuildDay, computed.ledger) };
}

/** The holdings just before an operation, without the operation itself. The caller must not change them. */
export function getHoldingsBeforeOperation(computed: ComputedDiary, op: Partial<Operation>): LedgerState {
  const { doc, ledger, index } = computed;
  const requested = { id: op.id, d: op.d || getToday(), t: getSortKeyWithinDay(op) || Date.now() };
  const before = createIsBeforeCheck(doc, requested);
  const stored = doc.ops.find((one) => one.id === requested.id && requested.id);
  if (stored?.times && stored.d < requested.d && doc.stakes.length > 0)
    return getHoldingsBeforeOperation(withoutSplit(computed, stored), op);
  const newest = ledger.steps.at(-1)?.entries.at(-1)?.op;
  if (!stored && (!newest || before(newest))) return ledger.finalState;

  // Operations before both the stored day and the requested day are unaffected, so their result is reused.
  const changed = stored && stored.d < requested.d ? stored.d : requested.d;
  const state = copyLedgerState(getHoldingsAtEndOfDay(ledger, addDays(changed, -1)));
  for (let i = findLastIndexUpTo(ledger.steps, addDays(changed, -1)) + 1; i < ledger.steps.length; i++) {
    const step = ledger.steps[i];
    if (!step || step.d > requested.d) break;
    for (const entry of step.entries) if (before(entry.op)) applyOperation(index, entry.op, state);
  }
  return state;
}

/**
 * The effects of an operation: by how many units it changes each asset in each category (`dq`), and how many dollars it
 * brings into the portfolio (`flow`). The flow is negative if money is taken out.
 */
export interface OperationEffects {
  list: { cat: string; id: string; dq: number }[];
  flow: number;
}

/**
 * Returns the moves and the flow that an operation has at its time, or would have if it were saved. The diary isn't
 * changed.
 */
export function simulateOperation(computed: ComputedDiary, op: DraftOperation): LedgerEntry {
  const dated: Operation = { ...op, id: op.id ?? '', d: op.d || getToday(), t: op.t || Date.now() };
  return applyOperation(computed.index, dated, copyLedgerState(getHoldingsBeforeOperation(computed, op)));
}

/**
 * Returns by how many units an operation changes each asset in each category, and its flow in dollars. Also works for
 * an operation that isn't saved. The diary isn't changed.
 */
export function getOperationEffects(computed: ComputedDiary, op: DraftOperation): OperationEffects {
  const { flow, moves } = simulateOperation(computed, op);
  const changes = new Map<string, { cat: string; id: string; dq: number }>();
  const change = (cat: string, id: string, units: number): void => {
    const key = JSON.stringify([cat, id]);
    const known = changes.get(key);
    if (known) known.dq += units;
    else changes.set(key, { cat, id, dq: units });
  };
  for (const { id, units, from, to } of moves) {
    if (from !== null) change(from, id, -units);
    if (to !== null) change(to, id, units);
  }
  return { list: [...changes.values()].filter(({ dq }) => Math.abs(dq) > UNIT_EPSILON), flow };
}

/**
 * Whether the ledger can calculate the holdings of a day. If the diary has a baseline (the stored holdings from which
 * the ledger starts), this is possible only for later days, and earlier holdings are known only from imported reports.
 * Without a baseline, the ledger can calculate every day, unless the diary contains an imported report with holdings.
 */
function isDayInLedger({ doc, views }: ComputedDiary, day: Day): boolean {
  return doc.baseline ? day > doc.baseline.d : !views.some((view) => view.src === 'excel' && view.a);
}

/** The units held on a day, from the ledger or an imported report. Null if they are unknown. */
export function getUnitsHeldOnDayIfKnown(computed: ComputedDiary, day: Day): Amounts | null {
  const view = computed.viewByDate.get(day);
  if (view?.src === 'excel' && view.a) {
    const held = createAmounts();
    for (const [id, { q }] of Object.entries(view.a)) held[id] = q;
    return held;
  }
  return isDayInLedger(computed, day) ? getUnitsHeldOnDay(computed, day) : null;
}

const isSplit = ({ op }: LedgerEntry): boolean => Number(op.times) > 0;

/**
 * The holdings from a moment on, and the money brought in at that moment. `t` is -Infinity for the holdings before the
 * day's first operation.
 */
export interface IntradayHoldings {
  t: EpochMilliseconds;
  q: Amounts;
  flow: number;
  own?: FlowWithOperationRates | null;
}

/**
 * The holdings in the course of a day: those before its first operation, then those after each one. Null if they are
 * unknown.
 * An operation whose time isn't on this day counts from the start of the day. Shares are split overnight, so even the
 * first holdings are in the new units.
 */
export function listIntradayHoldings(computed: ComputedDiary, day: Day): IntradayHoldings[] | null {
  const view = computed.viewByDate.get(day);
  if ((view?.src === 'excel' && view.a) || !isDayInLedger(computed, day)) return null;
  const start = getStartOfDay(day);
  const end = getEndOfDay(day);
  const entries = listEntriesOn(computed, day);
  let q = createAmounts(getUnitsHeldAt(computed.ledger, addDays(day, -1)));
  for (const { moves } of entries.filter(isSplit)) for (const move of moves) applyMoveToPortfolioHoldings(q, move);
  const points: IntradayHoldings[] = [{ t: -Infinity, q, flow: 0 }];
  const timed = entries
    .filter((entry) => !isSplit(entry))
    .map((entry) => ({ t: entry.op.t >= start && entry.op.t < end ? entry.op.t : start, entry }));
  for (const { t, entry } of timed.toSorted((a, b) => a.t - b.t)) {
    q = createAmounts(q);
    for (const move of entry.moves) applyMoveToPortfolioHoldings(q, move);
    points.push({ t, q, flow: entry.flow, own: getInflowIfOperationHasRates(computed.index, entry) });
  }
  return points;
}

function listEntriesOn({ ledger }: Pick<ComputedDiary, 'ledger'>, day: Day): readonly LedgerEntry[] {
  const step = ledger.steps[findLastIndexUpTo(ledger.steps, day)];
  return step?.d === day ? step.entries : [];
}

/**
 * By how many units a stored operation changed the portfolio's holding of the operation's asset. Negative if units were
 * taken out, 0 if the operation isn't in the ledger.
 */
export function getUnitChangeByOperation(computed: ComputedDiary, { id, d, asset = '' }: Operation): number {
  const entry = listEntriesOn(computed, d).find(({ op }) => op.id === id);
  return entry ? getNetUnitChange(entry.moves, asset) : 0;
}

/**
 * Returns the exchange rates that follow from the prices of an operation: how many units of bitcoin or of a national
 * currency one dollar buys, by currency. If the operation states no price, the closing price of its day or an estimate
 * is used. Null if the operation moved neither bitcoin nor a national currency other than the dollar, or if no price is
 * known.
 */
export function getImpliedOperationExchangeRates(
  { ledger, index }: ComputedDiary,
  op: Operation,
): Readonly<Amounts> | null {
  const entry = listEntriesOn({ ledger }, op.d).find(({ op: { id } }) => id === op.id);
  // An operation up to the baseline isn't in the ledger. It is assumed to have moved its asset.
  return getImpliedExchangeRates(
    index,
    entry ?? { op, flow: 0, moves: op.asset ? [createMoveIntoOrOutOfPortfolio('', op.asset, 1)] : [] },
  );
}

/**
 * The quantity that a correction of an asset has set: in the category that the correction names, or else in the whole
 * portfolio. For a share split, this is the portfolio's quantity after the split.
 */
export function getQuantitySetByCorrection(computed: ComputedDiary, op: Operation): number | undefined {
  const { times, value } = op;
  return times && times !== 1 ? (getUnitChangeByOperation(computed, op) * times) / (times - 1) : value;
}

/**
 * By how many units the operations of each member portfolio have changed an asset up to the end of a day, by portfolio
 * id. Holdings from the combined portfolio's baseline aren't included, because they aren't stored by member.
 */
export function getAssetUnitsByMember(
  { ledger }: ComputedDiary,
  assetId: string,
  day: Day,
): ReadonlyMap<string, number> {
  const held = new Map<string, number>();
  for (const { entries } of ledger.steps.slice(0, findLastIndexUpTo(ledger.steps, day) + 1)) {
    for (const { op, moves } of entries) {
      const units = getNetUnitChange(moves, assetId);
      if (units) held.set(op.pf ?? '', (held.get(op.pf ?? '') ?? 0) + units);
    }
  }
  return held;
}

/**
 * The day of the first operation that isn't a note, but at most `MAX_DAYS_TO_FIRST_OPERATION` days ago. Null if there
 * is no such operation.
 */
export function getFirstOperationDay({ doc }: Pick<ComputedDiary, 'doc'>, today = getToday()): Day | null {
  let first: Day | null = null;
  for (const { d, type } of doc.ops) if (type !== 'note' && (!first || d < first)) first = d;
  const limit = addDays(today, -MAX_DAYS_TO_FIRST_OPERATION);
  return first && first < limit ? limit : first;
}

/** The first day for which the diary has figures, or today if there is none. */
export function getFirstDayWithFigures({ views }: ComputedDiary, today = getToday()): Day {
  return views[0]?.d ?? today;
}

/**
 * The first day for which the portfolio's holdings and value can be calculated. Null if the diary has neither holdings
 * nor operations.
 */
export function getFirstDayWithHoldings(computed: ComputedDiary, today = getToday()): Day | null {
  const { doc, views } = computed;
  const held = views.find((view) => view.a)?.d ?? doc.baseline?.d ?? null;
  const ownStart = getFirstOperationDay(computed, today);
  if (!held) return ownStart;
  const reported = doc.baseline || views[0]?.src === 'excel';
  return !reported && ownStart && ownStart < held ? ownStart : held;
}

/** Whether the figures may lack new staking rewards, because a new day has begun since they were computed. */
export function areStakingRewardsStale({ doc, rebuildDay }: ComputedDiary, today = getToday()): boolean {
  return doc.stakes.length > 0 && rebuildDay !== today;
}
