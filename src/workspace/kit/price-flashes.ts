import { isFiniteValue } from './change';
import type { DisposableStore } from './disposable-store';

/** How long a row stays highlighted. The style sheet then fades the highlight out. */
const LIT_MS = 400;

/** Highlights rows for about a second when their price has changed. This class only sets CSS classes. */
export class PriceFlashes {
  private prices = new WeakMap<HTMLElement, number>();
  private readonly lit = new Map<HTMLElement, ReturnType<typeof setTimeout>>();

  constructor(disposables: DisposableStore) {
    disposables.add(() => this.lit.forEach((timer) => clearTimeout(timer)));
  }

  /** Forgets the last price of one row, or of all rows, so that their next price isn't highlighted. */
  forget(row?: HTMLElement): void {
    if (row) this.prices.delete(row);
    else this.prices = new WeakMap();
  }

  flashOnChange(row: HTMLElement, price: number | null | undefined): void {
    if (!isFiniteValue(price)) return;
    const oldPrice = this.prices.get(row);
    this.prices.set(row, price);
    if (oldPrice !== undefined && oldPrice !== price) this.light(row, price > oldPrice);
  }

  private light(row: HTMLElement, isRise: boolean): void {
    row.classList.toggle('flash-up', isRise);
    row.classList.toggle('flash-down', !isRise);
    row.classList.toggle('flashing', true);
    clearTimeout(this.lit.get(row));
    const removeHighlight = (): void => {
      this.lit.delete(row);
      row.classList.remove('flashing');
    };
    this.lit.set(row, setTimeout(removeHighlight, LIT_MS));
  }
}
