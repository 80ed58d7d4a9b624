/** A share's split: the diary goes on counting the units that were bought, until the correction is put in. */
import { getMidnightPrice } from '../app/days/midnight-prices';
import { getShareCandlesKey } from '../app/days/fetch-midnight-prices';
import { findLastOperationPrice, isUnadjustedPrice, splitFactorSinceDay } from '../app/days/split-adjustment';
import { sumpf } from '../app/sumpf';
import { getOrCompute } from '../diary/document/get-or-compute';
import { engine } from '../diary/engine';
import { UNIT_EPSILON } from '../diary/ledger/allocation';
import { getHoldingsByMember } from '../diary/ledger/ledger';
import { requireComputedDiary } from '../diary/opening/open-diary';
import type { Asset, Day, NewOperation, Operation } from '../diary/types';
import { T } from '../foundation/i18n';
import { addDays, dayStartMs } from '../foundation/time/days';
import { isRealSplit } from '../market/archive/splits';
import { candles } from '../market/candles';
import { tv } from '../market/shares/tv';
import type { ShareSplit } from '../market/types';
import { isLinked } from './manual-entry';

/** Brokers pay for the rest of a share that can't be split. */
const REST = 1;
const NEAR = 0.01;

export interface MissedSplit {
  asset: Asset;
  d: Day;
  before: number;
  after: number;
  /** So many units has each become. */
  ratio: number;
}

/** What a unit of the share was worth on a day, in today's units. */
function worthNow(asset: Asset, day: Day): number | null {
  const close = getMidnightPrice(asset, day);
  if (!close) return null;
  const { p, cur } = tv.inWhole(close.p, asset.cur);
  const rate = engine.unitsAt(engine.ratesThen(day), cur);
  // Today's rate will do as well: a split is more than that can be off.
  return rate ? p / rate : tv.toUsd({ p, cur });
}

/**
 * Whether the diary counts in the units of before the split: what was paid last tells. Of a gift nobody knows it, and a
 * close that was looked up after the split tells nothing: then whoever had it may say.
 */
function countsOldUnits(asset: Asset, splits: readonly ShareSplit[], before: Day, pf: string): boolean {
  const bought = findLastOperationPrice(asset.id, before, pf);
  if (!bought) return true;
  const known = [
    [bought.price, bought.d],
    [engine.view(before)?.a?.[asset.id]?.p, before],
  ] as const;
  for (const [price, day] of known) {
    const now = price ? worthNow(asset, day) : null;
    if (price && now) return isUnadjustedPrice(price, now, splitFactorSinceDay(splits, day));
  }
  return false;
}

/** Somebody who puts it right by hand corrects the units, or writes down those that have come. */
function isPutRight({ id }: Asset, d: Day, came: number, of: string): boolean {
  const ops = engine.get()?.ops ?? [];
  return ops.some(({ asset, type, d: day, qty, pf = '' }) => {
    if (asset !== id || day < d || pf !== of) return false;
    return (
      type === 'adjust' || (type !== 'buy' && type !== 'sell' && Math.abs(Number(qty) / Math.abs(came) - 1) < NEAR)
    );
  });
}

/** By portfolio: those of a sum may have put a split in or not, each for itself. */
function heldBy({ id }: Asset, day: Day): ReadonlyMap<string, number> {
  return sumpf.isSum()
    ? getOrCompute(requireComputedDiary(), `who held ${id} on ${day}`, () =>
        getHoldingsByMember(requireComputedDiary(), id, day),
      )
    : new Map([['', engine.qtyForDay(day)?.[id] ?? 0]]);
}

/** The splits of a share that its holding doesn't know of, the earliest first: each next one splits what the others have made. */
export function findMissedSplits(asset: Asset): MissedSplit[] {
  if (!engine.isTv(asset) || isLinked()) return [];
  const splits = candles.splits(getShareCandlesKey(asset));
  const came = new Map<string, number>();
  return splits.filter(isRealSplit).flatMap(([t, ratio]) => {
    const d = new Date(t).toISOString().slice(0, 10);
    const eve = addDays(d, -1);
    let before = 0;
    for (const [pf, held] of heldBy(asset, eve)) {
      const others = came.get(pf) ?? 0;
      const units = held + others;
      const more = units * (ratio - 1);
      if (units <= UNIT_EPSILON || isPutRight(asset, d, more, pf) || !countsOldUnits(asset, splits, eve, pf)) continue;
      before += units;
      came.set(pf, others + more);
    }
    return before > 0 ? [{ asset, d, before, after: before * ratio, ratio }] : [];
  });
}

export const findFirstMissedSplit = (asset: Asset): MissedSplit | null => findMissedSplits(asset)[0] ?? null;

/** Stands before anything else of that day. Two devices on which it's put in make the same one. */
export function createSplitCorrection({ asset: { id: asset }, d, after, ratio }: MissedSplit): NewOperation {
  const when = { d, t: dayStartMs(d), time: '00:00' };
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

function unitsBefore(op: NewOperation): number {
  const { q, alloc } = engine.stateBefore(op);
  return (op.cat ? alloc[op.cat]?.a : q)?.[op.asset ?? ''] ?? 0;
}

/** The splits that somebody has counted who corrects a quantity. */
function countedSplits(op: NewOperation): MissedSplit[] {
  const asset = op.type === 'adjust' && !op.times ? engine.asset(op.asset) : null;
  const missed = asset ? findMissedSplits(asset).filter(({ d }) => d <= op.d) : [];
  if (missed.length === 0) return [];
  const value = Number(op.value);
  const now = unitsBefore(op);
  let came = 0;
  const last = missed.findIndex(({ d, ratio }) => {
    came += (unitsBefore({ ...op, d, t: dayStartMs(d) }) + came) * (ratio - 1);
    const distance = Math.abs(value - now - came);
    return distance < REST + value * NEAR && distance < Math.abs(value - now);
  });
  return missed.slice(0, last + 1);
}

/**
 * Who counts as many units as a split has made has put it in, on its own day as with the offer: all devices and portfolios make the same
 * operation of it, and every day before is worth what it was.
 */
export function addOperationWithSplits(op: NewOperation): Operation {
  const splits = countedSplits(op).map((missed) => engine.addOp(createSplitCorrection(missed)));
  const split = splits.at(-1);
  const saysAll = split && !op.note && Math.abs(Number(op.value) - unitsBefore(op)) < UNIT_EPSILON;
  const stored = saysAll ? split : engine.addOp(op);
  // Around that day it may have been seen in other units.
  if (split || op.times) engine.offerSeen();
  return stored;
}
