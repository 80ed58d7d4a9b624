/** The diary engine: the open document and every figure made from it. The work is in the files beside this one. */
import { QZ } from '../foundation/qz';
import { catValue, catValues, moveInAlloc, throughCategory } from './ledger/allocation';
import { applyOp } from './ledger/apply';
import {
  activeAssets,
  addAsset,
  asset,
  BUILTIN,
  ensureBuiltin,
  freeColor,
  isStable,
  isStablecoin,
  missingBuiltins,
  STABLECOINS,
  unarchiveHeldAssets,
} from './document/assets';
import { deriveAlloc, makeBaseline } from './ledger/baseline';
import type { Book } from './document/book';
import { bindFirstArgument } from './opening/bind-first-argument';
import {
  catAlias,
  catColor,
  category,
  categoryCalled,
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
import { dropOp, putOp, replaceOp } from './document/changes';
import { newDb, SCHEMA } from './document/document';
import { figures } from './engine-figures';
import { stakesAfter } from './figures/ended-stake';
import { flowItems, inflowAdj, inflowEdits } from './ledger/flows';
import {
  allocAt,
  allocNow,
  catQty,
  firstAssetDay,
  firstDate,
  firstOpDay,
  flowOn,
  heldOnAnyDay,
  idsNow,
  intraday,
  opAffectsHistory,
  opEffects,
  opRates,
  opsSorted,
  qtyAt,
  qtyForDay,
  qtyNow,
  stakesStale,
  stateBefore,
  unitsMoved,
  unitsSet,
} from './ledger/ledger';
import { hhmm, momentOf, opMoment, opTime } from './document/moments';
import { changedSince, follow, get, openBook, openDoc, rebuild, rev, set, touch } from './opening/open';
import { OP_TYPES, opPrice, tradeCat } from './ledger/operations';
import { feeSplit, feeUsd, tradeMoney, tradeUnits, unitWorth } from './ledger/trade-money';
import type { Allocation, LedgerState, NewOp, Op } from './types';
import { dayNow } from '../foundation/time/days';

const prices = () => QZ.app?.prices ?? {};

/** New figures after a change of the operations. */
function afterChange(derive: () => void): void {
  const before = qtyNow(openBook());
  derive();
  unarchiveHeldAssets(openDoc(), before, qtyNow(openBook()));
}

/** For whoever changed the journal, and perhaps more than that, without the functions below. */
const replay = (): void => afterChange(rebuild);

/** Changes of the journal. The caller follows with the shell's after-change step, which saves. */
const journal = {
  replay,
  addOp(op: NewOp): Op {
    const stored = putOp(openBook(), op, prices(), dayNow());
    afterChange(follow);
    return stored;
  },
  updateOp(op: Op): void {
    // One that was edited in place can't be told from what it was.
    const inPlace = openDoc().ops.includes(op);
    openDoc().stakes = stakesAfter(openBook(), op.id, op, dayNow());
    replaceOp(openBook(), op, prices(), dayNow());
    afterChange(inPlace ? rebuild : follow);
  },
  removeOp(id: string): void {
    openDoc().stakes = stakesAfter(openBook(), id, null, dayNow());
    dropOp(openDoc(), id);
    afterChange(follow);
  },
  renameCategory(from: string, to: string): boolean {
    const renamed = renameCategory(openDoc(), from, to);
    if (renamed) rebuild();
    return renamed;
  },
};

/** What operations do to holdings. */
const operations = {
  applyOp: ({ index }: Book, op: Op, state: LedgerState) => applyOp(index, op, state).flow,
  opPrice: ({ index }: Book, op: Op, id: string) => opPrice(index, op, id),
  tradeCat: ({ index, walk }: Book, id: string, units: number, sell: boolean) =>
    tradeCat(index, walk.final.alloc, id, units, sell),
  applyQtyToAlloc({ index }: Book, alloc: Allocation, id: string, delta: number, cat?: string | null): void {
    for (const move of throughCategory(index, alloc, id, delta, cat)) moveInAlloc(alloc, move);
  },
};

export const engine = {
  SCHEMA,
  FUND,
  PALETTE,
  BUILTIN,
  STABLECOINS,
  OP_TYPES,
  /** Whether BestChange's rate may be used. */
  bestOpen: true,
  newDb,
  get,
  set,
  rebuild,
  rev,
  changedSince,
  touch,
  isStable,
  isStablecoin,
  isBotName,
  fundCat,
  catValue,
  catValues,
  feeSplit,
  feeUsd,
  tradeMoney,
  tradeUnits,
  unitWorth,
  hhmm,
  momentOf,
  opTime,
  opMoment,
  ...journal,
  ...figures,
  ...bindFirstArgument(openDoc, {
    asset,
    activeAssets,
    addAsset,
    missingBuiltins,
    ensureBuiltin,
    freeColor,
    category,
    categoryCalled,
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
  ...bindFirstArgument(openBook, {
    ...operations,
    qtyNow,
    allocNow,
    catQty,
    qtyAt,
    allocAt,
    qtyForDay,
    flowOn,
    heldOnAnyDay,
    idsNow,
    stateBefore,
    opEffects,
    opRates,
    unitsMoved,
    unitsSet,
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
