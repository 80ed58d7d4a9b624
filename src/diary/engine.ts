/**
 * The diary engine: the open document, and the functions that read and change it. The calculations are in the folders
 * beside this file.
 * `addOp`, `updateOp` and `removeOp` recompute only the days from the first changed one on, if that is possible. The
 * result always equals that of a complete computation. After any other change of the document, call `replay` if
 * operations have changed, otherwise `rebuild`. Closed days are never edited in place: `updateDayRecords` in
 * `document/` replaces them.
 */
import { QZ } from '../foundation/qz';
import {
  getCategoryValue,
  getCategoryValues,
  applyMoveToCategoryHoldings,
  createMovesForUnitChange,
} from './ledger/allocation';
import { applyOperation } from './ledger/apply-operation';
import {
  listUnarchivedAssets,
  addAsset,
  findAssetInDiary,
  BUILT_IN_STABLECOINS,
  ensureBuiltInStablecoin,
  findUnusedAssetColor,
  isDollarEquivalent,
  isStablecoin,
  listMissingBuiltInStablecoins,
  STABLECOINS,
  unarchiveNewlyHeldAssets,
} from './document/assets';
import { distributeHoldingsToCategories, createStartingHoldings } from './ledger/baseline';
import type { ComputedDiary } from './document/computed-diary';
import { bindFirstArgument } from './opening/bind-first-argument';
import {
  getCurrentCategoryName,
  getCategoryColor,
  findCategory,
  findOrCreateCategoryByExactName,
  ensureCategory,
  DEFAULT_CASH_FUND_NAME,
  createCashFundCategory,
  getCashFundName,
  isBotCategoryName,
  isManualCategory,
  listManualCategories,
  CATEGORY_COLORS,
  renameCategory,
} from './document/categories';
import {
  deleteOperationFromDocument,
  insertOperationIntoDocument,
  replaceOperationInDocument,
} from './document/edit-operations';
import { createEmptyDiary, DIARY_SCHEMA_VERSION } from './document/document';
import { engineFigures } from './engine-figures';
import { getAllStakesAfterOperationEdit } from './figures/ended-stake';
import { listInflowsAndOutflows, getInflowCorrectionsByDay, getInflowCorrections } from './ledger/flows';
import {
  getCategoryHoldingsOnDay,
  getCategoryHoldingsNow,
  getUnitsHeldInCategory,
  getFirstDayWithHoldings,
  getFirstDayWithFigures,
  getFirstOperationDay,
  getNetInflowOfDay,
  listAssetIdsEverHeld,
  listAssetIdsInCategories,
  listIntradayHoldings,
  canOperationChangeHoldings,
  getOperationEffects,
  getImpliedOperationExchangeRates,
  listSortedOperations,
  getUnitsHeldOnDay,
  getUnitsHeldOnDayIfKnown,
  getUnitsHeldNow,
  areStakingRewardsStale,
  getHoldingsBeforeOperation,
  getUnitChangeByOperation,
  getQuantitySetByCorrection,
} from './ledger/ledger';
import { formatTimeOfDay, getMomentAtTimeOfDay, getOperationMoment, getOperationTime } from './document/moments';
import {
  findFirstDayChangedSince,
  recomputeChangedDaysOfOpenDiary,
  getOpenDiary,
  requireComputedDiary,
  requireOpenDiary,
  recomputeOpenDiary,
  getDiaryRevision,
  setOpenDiary,
  recordDiaryChangeTime,
} from './opening/open-diary';
import { OPERATION_TYPE_NAMES, getOperationPrice, chooseTradeCategory } from './ledger/operations';
import {
  splitFee,
  getFeeInDollars,
  calculateTradeTotal,
  calculateTradeUnitsAfterFee,
  chooseUnitPriceInDollars,
} from './ledger/trade-totals';
import type { Allocation, LedgerState, NewOperation, Operation } from './types';
import { getToday } from '../foundation/time/days';

const getPrices = () => QZ.app?.prices ?? {};

/** Recomputes the figures after a change of the operations. Archived assets that are held again become active. */
function deriveAfterChange(derive: () => void): void {
  const before = getUnitsHeldNow(requireComputedDiary());
  derive();
  unarchiveNewlyHeldAssets(requireOpenDiary(), before, getUnitsHeldNow(requireComputedDiary()));
}

/** Recomputes all figures after operations were changed without `addOp`, `updateOp` or `removeOp`. */
const replay = (): void => deriveAfterChange(recomputeOpenDiary);

/**
 * Functions that change operations or rename a category. The caller must then call the app's `afterDataChange`, which
 * saves the diary.
 */
const journal = {
  replay,
  addOp(op: NewOperation): Operation {
    const stored = insertOperationIntoDocument(requireComputedDiary(), op, getPrices(), getToday());
    deriveAfterChange(recomputeChangedDaysOfOpenDiary);
    return stored;
  },
  updateOp(op: Operation): void {
    // An operation that was edited in place can't be compared with its previous state, so everything is recomputed.
    const inPlace = requireOpenDiary().ops.includes(op);
    requireOpenDiary().stakes = getAllStakesAfterOperationEdit(requireComputedDiary(), op.id, op, getToday());
    replaceOperationInDocument(requireComputedDiary(), op, getPrices(), getToday());
    deriveAfterChange(inPlace ? recomputeOpenDiary : recomputeChangedDaysOfOpenDiary);
  },
  removeOp(id: string): void {
    requireOpenDiary().stakes = getAllStakesAfterOperationEdit(requireComputedDiary(), id, null, getToday());
    deleteOperationFromDocument(requireOpenDiary(), id);
    deriveAfterChange(recomputeChangedDaysOfOpenDiary);
  },
  renameCategory(from: string, to: string): boolean {
    const renamed = renameCategory(requireOpenDiary(), from, to);
    if (renamed) recomputeOpenDiary();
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
    for (const move of createMovesForUnitChange(index, alloc, id, delta, cat)) applyMoveToCategoryHoldings(alloc, move);
  },
};

export const engine = {
  SCHEMA: DIARY_SCHEMA_VERSION,
  FUND: DEFAULT_CASH_FUND_NAME,
  PALETTE: CATEGORY_COLORS,
  BUILTIN: BUILT_IN_STABLECOINS,
  STABLECOINS,
  OP_TYPES: OPERATION_TYPE_NAMES,
  /** Always true: every user may use the exchange rates from BestChange. */
  bestOpen: true,
  newDb: createEmptyDiary,
  get: getOpenDiary,
  set: setOpenDiary,
  rebuild: recomputeOpenDiary,
  rev: getDiaryRevision,
  changedSince: findFirstDayChangedSince,
  touch: recordDiaryChangeTime,
  isStable: isDollarEquivalent,
  isStablecoin,
  isBotName: isBotCategoryName,
  fundCat: createCashFundCategory,
  catValue: getCategoryValue,
  catValues: getCategoryValues,
  feeSplit: splitFee,
  feeUsd: getFeeInDollars,
  tradeMoney: calculateTradeTotal,
  tradeUnits: calculateTradeUnitsAfterFee,
  unitWorth: chooseUnitPriceInDollars,
  hhmm: formatTimeOfDay,
  momentOf: getMomentAtTimeOfDay,
  opTime: getOperationTime,
  opMoment: getOperationMoment,
  ...journal,
  ...engineFigures,
  ...bindFirstArgument(requireOpenDiary, {
    asset: findAssetInDiary,
    activeAssets: listUnarchivedAssets,
    addAsset,
    missingBuiltins: listMissingBuiltInStablecoins,
    ensureBuiltin: ensureBuiltInStablecoin,
    freeColor: findUnusedAssetColor,
    category: findCategory,
    categoryCalled: findOrCreateCategoryByExactName,
    catAlias: getCurrentCategoryName,
    ensureCategory,
    catColor: getCategoryColor,
    fundName: getCashFundName,
    isManualCat: isManualCategory,
    manualCats: listManualCategories,
    deriveAlloc: distributeHoldingsToCategories,
    makeBaseline: createStartingHoldings,
    opsSorted: listSortedOperations,
    opAffectsHistory: canOperationChangeHoldings,
    inflowEdits: getInflowCorrections,
  }),
  ...bindFirstArgument(requireComputedDiary, {
    ...operations,
    qtyNow: getUnitsHeldNow,
    allocNow: getCategoryHoldingsNow,
    catQty: getUnitsHeldInCategory,
    qtyAt: getUnitsHeldOnDay,
    allocAt: getCategoryHoldingsOnDay,
    qtyForDay: getUnitsHeldOnDayIfKnown,
    flowOn: getNetInflowOfDay,
    heldOnAnyDay: listAssetIdsEverHeld,
    idsNow: listAssetIdsInCategories,
    stateBefore: getHoldingsBeforeOperation,
    opEffects: getOperationEffects,
    opRates: getImpliedOperationExchangeRates,
    unitsMoved: getUnitChangeByOperation,
    unitsSet: getQuantitySetByCorrection,
    intraday: listIntradayHoldings,
    firstAssetDay: getFirstDayWithHoldings,
    firstOpDay: getFirstOperationDay,
    firstDate: getFirstDayWithFigures,
    stakesStale: areStakingRewardsStale,
    flowItems: listInflowsAndOutflows,
    inflowAdj: getInflowCorrectionsByDay,
  }),
};

QZ.engine = engine;
