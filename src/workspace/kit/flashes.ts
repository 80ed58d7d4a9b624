import { isFigure } from './change';
import type { Life } from './life';

const LIT_MS = 1000;
const MARKS = ['flash-up', 'flash-down'];

/** Rows light up for a second when their price has moved. */
export class Flashes {
  private prices = new WeakMap<HTMLElement, number>();
  private readonly lit = new WeakMap<HTMLElement, () => void>();
  private moved: [row: HTMLElement, up: boolean][] = [];

  constructor(private readonly life: Life) {}

  /** The next price of every row, or of this one, is a first one. */
  forget(row?: HTMLElement): void {
    if (row) this.prices.delete(row);
    else this.prices = new WeakMap();
  }

  see(row: HTMLElement, price: number | null | undefined): void {
    if (!isFigure(price)) return;
    const before = this.prices.get(row);
    this.prices.set(row, price);
    if (before !== undefined && before !== price) this.moved.push([row, price > before]);
  }

  play(): void {
    const { moved } = this;
    this.moved = [];
    const again = moved.filter(([row]) => this.lit.has(row));
    for (const [row] of again) this.putOut(row);
    // One layout for all: without it an animation that runs already would not begin anew.
    void again[0]?.[0].offsetWidth;
    for (const [row, up] of moved) {
      const putOut = (): void => this.putOut(row);
      row.classList.add(up ? 'flash-up' : 'flash-down');
      this.lit.set(row, this.life.after(LIT_MS, putOut));
    }
  }

  private putOut(row: HTMLElement): void {
    this.lit.get(row)?.();
    this.lit.delete(row);
    row.classList.remove(...MARKS);
  }
}
