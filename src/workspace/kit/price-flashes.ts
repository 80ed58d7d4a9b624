import { isFiniteValue } from './change';
import type { DisposableStore } from './disposable-store';

/** How long a row stays highlighted. The style sheet then fades the highlight out. */
const LIT_MS = 400;

/** Highlights rows for about a second when their price has changed. This class only sets CSS classes. */
export class PriceFlashes {
  private prices = new WeakMap<HTMLElement, number>();
  private readonly lit = new Map<HTMLElement, ReturnType<typeof setTimeout>>();

  constructor(life: DisposableStore) {
    life.add(() => this.lit.forEach((timer) => clearTimeout(timer)));
  }

  /** Forgets the last price of one row, or of all rows, so that their next price isn't highlighted. */
  forget(row?: HTMLElement): void {
    if (row) this.prices.delete(row);
    else this.prices = new WeakMap();
  }

  flashOnChange(row: HTMLElement, price: number | null | undefined): void {
    if (!isFiniteValue(price)) return;
    const before = this.prices.get(row);
    this.prices.set(row, price);
    if (before !== undefined && before !== price) this.light(row, price > before);
  }

  private light(row: HTMLElement, up: boolean): void {
    row.classList.toggle('flash-up', up);
    row.classList.toggle('flash-down', !up);
    row.classList.toggle('flashing', true);
    clearTimeout(this.lit.get(row));
    const fade = (): void => {
      this.lit.delete(row);
      row.classList.remove('flashing');
    };
    this.lit.set(row, setTimeout(fade, LIT_MS));
  }
}
