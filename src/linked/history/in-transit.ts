/**
 * Money on its way is neither a loss nor a gain. A deposit stands at the moment when it was sent, and a withdrawal at
 * that of the request, but what the account held meanwhile says something else: the correction that missed the money,
 * and the one that found it again, both go back to what else they had found. A refused withdrawal never was.
 */
import { isAccountCorrection } from '../../diary/ledger/resolve-corrections';
import type { Asset, EpochMilliseconds, Operation } from '../../diary/types';
import { getDustThreshold } from '../link/coins';
import { parseNonNegativeNumber } from '../link/parse-fields';
import { MAX_TRANSIT_TIME } from '../link/link';
import { type Account, opId } from './account';
import { recordDiscrepancies, type Discrepancies, findDiscrepancies, applyDiscrepancies } from './discrepancies';

/** Stands for the correction that this reading would make. */
const NOW = 'now';

/** Units that the account lacked from a moment on, until a reading found them. */
interface Transit {
  /** Of the operation that moved them. */
  id: string;
  asset: string | undefined;
  from: EpochMilliseconds;
  units: number;
  /** Those of a refused withdrawal: once its money is back, they go. */
  ops: readonly Operation[];
  /** This reading is the first to tell of it. */
  isNew?: boolean;
}

/** The readings that missed the money and found it, and how much nearer to nothing both come without it. */
interface Explained {
  transit: Transit;
  missed: string | undefined;
  found: string;
  nearer: number;
}

/** An earlier version's correction doesn't say what it had found then: only nearly the same amount counts. */
const NEARLY = 0.05;

/** How much nearer to nothing a finding comes with so many units less. */
const gain = (found: number, units: number): number => Math.abs(found) - Math.abs(found - units);

class Readings {
  private readonly corrections: ReadonlyMap<string, Operation>;

  constructor(
    ops: readonly Operation[],
    private readonly found: Discrepancies,
  ) {
    this.corrections = new Map(ops.filter(isAccountCorrection).map((op) => [op.id, op]));
  }

  private units(id: string): number {
    return this.found.get(id) ?? 0;
  }

  /** The readings after a moment that corrected a coin, and this one, when it counts. */
  private after(asset: string | undefined, moment: EpochMilliseconds): string[] {
    const all = [...this.corrections.values()].filter((op) => op.asset === asset && op.t >= moment);
    const later = all.toSorted((a, b) => a.t - b.t);
    // Money that came at last was found by the next reading, whenever that was.
    const last = later.findIndex(({ t }) => t > moment + MAX_TRANSIT_TIME);
    const ids = last < 0 ? [...later.map(({ id }) => id), NOW + asset] : later.slice(0, last + 1).map(({ id }) => id);
    return ids.filter((id) => this.found.has(id));
  }

  /**
   * Whether units are in a finding that don't belong there. What a reading had found in its time does: only what has
   * changed since, as two devices met, can be money that one of them didn't know.
   */
  private stray(id: string, units: number): number {
    const found = this.units(id);
    const correction = this.corrections.get(id);
    if (!correction) return gain(found, units);
    if (correction.qty !== undefined) return gain(found - correction.qty, units);
    return Math.abs(found - units) <= NEARLY * Math.abs(units) ? gain(found, units) : 0;
  }

  /** The reading that has most likely missed the money, and the later one that found it. Null when none has. */
  private explain(transit: Transit): Explained | null {
    const { asset, from, units, ops, isNew } = transit;
    const ids = this.after(asset, from);
    const [first = ''] = ids;
    // The operations of a refused withdrawal have taken its money already: no reading missed it.
    const isTaken = ops.length > 0;
    const least = isNew ? 0 : Math.abs(units);
    let missed: { id?: string; gain: number } = { gain: isTaken ? Math.abs(units) : -Infinity };
    let best: Explained | null = null;
    for (const id of ids) {
      const nearer = missed.gain + this.stray(id, units);
      if (nearer > (best?.nearer ?? least)) best = { transit, missed: missed.id, found: id, nearer };
      if (isTaken || (isNew && id !== first)) continue;
      // This reading is the first to put it before them: either they have missed it, or the first of them had found it.
      const miss = isNew ? gain(this.units(id), -units) : this.stray(id, -units);
      if (miss > missed.gain) missed = { id, gain: miss };
    }
    // Its money is back, unless nothing has changed yet: as much may have been lost meanwhile.
    const now = NOW + asset;
    const isBack = isTaken && Math.abs(this.units(now)) > getDustThreshold(units);
    return best ?? (isBack ? { transit, missed: undefined, found: now, nearer: 0 } : null);
  }

  /** The likeliest first: two amounts may be much alike. Answers the operations that never were. */
  settle(transits: readonly Transit[]): Operation[] {
    const gone: Operation[] = [];
    for (let left = transits; ;) {
      const explained = left.flatMap((transit) => this.explain(transit) ?? []);
      const [best] = explained.toSorted((a, b) => b.nearer - a.nearer);
      if (!best) return gone;
      const { transit, missed, found } = best;
      if (missed) this.found.set(missed, this.units(missed) + transit.units);
      this.found.set(found, this.units(found) - transit.units);
      gone.push(...transit.ops);
      // Another device may have missed the money of a refused withdrawal, too.
      const again = transit.ops.length > 0 ? [{ ...transit, ops: [] }] : [];
      left = [...again, ...explained.flatMap((one) => (one === best ? [] : one.transit))];
    }
  }

  /**
   * A correction from another device's history may have set its quantity against other operations: then the next reading
   * found the opposite, and takes both.
   */
  contradicts({ id, asset, t, qty }: Operation): boolean {
    const ids = this.after(asset, t);
    const next = ids[ids.indexOf(id) + 1] ?? '';
    const [units, opposite] = [this.units(id), this.units(next)];
    const isAsFound = qty !== undefined && Math.abs(units - qty) <= NEARLY * Math.abs(qty);
    if (isAsFound || units * opposite >= 0 || Math.abs(opposite) < Math.abs(units) / 2) return false;
    this.found.set(next, opposite + units);
    return true;
  }
}

function transitsOf(
  { link, snapshot }: Account,
  coins: ReadonlyMap<string, Asset>,
  ops: readonly Operation[],
): Transit[] {
  const byId = new Map(ops.map((op) => [op.id, op]));
  const refused = (snapshot.refused ?? []).flatMap(({ id, ts, code, qty, fee }): Transit[] => {
    const taken = (['wd', 'wdfee'] as const).flatMap((kind) => byId.get(opId(link, kind, id)) ?? []);
    const coin = coins.get(code);
    return coin ? [{ id: opId(link, 'wd', id), asset: coin.id, from: ts, units: qty + fee, ops: taken }] : [];
  });
  const since = snapshot.deep ? (snapshot.from ?? 0) : parseNonNegativeNumber(link.last) - MAX_TRANSIT_TIME;
  const known = ops.filter(({ api, t }) => api === 'move' && t > since);
  const moved = known.map(({ id, type, asset, t, qty = 0 }): Transit => {
    const fee = byId.get(id.replace('-wd-', '-wdfee-'))?.qty ?? 0;
    return { id, asset, from: t, units: type === 'deposit' ? qty : -qty - fee, ops: [] };
  });
  return [...refused, ...moved];
}

/** Without the findings that were money on its transit. `come`: what this reading is the first to give; null when it doesn't count. */
function settled(account: Account, ops: Operation[], come: readonly Operation[] | null): Operation[] {
  const since = parseNonNegativeNumber(account.link.since);
  const coins = new Map(account.coins());
  const transits = transitsOf(account, coins, ops);
  const first = transits.reduce((earliest, { from }) => Math.min(earliest, from), Infinity);
  const isForeign = (op: Operation): boolean => op.t < since && op.run !== since;
  const corrections = ops.filter((op) => isAccountCorrection(op) && (op.t >= first || isForeign(op)));
  if (corrections.length === 0 && transits.every((transit) => transit.ops.length === 0)) return ops;

  const { found, units } = findDiscrepancies(account.doc, ops);
  if (come) for (const [code, { id }] of coins) found.set(NOW + id, account.held(code) - (units[id] ?? 0));
  const before = new Map(found);
  const readings = new Readings(ops, found);
  // What comes late has been on its way. The others were only for another device that didn't know them yet.
  const late = new Set(come?.map(({ id }) => id));
  const news = transits.filter(({ id }) => late.has(id)).map((transit) => ({ ...transit, isNew: true }));
  const gone = new Set([...readings.settle(news), ...readings.settle(transits.filter(({ id }) => !late.has(id)))]);
  for (const op of corrections) {
    const isIdle = Math.abs(found.get(op.id) ?? 0) <= getDustThreshold(Number(op.value));
    if (isIdle || (isForeign(op) && readings.contradicts(op))) gone.add(op);
  }
  const isSame = gone.size === 0 && [...found].every(([id, units]) => before.get(id) === units);
  const left = isSame
    ? ops
    : applyDiscrepancies(
        account.doc,
        ops.filter((op) => !gone.has(op)),
        found,
      );
  return come ? recordDiscrepancies(left, found) : left;
}

/** For a whole history that trusts nothing found before it. */
export function removeRefusedWithdrawals({ link, snapshot }: Account, ops: readonly Operation[]): Operation[] {
  const refused = snapshot.refused ?? [];
  const ids = new Set(refused.flatMap(({ id }) => [opId(link, 'wd', id), opId(link, 'wdfee', id)]));
  return ops.filter(({ id }) => !ids.has(id));
}

export function mergeNewOps(account: Account, stay: Operation[], come: readonly Operation[]): Operation[] {
  if (come.length === 0) return settled(account, stay, come);
  // Two devices that met agree first on what both had.
  return settled(account, [...settled(account, stay, null), ...come], come);
}
