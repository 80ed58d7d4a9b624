import { changeUnits } from './allocation';
import type { DiaryIndex } from '../document/diary-index';
import type { Day, LedgerState, LedgerDay, HoldingMove } from '../types';

function addUnits(units: number[], place: number, change: number): void {
  units[place] = changeUnits(units[place] ?? 0, change);
}

/**
 * Goes through the ledger's days and tracks the holdings in arrays, in which each asset has a fixed index. This is much
 * faster than copying a ledger state for every day.
 */
export class HoldingsCursor {
  readonly ids: string[] = [];
  readonly indexById = new Map<string, number>();
  readonly units: number[] = [];
  /** For each asset, whether one unit is always worth exactly one dollar. */
  readonly isCash: boolean[] = [];
  /** For each asset that is a national currency other than the dollar, the code of this currency; otherwise null. */
  readonly heldCurrencies: (string | null)[] = [];
  /** An array for the prices of the current day, reused for all days. */
  readonly prices: number[] = [];
  readonly cats: { name: string; units: number[] }[] = [];
  /**
   * Finds the diary's assets by their ids. Whenever the diary gets a new index, it must be assigned here, too. An index
   * remembers the ids that it didn't find, so that the days are computed again when such an asset is added later. An
   * outdated index would remember them in vain.
   */
  index: DiaryIndex;
  private readonly steps: readonly LedgerDay[];
  private appliedSteps = 0;

  constructor(index: DiaryIndex, start: LedgerState, steps: readonly LedgerDay[]) {
    this.index = index;
    this.steps = steps;
    for (const id in start.q) this.units[this.getIndex(id)] = start.q[id] ?? 0;
    for (const [name, { a }] of Object.entries(start.alloc)) {
      const units = this.getCategoryUnits(name);
      for (const id in a) units[this.getIndex(id)] = a[id] ?? 0;
    }
  }

  /** Advances to the end of a day. Days must be requested in ascending order. */
  moveTo(day: Day): void {
    for (let step = this.steps[this.appliedSteps]; step && step.d <= day; step = this.steps[++this.appliedSteps]) {
      for (const { moves } of step.entries) for (const move of moves) this.apply(move);
    }
  }

  holds(id: string): boolean {
    const place = this.indexById.get(id);
    return place !== undefined && this.units[place] !== 0;
  }

  private getIndex(id: string): number {
    let place = this.indexById.get(id);
    if (place === undefined) {
      place = this.ids.push(id) - 1;
      this.indexById.set(id, place);
      this.units.push(0);
      this.prices.push(0);
      this.isCash.push(this.index.isCash(id));
      this.heldCurrencies.push(this.index.getNonDollarFiatCurrency(id));
      for (const cat of this.cats) cat.units.push(0);
    }
    return place;
  }

  private getCategoryUnits(name: string): number[] {
    for (const cat of this.cats) if (cat.name === name) return cat.units;
    const units = this.units.slice().fill(0);
    this.cats.push({ name, units });
    return units;
  }

  private apply({ id, units, from, to }: HoldingMove): void {
    const place = this.getIndex(id);
    if (from !== null) addUnits(this.getCategoryUnits(from), place, -units);
    if (to !== null) addUnits(this.getCategoryUnits(to), place, units);
    if (from === null || to === null) addUnits(this.units, place, to === null ? -units : units);
  }
}
