/**
 * Handles deposits and withdrawals that were in transit while the app read the balance of a linked account. That
 * balance doesn't include such a deposit or withdrawal yet, but a later one does. The app's balance corrections would
 * therefore first cancel the deposit or withdrawal and later repeat it. To prevent this, its amount is removed from
 * both corrections. Operations of refused withdrawals are removed.
 */
import { isAccountCorrection } from '../../diary/ledger/convert-account-corrections';
import type { Asset, EpochMilliseconds, Operation } from '../../diary/types';
import { getQuantityRoundingTolerance } from '../connection/coins';
import { parseNonNegativeNumberOrZero } from '../connection/parse-fields';
import { MAX_TRANSIT_TIME } from '../connection/account-connection';
import { type LinkedAccount, createOperationId } from './linked-account';
import {
  storeDiscrepanciesInCorrections,
  type DiscrepancyByCorrection,
  calculateUnitChangesOfCorrections,
  recalculateCorrectionQuantities,
} from './discrepancies';

/**
 * The prefix of the keys for the account's current balances in a `DiscrepancyByCorrection`; the asset's id follows it.
 * Differences that were found earlier have the id of their balance correction as key, but the current ones have no
 * correction yet.
 */
const CURRENT_READING = 'now';

/**
 * A deposit or withdrawal that may have been in transit when the account was read earlier, so that the balance didn't
 * include it yet. This can also be a refused withdrawal whose money has come back.
 */
interface Transit {
  /** The id that the deposit or withdrawal has as an operation of the diary. */
  id: string;
  asset: string | undefined;
  from: EpochMilliseconds;
  units: number;
  /**
   * The operations of a refused withdrawal, which are removed when the money is back. Empty if the diary has no such
   * operations, and for all other deposits and withdrawals.
   */
  ops: readonly Operation[];
  /** Whether the current reading is the first one that returned this event. */
  isNew?: boolean;
}

/**
 * The two readings of an account whose balances differed from the diary because a deposit or withdrawal was in transit.
 * `missed` is the id of the correction made while the balance didn't include it yet. It is undefined for a refused
 * withdrawal that the diary has recorded. `found` is the key of the later reading, whose balance included it: the id of
 * a correction, or the key of the current reading. `improvement` tells by how many units the two differences together
 * get closer to zero when the deposit or withdrawal is left out.
 */
interface TransitMatch {
  transit: Transit;
  missed: string | undefined;
  found: string;
  improvement: number;
}

/** Two quantities count as the same if they differ by at most this fraction. */
const TOLERANCE = 0.05;

/**
 * `found` is the difference between the account's and the diary's quantity. Returns by how many units this difference
 * gets closer to zero when `units` are subtracted from it.
 */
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
   * Returns the readings of the account since `moment` for which the difference between the coin's balance and the
   * diary is known, oldest first. Each reading is identified by its key in `discrepancies`. Of the readings more than
   * `MAX_TRANSIT_TIME` after `moment`, only the first one is included.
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
   * Returns by how many units the difference between the account and the diary gets closer to zero if `units` are
   * subtracted from it. `id` names the reading of the account that found the difference. If the reading created a
   * correction, only the change of the difference since then counts. If the correction doesn't store its original
   * difference, the result is 0 unless the whole difference is about as large as `units`.
   */
  private getLikelyImprovement(id: string, units: number): number {
    const found = this.getUnits(id);
    const correction = this.corrections.get(id);
    if (!correction) return getImprovement(found, units);
    if (correction.qty !== undefined) return getImprovement(found - correction.qty, units);
    return Math.abs(found - units) <= TOLERANCE * Math.abs(units) ? getImprovement(found, units) : 0;
  }

  /**
   * Finds the two readings of the account in which a deposit or withdrawal in transit most likely caused a difference
   * from the diary: one whose balance didn't include it yet, and a later one whose balance did. For a refused
   * withdrawal that is recorded in the diary, only the second reading is searched. Returns null if no reading matches.
   */
  private findMatch(transit: Transit): TransitMatch | null {
    const { asset, from, units, ops, isNew } = transit;
    const ids = this.listReadingsAfter(asset, from);
    const [first = ''] = ids;
    // The diary has already deducted a refused withdrawal, so no earlier reading has to be found at which the money was
    // missing.
    const isDeducted = ops.length > 0;
    const least = isNew ? 0 : Math.abs(units);
    let missed: { id?: string; gain: number } = { gain: isDeducted ? Math.abs(units) : -Infinity };
    let best: TransitMatch | null = null;
    for (const id of ids) {
      const likely = this.getLikelyImprovement(id, units);
      // A correction's difference may also have changed because of other new events, so the whole difference is
      // checked.
      const gain = isNew ? Math.min(likely, getImprovement(this.getUnits(id), units)) : likely;
      const improvement = missed.gain + gain;
      if (improvement > (best?.improvement ?? least)) best = { transit, missed: missed.id, found: id, improvement };
      if (isDeducted || (isNew && id !== first)) continue;
      // Two cases are possible for an event that this reading returned for the first time: the readings after the event
      // have missed its money, or the first of them already had it.
      const miss = isNew ? getImprovement(this.getUnits(id), -units) : this.getLikelyImprovement(id, -units);
      if (miss > missed.gain) missed = { id, gain: miss };
    }
    // Without a match, a refused withdrawal still counts as returned if the account's balance differs from the diary.
    // If the balance doesn't differ, the same amount may have been lost in the meantime.
    const now = CURRENT_READING + asset;
    const isBack = isDeducted && Math.abs(this.getUnits(now)) > getQuantityRoundingTolerance(units);
    return best ?? (isBack ? { transit, missed: undefined, found: now, improvement: 0 } : null);
  }

  /**
   * Finds the transfers that explain why the account's balances differed from the diary, and corrects `discrepancies`
   * by their amounts. Several transfers can have similar amounts, so the most likely match is handled first. Returns
   * the operations of refused withdrawals, which the caller must remove.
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
      // Another device may also have recorded the missing money of a refused withdrawal as a correction, so the
      // withdrawal is matched once more without its operations.
      const again = transit.ops.length > 0 ? [{ ...transit, ops: [] }] : [];
      left = [...again, ...explained.flatMap((one) => (one === best ? [] : one.transit))];
    }
  }

  /**
   * Returns true if the coin's next correction, or the current reading, reverses at least half of this correction. That
   * happens when another device made this correction while its diary lacked some operations. The difference of this
   * correction is then added to that of the next one, and the caller must remove this correction. Returns false if this
   * correction still has about the difference that it stored when it was made.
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
    const taken = (['wd', 'wdfee'] as const).flatMap((kind) => byId.get(createOperationId(connection, kind, id)) ?? []);
    const coin = coins.get(code);
    return coin
      ? [{ id: createOperationId(connection, 'wd', id), asset: coin.id, from: ts, units: qty + fee, ops: taken }]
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
 * Reduces or removes balance corrections that were made because money was in transit, and removes the operations of
 * refused withdrawals whose money is back. Returns the resulting operations. `newOps` are the operations that the
 * current reading of the account returned for the first time. If `newOps` is null, only the corrections of earlier
 * readings are checked, not the current balance.
 */
function removeTransits(account: LinkedAccount, ops: Operation[], newOps: readonly Operation[] | null): Operation[] {
  const since = parseNonNegativeNumberOrZero(account.connection.since);
  const coins = new Map(account.listCoins());
  const transits = createTransits(account, coins, ops);
  const first = transits.reduce((earliest, { from }) => Math.min(earliest, from), Infinity);
  const isForeign = (op: Operation): boolean => op.t < since && op.run !== since;
  const corrections = ops.filter((op) => isAccountCorrection(op) && (op.t >= first || isForeign(op)));
  if (corrections.length === 0 && transits.every((transit) => transit.ops.length === 0)) return ops;

  const { found, units } = calculateUnitChangesOfCorrections(account.doc, ops);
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

/**
 * Returns the operations without those of refused withdrawals. An earlier reading of the account may have recorded such
 * a withdrawal as successful.
 */
export function filterOutRefusedWithdrawals(
  { connection, snapshot }: LinkedAccount,
  ops: readonly Operation[],
): Operation[] {
  const refused = snapshot.refused ?? [];
  const ids = new Set(
    refused.flatMap(({ id }) => [createOperationId(connection, 'wd', id), createOperationId(connection, 'wdfee', id)]),
  );
  return ops.filter(({ id }) => !ids.has(id));
}

/**
 * Returns the existing operations together with those of new events. Corrections are reduced or removed if money in
 * transit has caused them. Operations of refused withdrawals are removed.
 */
export function addOperationsAndFixTransitCorrections(
  account: LinkedAccount,
  existingOps: Operation[],
  newOps: readonly Operation[],
): Operation[] {
  if (newOps.length === 0) return removeTransits(account, existingOps, newOps);
  // If the data of two devices were merged, their differences are resolved before the new events are added.
  return removeTransits(account, [...removeTransits(account, existingOps, null), ...newOps], newOps);
}
