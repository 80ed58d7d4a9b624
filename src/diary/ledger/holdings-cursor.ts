import { UNIT_EPSILON } from './allocation';
import type { DiaryIndex } from '../document/diary-index';
import type { Day, LedgerState, LedgerDay, HoldingMove } from '../types';

function add(units: number[], place: number, change: number): void {
  const now = (units[place] ?? 0) + change;
  units[place] = Math.abs(now) < UNIT_EPSILON ? 0 : now;
}

/**
 * Goes through the ledger's days and tracks the holdings in arrays, in which each asset has a fixed index. This is much
 * faster than copying a ledger state for every day.
 */
export class HoldingsCursor {
  readonly ids: string[] = [];
  readonly places = new Map<string, number>();
  readonly units: number[] = [];
  /** Whether each asset is always worth one dollar. */
  readonly cash: boolean[] = [];
  /** The currency of each asset that is itself a currency, otherwise null. */
  readonly money: (string | null)[] = [];
  /** An array for the prices of the current day, reused for all days. */
  readonly prices: number[] = [];
  readonly cats: { name: string; units: number[] }[] = [];
  /** Finds the assets, and records which ones don't exist. */
  index: DiaryIndex;
  private readonly steps: readonly LedgerDay[];
  private done = 0;

  constructor(index: DiaryIndex, start: LedgerState, steps: readonly LedgerDay[]) {
    this.index = index;
    this.steps = steps;
    for (const id in start.q) this.units[this.placeOf(id)] = start.q[id] ?? 0;
    for (const [name, { a }] of Object.entries(start.alloc)) {
      const units = this.unitsOf(name);
      for (const id in a) units[this.placeOf(id)] = a[id] ?? 0;
    }
  }

  /** Advances to the end of a day. Days must be requested in ascending order. */
  moveTo(day: Day): void {
    for (let step = this.steps[this.done]; step && step.d <= day; step = this.steps[++this.done]) {
      for (const { moves } of step.entries) for (const move of moves) this.apply(move);
    }
  }

  holds(id: string): boolean {
    const place = this.places.get(id);
    return place !== undefined && this.units[place] !== 0;
  }

  private placeOf(id: string): number {
    let place = this.places.get(id);
    if (place === undefined) {
      place = this.ids.push(id) - 1;
      this.places.set(id, place);
      this.units.push(0);
      this.prices.push(0);
      this.cash.push(this.index.isCash(id));
      this.money.push(this.index.money(id));
      for (const cat of this.cats) cat.units.push(0);
    }
    return place;
  }

  private unitsOf(name: string): number[] {
    for (const cat of this.cats) if (cat.name === name) return cat.units;
    const units = this.units.slice().fill(0);
    this.cats.push({ name, units });
    return units;
  }

  private apply({ id, units, from, to }: HoldingMove): void {
    const place = this.placeOf(id);
    if (from !== null) add(this.unitsOf(from), place, -units);
    if (to !== null) add(this.unitsOf(to), place, units);
    if (from === null || to === null) add(this.units, place, to === null ? -units : units);
  }
}
