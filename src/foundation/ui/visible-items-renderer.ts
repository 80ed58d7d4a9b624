import type { Markup } from '../text/markup';
import { $$ } from './elements';
import { renew } from './reconcile-html';

/**
 * Renders long lists whose figures change with every price update. Each item is rendered separately: once when it is
 * added, and later only while it is visible. An item that was hidden is updated when it scrolls into view.
 */
export class VisibleItemsRenderer {
  private readonly latest = new Map<string, () => Markup>();
  /** Maps each item on the page to whether it is visible. */
  private readonly pieces = new Map<HTMLElement, boolean>();
  private readonly observer = new IntersectionObserver((entries) => {
    for (const { target, isIntersecting } of entries) {
      const piece = target as HTMLElement;
      if (!this.pieces.has(piece)) continue;
      this.pieces.set(piece, isIntersecting);
      if (isIntersecting) this.fill(piece);
    }
  });

  /** `attribute` is the name of the data attribute whose value identifies an item. */
  constructor(private readonly mark: string) {}

  /**
   * Returns an empty placeholder for the item's markup. `render` fills it after the list itself was rendered with
   * `renew`.
   */
  readonly later = (key: string, write: () => Markup): null => {
    this.latest.set(key, write);
    return null;
  };

  draw(root: Element): void {
    for (const piece of this.pieces.keys()) {
      if (piece.isConnected) continue;
      this.pieces.delete(piece);
      this.observer.unobserve(piece);
    }
    for (const piece of $$(`[data-${this.mark}]`, root)) {
      const known = this.pieces.get(piece);
      if (known === undefined) {
        this.pieces.set(piece, false);
        this.observer.observe(piece);
      }
      if (known !== false || !piece.hasChildNodes()) this.fill(piece);
    }
  }

  destroy(): void {
    this.observer.disconnect();
  }

  private fill(piece: HTMLElement): void {
    const write = this.latest.get(piece.dataset[this.mark] ?? '');
    if (write) renew(piece, write());
  }
}
