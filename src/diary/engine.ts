/**
 * The diary engine: the open document, and the functions that read and change it. The calculations are in the folders
 * beside this file.
 * `addOp`, `updateOp` and `removeOp` recompute only the days from the first changed one on, if that is possible. The
 * result always equals that of a complete computation. After any other change of the document, call `replay` if
 * operations have changed, otherwise `rebuild`. Closed days are never edited in place: `updateDayRecords` in
 * `document/` replaces them.
 */
import { QZ } from '../foundation/qz';
import { catValue, catValues, applyMoveToAllocation, createUnitChangeMoves } from './ledger/allocation';
import { applyOperation } from './ledger/apply-operation';
import {
  activeAssets,
  addAsset,
  asset,
  BUILTIN,
  ensureBuiltin,
  findUnusedAssetColor,
  isStable,
  isStablecoin,
  missingBuiltins,
  STABLECOINS,
  unarchiveNewlyHeldAssets,
} from './document/assets';
import { deriveAlloc, makeBaseline } from './ledger/baseline';
import type { ComputedDiary } from './document/computed-diary';
import { bindFirstArgument } from './opening/bind-first-argument';
import {
  catAlias,
  catColor,
  category,
  findOrCreateCategoryByExactName,
  ensureCategory,
  FUND,
  fundCat,
  fundName,
  isBotName,
  isManualCat,
  manualCats,
  PALETTE,
  renameCategory,
} from './document/categories';
import {
  deleteOperationFromDocument,
  insertOperationIntoDocument,
  replaceOperationInDocument,
} from './document/edit-operations';
import { newDb, SCHEMA } from './document/document';
import { engineFigures } from './engine-figures';
import { getAllStakesAfterOperationEdit } from './figures/ended-stake';
import { flowItems, inflowAdj, inflowEdits } from './ledger/flows';
import {
  allocAt,
  allocNow,
  catQty,
  firstAssetDay,
  firstDate,
  firstOpDay,
  flowOn,
  listAssetIdsEverHeld,
  listAssetIdsInCategories,
  intraday,
  opAffectsHistory,
  opEffects,
  getImpliedOperationExchangeRates,
  opsSorted,
  qtyAt,
  qtyForDay,
  qtyNow,
  stakesStale,
  stateBefore,
  getUnitChangeByOperation,
  getQuantitySetByCorrection,
} from './ledger/ledger';
import { hhmm, momentOf, opMoment, opTime } from './document/moments';
import {
  findFirstDayChangedSince,
  recomputeChangedDaysOfOpenDiary,
  get,
  requireComputedDiary,
  requireOpenDiary,
  rebuild,
  rev,
  set,
  touch,
} from './opening/open-diary';
import { OP_TYPES, getOperationPrice, chooseTradeCategory } from './ledger/operations';
import {
  feeSplit,
  feeUsd,
  calculateTradeTotal,
  calculateTradeUnitsAfterFee,
  chooseUnitPriceInDollars,
} from './ledger/trade-totals';
import type { Allocation, LedgerState, NewOperation, Operation } from './types';
import { dayNow } from '../foundation/time/days';

const getPrices = () => QZ.app?.prices ?? {};

/** Recomputes the figures after a change of the operations. Archived assets that are held again become active. */
function deriveAfterChange(derive: () => void): void {
  const before = qtyNow(requireComputedDiary());
  derive();
  unarchiveNewlyHeldAssets(requireOpenDiary(), before, qtyNow(requireComputedDiary()));
}

/** Recomputes all figures after operations were changed without `addOp`, `updateOp` or `removeOp`. */
const replay = (): void => deriveAfterChange(rebuild);

/**
 * Functions that change operations or rename a category. The caller must then call the app's `afterDataChange`, which
 * saves the diary.
 */
const journal = {
  replay,
  addOp(op: NewOperation): Operation {
    const stored = insertOperationIntoDocument(requireComputedDiary(), op, getPrices(), dayNow());
    deriveAfterChange(recomputeChangedDaysOfOpenDiary);
    return stored;
  },
  updateOp(op: Operation): void {
    // An operation that was edited in place can't be compared with its previous state, so everything is recomputed.
    const inPlace = requireOpenDiary().ops.includes(op);
    requireOpenDiary().stakes = getAllStakesAfterOperationEdit(requireComputedDiary(), op.id, op, dayNow());
    replaceOperationInDocument(requireComputedDiary(), op, getPrices(), dayNow());
    deriveAfterChange(inPlace ? rebuild : recomputeChangedDaysOfOpenDiary);
  },
  removeOp(id: string): void {
    requireOpenDiary().stakes = getAllStakesAfterOperationEdit(requireComputedDiary(), id, null, dayNow());
    deleteOperationFromDocument(requireOpenDiary(), id);
    deriveAfterChange(recomputeChangedDaysOfOpenDiary);
  },
  renameCategory(from: string, to: string): boolean {
    const renamed = renameCategory(requireOpenDiary(), from, to);
    if (renamed) rebuild();
    return renamed;
  },
};

/**
 * Functions of the ledger for single operations. `applyOp` and `applyQtyToAlloc` change the holdings that they are
 * given.
 */
const operations = {
  applyOp: ({ index }: ComputedDiary, op: Operation, state: LedgerState) => applyOperation(index, op, state).flow,
  opPrice: ({ index }: ComputedDiary, op: Operation, id: string) => getOperationPrice(index, op, id),
  tradeCat: ({ index, ledger }: ComputedDiary, id: string, units: number, sell: boolean) =>
    chooseTradeCategory(index, ledger.finalState.alloc, id, units, sell),
  applyQtyToAlloc({ index }: ComputedDiary, alloc: Allocation, id: string, delta: number, cat?: string | null): void {
    for (const move of createUnitChangeMoves(index, alloc, id, delta, cat)) applyMoveToAllocation(alloc, move);
  },
};

export const engine = {
  SCHEMA,
  FUND,
  PALETTE,
  BUILTIN,
  STABLECOINS,
  OP_TYPES,
  /** Always true: every user may use the exchange rates from BestChange. */
  bestOpen: true,
  newDb,
  get,
  set,
  rebuild,
  rev,
  changedSince: findFirstDayChangedSince,
  touch,
  isStable,
  isStablecoin,
  isBotName,
  fundCat,
  catValue,
  catValues,
  feeSplit,
  feeUsd,
  tradeMoney: calculateTradeTotal,
  tradeUnits: calculateTradeUnitsAfterFee,
  unitWorth: chooseUnitPriceInDollars,
  hhmm,
  momentOf,
  opTime,
  opMoment,
  ...journal,
  ...engineFigures,
  ...bindFirstArgument(requireOpenDiary, {
    asset,
    activeAssets,
    addAsset,
    missingBuiltins,
    ensureBuiltin,
    freeColor: findUnusedAssetColor,
    category,
    categoryCalled: findOrCreateCategoryByExactName,
    catAlias,
    ensureCategory,
    catColor,
    fundName,
    isManualCat,
    manualCats,
    deriveAlloc,
    makeBaseline,
    opsSorted,
    opAffectsHistory,
    inflowEdits,
  }),
  ...bindFirstArgument(requireComputedDiary, {
    ...operations,
    qtyNow,
    allocNow,
    catQty,
    qtyAt,
    allocAt,
    qtyForDay,
    flowOn,
    heldOnAnyDay: listAssetIdsEverHeld,
    idsNow: listAssetIdsInCategories,
    stateBefore,
    opEffects,
    opRates: getImpliedOperationExchangeRates,
    unitsMoved: getUnitChangeByOperation,
    unitsSet: getQuantitySetByCorrection,
    intraday,
    firstAssetDay,
    firstOpDay,
    firstDate,
    stakesStale,
    flowItems,
    inflowAdj,
  }),
};

QZ.engine = engine;
