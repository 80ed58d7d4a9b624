import type { DisposableStore } from './disposable-store';
import { isFiniteNumber } from '../../foundation/type-guards';

/** How long a row stays highlighted. The style sheet then fades the highlight out. */
const HIGHLIGHT_MS = 400;

/** Highlights rows for about a second when their price has changed. This class only sets CSS classes. */
export class PriceChangeHighlighter {
  private prices = new WeakMap<HTMLElement, number>();
  private readonly timers = new Map<HTMLElement, ReturnType<typeof setTimeout>>();

  constructor(disposables: DisposableStore) {
    disposables.add(() => this.timers.forEach((timer) => clearTimeout(timer)));
  }

  /** Forgets the last price of one row, or of all rows, so that their next price isn't highlighted. */
  forgetPrices(row?: HTMLElement): void {
    if (row) this.prices.delete(row);
    else this.prices = new WeakMap();
  }

  flashOnChange(row: HTMLElement, price: number | null | undefined): void {
    if (!isFiniteNumber(price)) return;
    const oldPrice = this.prices.get(row);
    this.prices.set(row, price);
    if (oldPrice !== undefined && oldPrice !== price) this.highlight(row, price > oldPrice);
  }

  private highlight(row: HTMLElement, isRise: boolean): void {
    row.classList.toggle('flash-up', isRise);
    row.classList.toggle('flash-down', !isRise);
    row.classList.toggle('flashing', true);
    clearTimeout(this.timers.get(row));
    const removeHighlight = (): void => {
      this.timers.delete(row);
      row.classList.remove('flashing');
    };
    this.timers.set(row, setTimeout(removeHighlight, HIGHLIGHT_MS));
  }
}
