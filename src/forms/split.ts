/** A share's split: the diary goes on counting the units that were bought, until the correction is put in. */
import { midnightPrice } from '../app/days/midnight-prices';
import { boughtBefore, isInOwnUnits, unitsOn } from '../app/days/split-units';
import { sumpf } from '../app/sumpf';
import { knownPrice } from '../diary/days/known';
import { kept } from '../diary/document/per-revision';
import { engine } from '../diary/engine';
import { DUST } from '../diary/ledger/allocation';
import { heldByMembers } from '../diary/ledger/ledger';
import { openBook } from '../diary/opening/open';
import type { Asset, Day, NewOp, Op } from '../diary/types';
import { T } from '../foundation/i18n';
import { addDays, dayStartMs } from '../foundation/time/days';
import { TRADINGVIEW } from '../market/archive/instruments';
import { candles } from '../market/candles';
import { tv } from '../market/shares/tv';
import type { Split } from '../market/types';
import { isLinked } from './by-hand';

/** Brokers pay for the rest of a share that can't be split. */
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
  const close = midnightPrice(asset, day);
  if (!close) return null;
  const { p, cur } = tv.inWhole(close.p, asset.cur);
  const rate = engine.unitsAt(engine.view(day), cur);
  // Today's rate will do as well: a split is more than that can be off.
  return rate ? p / rate : tv.toUsd({ p, cur });
}

/**
 * Whether the diary counts in the units of before the split: what was paid last tells. Of a gift nobody knows it, and a
 * close that was looked up after the split tells nothing: then whoever had it may say.
 */
function countsOldUnits(asset: Asset, splits: readonly Split[], before: Day, pf: string): boolean {
  const bought = boughtBefore(asset.id, before, pf);
  if (!bought) return true;
  const known = [
    [bought.price, bought.d],
    [engine.view(before)?.a?.[asset.id]?.p, before],
  ] as const;
  for (const [price, day] of known) {
    const now = price ? worthNow(asset, day) : null;
    if (price && now) return isInOwnUnits(price, now, unitsOn(splits, day));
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
    ? kept(openBook(), `who held ${id} on ${day}`, () => heldByMembers(openBook(), id, day))
    : new Map([['', engine.qtyForDay(day)?.[id] ?? 0]]);
}

/** The earliest split of a share that its holding doesn't know of. */
export function missedSplit(asset: Asset): MissedSplit | null {
  if (!engine.isTv(asset) || isLinked()) return null;
  const splits = candles.splits(`${TRADINGVIEW}:${asset.tv}`);
  for (const [t, ratio] of splits) {
    const d = new Date(t).toISOString().slice(0, 10);
    const eve = addDays(d, -1);
    let before = 0;
    for (const [pf, units] of heldBy(asset, eve)) {
      const isMissed =
        units > DUST && !isPutRight(asset, d, units * (ratio - 1), pf) && countsOldUnits(asset, splits, eve, pf);
      if (isMissed) before += units;
    }
    if (before > 0) return { asset, d, before, after: before * ratio, ratio };
  }
  return null;
}

/** Who counts as many units as a split has made corrects the quantity for that: prices of before count in other units then. */
export function withSplit(op: NewOp): NewOp {
  const asset = op.type === 'adjust' && !op.asFlow && !op.times ? engine.asset(op.asset) : null;
  const missed = asset && missedSplit(asset);
  if (!missed || op.d < missed.d) return op;
  const { q, alloc } = engine.stateBefore(op);
  const held = (op.cat ? alloc[op.cat]?.a[asset.id] : q[asset.id]) ?? 0;
  return Math.abs(Number(op.value) / (held * missed.ratio) - 1) < NEAR ? { ...op, times: missed.ratio } : op;
}

/** Stands before anything else of that day. Two devices on which it's put in make the same one. */
export function splitCorrection({ asset: { id: asset }, d, after, ratio }: MissedSplit): NewOp {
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

/** Since the split its market has closed in new units, and until the correction the diary counts in old ones. */
function countInOldUnits({ asset: { id }, d: since, ratio }: MissedSplit, until: Day): void {
  const isBetween = (day: Day): boolean => since <= day && day < until;
  const before = engine.worthOn(id, addDays(since, -1));
  const closes = (engine.get()?.days ?? []).flatMap((day) => {
    const known = isBetween(day.d) ? knownPrice(day, id) : null;
    // They may count in old ones already, from a correction that was taken out again.
    return known?.final && isInOwnUnits(before, known.p, ratio)
      ? [{ d: day.d, id, final: true, p: known.p * ratio }]
      : [];
  });
  engine.doubtCloses((other, day) => closes.some(({ d }) => other === id && d === day));
  engine.improveCloses(closes);
  // Around that day it may have been seen in other units.
  engine.offerSeen();
}

/** Whoever puts a split in finds every day of before worth what it was. */
export function addOperation(typed: NewOp): Op {
  const op = withSplit(typed);
  const asset = op.times ? engine.asset(op.asset) : null;
  const missed = asset && missedSplit(asset);
  const stored = engine.addOp(op);
  if (missed) countInOldUnits(missed, stored.d);
  return stored;
}
