/**
 * Prevents money in transit from counting first as a loss and later as a gain. The reading that misses the money
 * creates a correction, and so does the reading that finds the money again. Both corrections are reduced by the amount
 * in transit. Operations of refused withdrawals are removed.
 */
import { isAccountCorrection } from '../../diary/ledger/convert-account-corrections';
import type { Asset, EpochMilliseconds, Operation } from '../../diary/types';
import { getQuantityRoundingTolerance } from '../connection/coins';
import { parseNonNegativeNumberOrZero } from '../connection/parse-fields';
import { MAX_TRANSIT_TIME } from '../connection/account-connection';
import { type LinkedAccount, createOpId } from './linked-account';
import {
  storeDiscrepanciesInCorrections,
  type DiscrepancyByCorrection,
  calculateDiscrepanciesAtCorrections,
  recalculateCorrectionQuantities,
} from './discrepancies';

/**
 * The map of differences uses the ids of corrections as keys. The current reading has no corrections yet, so its keys
 * consist of this prefix and the asset's id.
 */
const CURRENT_READING = 'now';

/**
 * A deposit or withdrawal whose money may have been in transit during an earlier reading, or a refused withdrawal whose
 * money is back.
 */
interface Transit {
  /** The id that the deposit or withdrawal has as an operation of the diary. */
  id: string;
  asset: string | undefined;
  from: EpochMilliseconds;
  units: number;
  /**
   * The operations of a refused withdrawal, which are removed when the money is back. Empty for all other deposits and
   * withdrawals.
   */
  ops: readonly Operation[];
  /** Whether the current reading is the first one that returned this event. */
  isNew?: boolean;
}

/**
 * The two readings whose differences were caused by money in transit: `missed` is the correction made while the money
 * was missing from the balance, and `found` is the correction made after the money had arrived, or the current reading.
 * For a refused withdrawal, `missed` is undefined. `improvement` is the number of units by which both differences
 * together get closer to zero without this money.
 */
interface TransitMatch {
  transit: Transit;
  missed: string | undefined;
  found: string;
  improvement: number;
}

/** Two quantities count as the same if they differ by at most this fraction. */
const TOLERANCE = 0.05;

/** Returns by how many units a difference gets closer to zero when `units` are subtracted from it. */
const getImprovement = (found: number, units: number): number => Math.abs(found) - Math.abs(found - units);

class TransitMatcher {
  private readonly corrections: ReadonlyMap<string, Operation>;

  constructor(
    ops: readonly Operation[],
    private readonly discrepancies: DiscrepancyByCorrection,
  ) {
    this.corrections = new Map(ops.filter(isAccountCorrection).map((op) => [op.id, op]));
  }

  private getUnits(id: string): number {
    return this.discrepancies.get(id) ?? 0;
  }

  /**
   * Returns the keys of the differences that readings found for a coin after a moment, oldest first. The list ends with
   * the first reading that is more than `MAX_TRANSIT_TIME` later, or else with the current reading.
   */
  private listReadingsAfter(asset: string | undefined, moment: EpochMilliseconds): string[] {
    const all = [...this.corrections.values()].filter((op) => op.asset === asset && op.t >= moment);
    const later = all.toSorted((a, b) => a.t - b.t);
    // Money that arrived very late was found by the next reading after it.
    const last = later.findIndex(({ t }) => t > moment + MAX_TRANSIT_TIME);
    const ids =
      last < 0 ? [...later.map(({ id }) => id), CURRENT_READING + asset] : later.slice(0, last + 1).map(({ id }) => id);
    return ids.filter((id) => this.discrepancies.has(id));
  }

  /**
   * Returns by how many units the difference of a reading would get closer to zero without the given units. For a
   * correction, only changes of the difference since the correction was made count, for example from merging the data
   * of two devices. Corrections of older versions don't store their original difference. They count only if their
   * difference is about as large as the given units.
   */
  private getLikelyImprovement(id: string, units: number): number {
    const found = this.getUnits(id);
    const correction = this.corrections.get(id);
    if (!correction) return getImprovement(found, units);
    if (correction.qty !== undefined) return getImprovement(found - correction.qty, units);
    return Math.abs(found - units) <= TOLERANCE * Math.abs(units) ? getImprovement(found, units) : 0;
  }

  /**
   * Finds the two readings whose differences the money in transit most likely caused: the one made while the money was
   * missing from the balance, and the one made after it arrived. For a refused withdrawal that is recorded in the
   * diary, only the second one is searched. Returns null if nothing matches.
   */
  private findMatch(transit: Transit): TransitMatch | null {
    const { asset, from, units, ops, isNew } = transit;
    const ids = this.listReadingsAfter(asset, from);
    const [first = ''] = ids;
    // The operations of a refused withdrawal already reduce the balance, so no reading has missed the money.
    const isDeducted = ops.length > 0;
    const least = isNew ? 0 : Math.abs(units);
    let missed: { id?: string; gain: number } = { gain: isDeducted ? Math.abs(units) : -Infinity };
    let best: TransitMatch | null = null;
    for (const id of ids) {
      const improvement = missed.gain + this.getLikelyImprovement(id, units);
      if (improvement > (best?.improvement ?? least)) best = { transit, missed: missed.id, found: id, improvement };
      if (isDeducted || (isNew && id !== first)) continue;
      // Two cases are possible for an event that this reading returned for the first time: the readings after the event
      // have missed its money, or the first of them already had it.
      const miss = isNew ? getImprovement(this.getUnits(id), -units) : this.getLikelyImprovement(id, -units);
      if (miss > missed.gain) missed = { id, gain: miss };
    }
    // The money of a refused withdrawal is back. If the balance hasn't changed at all, the same amount may have been
    // lost in the meantime.
    const now = CURRENT_READING + asset;
    const isBack = isDeducted && Math.abs(this.getUnits(now)) > getQuantityRoundingTolerance(units);
    return best ?? (isBack ? { transit, missed: undefined, found: now, improvement: 0 } : null);
  }

  /**
   * Finds the differences that money in transit has caused, and takes this money out of `discrepancies`. Several
   * transfers can have similar amounts, so the most likely match is handled first. Returns the operations of refused
   * withdrawals, which the caller must remove.
   */
  matchAll(transits: readonly Transit[]): Operation[] {
    const removedOps: Operation[] = [];
    for (let left = transits; ;) {
      const explained = left.flatMap((transit) => this.findMatch(transit) ?? []);
      const [best] = explained.toSorted((a, b) => b.improvement - a.improvement);
      if (!best) return removedOps;
      const { transit, missed, found } = best;
      if (missed) this.discrepancies.set(missed, this.getUnits(missed) + transit.units);
      this.discrepancies.set(found, this.getUnits(found) - transit.units);
      removedOps.push(...transit.ops);
      // Another device may also have recorded the missing money of a refused withdrawal.
      const again = transit.ops.length > 0 ? [{ ...transit, ops: [] }] : [];
      left = [...again, ...explained.flatMap((one) => (one === best ? [] : one.transit))];
    }
  }

  /**
   * Whether the next correction of the same coin undoes this one. That happens when another device made this correction
   * while its diary lacked some operations. If so, this method adds this correction's difference to that of the next
   * one, and the caller must remove this correction.
   */
  isCancelledByNext({ id, asset, t, qty }: Operation): boolean {
    const ids = this.listReadingsAfter(asset, t);
    const next = ids[ids.indexOf(id) + 1] ?? '';
    const [units, opposite] = [this.getUnits(id), this.getUnits(next)];
    const isAsFound = qty !== undefined && Math.abs(units - qty) <= TOLERANCE * Math.abs(qty);
    if (isAsFound || units * opposite >= 0 || Math.abs(opposite) < Math.abs(units) / 2) return false;
    this.discrepancies.set(next, opposite + units);
    return true;
  }
}

function createTransits(
  { connection, snapshot }: LinkedAccount,
  coins: ReadonlyMap<string, Asset>,
  ops: readonly Operation[],
): Transit[] {
  const byId = new Map(ops.map((op) => [op.id, op]));
  const refused = (snapshot.refused ?? []).flatMap(({ id, ts, code, qty, fee }): Transit[] => {
    const taken = (['wd', 'wdfee'] as const).flatMap((kind) => byId.get(createOpId(connection, kind, id)) ?? []);
    const coin = coins.get(code);
    return coin
      ? [{ id: createOpId(connection, 'wd', id), asset: coin.id, from: ts, units: qty + fee, ops: taken }]
      : [];
  });
  const since = snapshot.deep ? (snapshot.from ?? 0) : parseNonNegativeNumberOrZero(connection.last) - MAX_TRANSIT_TIME;
  const known = ops.filter(({ api, t }) => api === 'move' && t > since);
  const moved = known.map(({ id, type, asset, t, qty = 0 }): Transit => {
    const fee = byId.get(id.replace('-wd-', '-wdfee-'))?.qty ?? 0;
    return { id, asset, from: t, units: type === 'deposit' ? qty : -qty - fee, ops: [] };
  });
  return [...refused, ...moved];
}

/**
 * Removes differences that money in transit has caused. `newOps` are the events that the current reading returned for
 * the first time. If `newOps` is null, only the corrections of earlier readings are checked.
 */
function removeTransits(account: LinkedAccount, ops: Operation[], newOps: readonly Operation[] | null): Operation[] {
  const since = parseNonNegativeNumberOrZero(account.connection.since);
  const coins = new Map(account.listCoins());
  const transits = createTransits(account, coins, ops);
  const first = transits.reduce((earliest, { from }) => Math.min(earliest, from), Infinity);
  const isForeign = (op: Operation): boolean => op.t < since && op.run !== since;
  const corrections = ops.filter((op) => isAccountCorrection(op) && (op.t >= first || isForeign(op)));
  if (corrections.length === 0 && transits.every((transit) => transit.ops.length === 0)) return ops;

  const { found, units } = calculateDiscrepanciesAtCorrections(account.doc, ops);
  if (newOps)
    for (const [code, { id }] of coins) found.set(CURRENT_READING + id, account.getHeldUnits(code) - (units[id] ?? 0));
  const before = new Map(found);
  const readings = new TransitMatcher(ops, found);
  // New events may have been in transit. Earlier ones only matter for corrections by another device that didn't know
  // them yet.
  const late = new Set(newOps?.map(({ id }) => id));
  const news = transits.filter(({ id }) => late.has(id)).map((transit) => ({ ...transit, isNew: true }));
  const gone = new Set([...readings.matchAll(news), ...readings.matchAll(transits.filter(({ id }) => !late.has(id)))]);
  for (const op of corrections) {
    const isIdle = Math.abs(found.get(op.id) ?? 0) <= getQuantityRoundingTolerance(Number(op.value));
    if (isIdle || (isForeign(op) && readings.isCancelledByNext(op))) gone.add(op);
  }
  const isSame = gone.size === 0 && [...found].every(([id, units]) => before.get(id) === units);
  const left = isSame
    ? ops
    : recalculateCorrectionQuantities(
        account.doc,
        ops.filter((op) => !gone.has(op)),
        found,
      );
  return newOps ? storeDiscrepanciesInCorrections(left, found) : left;
}

/** Removes the operations of refused withdrawals when the history is rebuilt without relying on earlier readings. */
export function filterOutRefusedWithdrawals(
  { connection, snapshot }: LinkedAccount,
  ops: readonly Operation[],
): Operation[] {
  const refused = snapshot.refused ?? [];
  const ids = new Set(
    refused.flatMap(({ id }) => [createOpId(connection, 'wd', id), createOpId(connection, 'wdfee', id)]),
  );
  return ops.filter(({ id }) => !ids.has(id));
}

/**
 * Returns the existing operations together with those of new events. Corrections are reduced or removed if money in
 * transit has caused them. Operations of refused withdrawals are removed.
 */
export function addOpsAndReconcileTransits(
  account: LinkedAccount,
  existingOps: Operation[],
  newOps: readonly Operation[],
): Operation[] {
  if (newOps.length === 0) return removeTransits(account, existingOps, newOps);
  // If the data of two devices were merged, their differences are resolved before the new events are added.
  return removeTransits(account, [...removeTransits(account, existingOps, null), ...newOps], newOps);
}
