import { isFigure } from './change';

const FADING: KeyframeAnimationOptions = { pseudoElement: '::after', duration: 1000, easing: 'ease-out' };

/** Rows light up for a second when their price has moved. The light is a veil that fades: no row is painted for it. */
export class Flashes {
  private prices = new WeakMap<HTMLElement, number>();
  /** Each is begun again rather than made anew. */
  private readonly fadings = new WeakMap<HTMLElement, Animation>();

  /** The next price of every row, or of this one, is a first one. */
  forget(row?: HTMLElement): void {
    if (row) this.prices.delete(row);
    else this.prices = new WeakMap();
  }

  see(row: HTMLElement, price: number | null | undefined): void {
    if (!isFigure(price)) return;
    const before = this.prices.get(row);
    this.prices.set(row, price);
    if (before !== undefined && before !== price) this.light(row, price > before);
  }

  private light(row: HTMLElement, up: boolean): void {
    row.classList.toggle('flash-up', up);
    row.classList.toggle('flash-down', !up);
    let fading = this.fadings.get(row);
    if (!fading) {
      fading = row.animate({ opacity: [1, 0] }, FADING);
      fading.addEventListener('finish', () => row.classList.remove('flash-up', 'flash-down'));
      this.fadings.set(row, fading);
    }
    fading.currentTime = 0;
  }
}
