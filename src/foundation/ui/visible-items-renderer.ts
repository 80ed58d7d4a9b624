import type { Markup } from '../text/markup';
import { $$ } from './elements';
import { reconcileHtml } from './reconcile-html';

/**
 * Renders long lists whose figures change with every price update. Each item is rendered separately: once when it is
 * added, and later only while it is visible. An item that was hidden is updated when it scrolls into view.
 */
export class VisibleItemsRenderer {
  private readonly renderers = new Map<string, () => Markup>();
  private readonly itemVisibility = new Map<HTMLElement, boolean>();
  private readonly observer = new IntersectionObserver((entries) => {
    for (const { target, isIntersecting } of entries) {
      const item = target as HTMLElement;
      if (!this.itemVisibility.has(item)) continue;
      this.itemVisibility.set(item, isIntersecting);
      if (isIntersecting) this.renderItem(item);
    }
  });

  /** `attribute` is the name of the data attribute whose value identifies an item, without "data-". */
  constructor(private readonly attribute: string) {}

  /**
   * Registers the function that renders an item. Returns null, so that the item is empty in the markup of the list.
   * Call `render` after the list was rendered, to fill its items.
   */
  readonly deferItem = (key: string, renderMarkup: () => Markup): null => {
    this.renderers.set(key, renderMarkup);
    return null;
  };

  render(root: Element): void {
    for (const item of this.itemVisibility.keys()) {
      if (item.isConnected) continue;
      this.itemVisibility.delete(item);
      this.observer.unobserve(item);
    }
    for (const item of $$(`[data-${this.attribute}]`, root)) {
      const known = this.itemVisibility.get(item);
      if (known === undefined) {
        this.itemVisibility.set(item, false);
        this.observer.observe(item);
      }
      if (known !== false || !item.hasChildNodes()) this.renderItem(item);
    }
  }

  destroy(): void {
    this.observer.disconnect();
  }

  private renderItem(item: HTMLElement): void {
    const renderMarkup = this.renderers.get(item.dataset[this.attribute] ?? '');
    if (renderMarkup) reconcileHtml(item, renderMarkup());
  }
}
