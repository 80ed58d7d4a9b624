/**
 * Detects splits of held shares that are missing in the diary. Without the split, the diary counts the old number of
 * units.
 */
import { getUnconvertedStockPriceAtDayEnd } from '../app/days/midnight-prices';
import { getStockInstrumentKey } from '../app/days/fetch-midnight-prices';
import {
  findLatestPriceInOperations,
  isPriceUnadjustedForSplit,
  getSplitFactorSinceDay,
} from '../app/days/split-adjustment';
import { sumpf } from '../app/sumpf';
import { getOrCompute } from '../diary/document/get-or-compute';
import { engine } from '../diary/engine';
import { UNIT_EPSILON } from '../diary/ledger/allocation';
import { getAssetUnitsByMember } from '../diary/ledger/ledger';
import { requireComputedDiary } from '../diary/opening/open-diary';
import type { Asset, Day, NewOperation, Operation } from '../diary/types';
import { T } from '../foundation/i18n';
import { addDays, getStartOfDay } from '../foundation/time/days';
import { isSplitNotSpinOff } from '../market/archive/splits';
import { candles } from '../market/candles';
import { tv } from '../market/shares/tv';
import type { ShareSplit } from '../market/types';
import { isFilledFromLinkedAccount } from './manual-entry';

/**
 * A split counts as the reason for a correction if the quantity that the user enters is close to the result of the
 * split. The difference must be less than this many units plus `RELATIVE_TOLERANCE` of the quantity. A difference is
 * normal, because brokers pay out fractions of a share in money.
 */
const MAX_FRACTION_PAID_OUT = 1;
const RELATIVE_TOLERANCE = 0.01;

export interface MissedSplit {
  asset: Asset;
  d: Day;
  before: number;
  after: number;
  /** How many new units replace one old unit. */
  ratio: number;
}

/**
 * Returns a share's closing price on a day in dollars, converted to the units after all later splits. Null if the price
 * is unknown.
 */
function getClosingPriceInCurrentUnits(asset: Asset, day: Day): number | null {
  const close = getUnconvertedStockPriceAtDayEnd(asset, day);
  if (!close) return null;
  const { p, cur } = tv.inWhole(close.p, asset.cur);
  const rate = engine.unitsAt(engine.ratesThen(day), cur);
  // Today's exchange rate is precise enough, because a split changes the price much more.
  return rate ? p / rate : tv.toUsd({ p, cur });
}

/**
 * Whether the diary's quantity of a share is still the one from before the split. To find out, a price that the diary
 * has from before the split is compared with the market price of the same day. If the market price is unknown, the
 * result is false. If no operation before the split has a price, for example after a gift, the result is true, so the
 * app offers the correction and the user decides.
 */
function isHeldInOldUnits(asset: Asset, splits: readonly ShareSplit[], before: Day, portfolioId: string): boolean {
  const bought = findLatestPriceInOperations(asset.id, before, portfolioId);
  if (!bought) return true;
  const knownPrices = [
    [bought.price, bought.d],
    [engine.view(before)?.a?.[asset.id]?.p, before],
  ] as const;
  for (const [price, day] of knownPrices) {
    const now = price ? getClosingPriceInCurrentUnits(asset, day) : null;
    if (price && now) return isPriceUnadjustedForSplit(price, now, getSplitFactorSinceDay(splits, day));
  }
  return false;
}

/**
 * Whether the diary already has a correction of the split: an operation that sets the quantity, or for example a
 * deposit with as many units as the split has added. Purchases and sales don't count as corrections.
 */
function isCorrected({ id }: Asset, d: Day, addedUnits: number, portfolioId: string): boolean {
  const ops = engine.get()?.ops ?? [];
  return ops.some(({ asset, type, d: day, qty, pf = '' }) => {
    if (asset !== id || day < d || pf !== portfolioId) return false;
    return (
      type === 'adjust' ||
      (type !== 'buy' && type !== 'sell' && Math.abs(Number(qty) / Math.abs(addedUnits) - 1) < RELATIVE_TOLERANCE)
    );
  });
}

/**
 * Returns how many units of a share were held on a day, by portfolio id. For a combined portfolio, the result has an
 * entry for each member whose operations have changed the quantity, because some members may already contain a split
 * that others lack. For any other portfolio, the result has a single entry with an empty id.
 */
function getHoldingsByPortfolio({ id }: Asset, day: Day): ReadonlyMap<string, number> {
  return sumpf.isSum()
    ? getOrCompute(requireComputedDiary(), `who held ${id} on ${day}`, () =>
        getAssetUnitsByMember(requireComputedDiary(), id, day),
      )
    : new Map([['', engine.qtyForDay(day)?.[id] ?? 0]]);
}

/**
 * Returns the splits of a share that are missing in the diary, the earliest first. The quantities `before` and `after`
 * of each split include the effect of the earlier missing splits. The list is empty if a linked account fills the
 * portfolio.
 */
export function findMissedSplits(asset: Asset): MissedSplit[] {
  if (!engine.isTv(asset) || isFilledFromLinkedAccount()) return [];
  const splits = candles.splits(getStockInstrumentKey(asset));
  const addedUnits = new Map<string, number>();
  return splits.filter(isSplitNotSpinOff).flatMap(([t, ratio]) => {
    const d = new Date(t).toISOString().slice(0, 10);
    const dayBefore = addDays(d, -1);
    let before = 0;
    for (const [pf, held] of getHoldingsByPortfolio(asset, dayBefore)) {
      const earlierAdditions = addedUnits.get(pf) ?? 0;
      const units = held + earlierAdditions;
      const addedBySplit = units * (ratio - 1);
      if (
        units <= UNIT_EPSILON ||
        isCorrected(asset, d, addedBySplit, pf) ||
        !isHeldInOldUnits(asset, splits, dayBefore, pf)
      )
        continue;
      before += units;
      addedUnits.set(pf, earlierAdditions + addedBySplit);
    }
    return before > 0 ? [{ asset, d, before, after: before * ratio, ratio }] : [];
  });
}

export const findFirstMissedSplit = (asset: Asset): MissedSplit | null => findMissedSplits(asset)[0] ?? null;

/**
 * Creates the operation that corrects a split. It is the first of its day, and its id is the same on all devices, so
 * that the correction isn't added twice.
 */
export function createSplitCorrection({ asset: { id: asset }, d, after, ratio }: MissedSplit): NewOperation {
  const when = { d, t: getStartOfDay(d), time: '00:00' };
  return {
    id: `split-${asset}-${d}`,
    type: 'adjust',
    ...when,
    asset,
    value: after,
    times: ratio,
    note: T('Сплит акций'),
  };
}

function countUnitsBefore(operation: NewOperation): number {
  const { q, alloc } = engine.stateBefore(operation);
  return (operation.cat ? alloc[operation.cat]?.a : q)?.[operation.asset ?? ''] ?? 0;
}

/**
 * When a user corrects the quantity of a share, the reason may be a share split that the diary doesn't contain yet.
 * Returns the splits that explain the new quantity. The list is empty if there are none.
 */
function findSplitsInCorrection(operation: NewOperation): MissedSplit[] {
  const asset = operation.type === 'adjust' && !operation.times ? engine.asset(operation.asset) : null;
  const missed = asset ? findMissedSplits(asset).filter(({ d }) => d <= operation.d) : [];
  if (missed.length === 0) return [];
  const value = Number(operation.value);
  const now = countUnitsBefore(operation);
  let addedUnits = 0;
  const last = missed.findIndex(({ d, ratio }) => {
    addedUnits += (countUnitsBefore({ ...operation, d, t: getStartOfDay(d) }) + addedUnits) * (ratio - 1);
    const distance = Math.abs(value - now - addedUnits);
    return distance < MAX_FRACTION_PAID_OUT + value * RELATIVE_TOLERANCE && distance < Math.abs(value - now);
  });
  return missed.slice(0, last + 1);
}

/**
 * Adds an operation. If the operation corrects a quantity because of a split, the split is added as an operation of its
 * own day, as if the user had accepted the offered correction. The values of earlier days then stay right, and all
 * devices create the same operation. If the split explains the whole correction and the user wrote no note, only the
 * split is added and returned.
 */
export function addOperationAndDetectedSplits(operation: NewOperation): Operation {
  const splits = findSplitsInCorrection(operation).map((missed) => engine.addOp(createSplitCorrection(missed)));
  const split = splits.at(-1);
  const isWholeCorrection =
    split && !operation.note && Math.abs(Number(operation.value) - countUnitsBefore(operation)) < UNIT_EPSILON;
  const stored = isWholeCorrection ? split : engine.addOp(operation);
  // The closing prices near the split may have been stored as prices of a share before the split or after it.
  // `offerSeen` corrects them.
  if (split || operation.times) engine.offerSeen();
  return stored;
}
