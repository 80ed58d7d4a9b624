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
      const item = target as HTMLElement;
      if (!this.pieces.has(item)) continue;
      this.pieces.set(item, isIntersecting);
      if (isIntersecting) this.fill(item);
    }
  });

  /** `attribute` is the name of the data attribute whose value identifies an item. */
  constructor(private readonly mark: string) {}

  /**
   * Returns an empty placeholder for the item's markup. `render` fills it after the list itself was rendered with
   * `renew`.
   */
  readonly later = (key: string, renderMarkup: () => Markup): null => {
    this.latest.set(key, renderMarkup);
    return null;
  };

  draw(root: Element): void {
    for (const item of this.pieces.keys()) {
      if (item.isConnected) continue;
      this.pieces.delete(item);
      this.observer.unobserve(item);
    }
    for (const item of $$(`[data-${this.mark}]`, root)) {
      const known = this.pieces.get(item);
      if (known === undefined) {
        this.pieces.set(item, false);
        this.observer.observe(item);
      }
      if (known !== false || !item.hasChildNodes()) this.fill(item);
    }
  }

  destroy(): void {
    this.observer.disconnect();
  }

  private fill(item: HTMLElement): void {
    const renderMarkup = this.latest.get(item.dataset[this.mark] ?? '');
    if (renderMarkup) renew(item, renderMarkup());
  }
}
