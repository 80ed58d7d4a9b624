import type { Markup } from '../../foundation/text/markup';
import { ui } from '../../foundation/ui';

/** Every price of a long list moves with every tick: rows far out of sight keep what they say until they come near. */
export class RowsInSight {
  private readonly written = new Map<string, Markup>();
  private readonly far = new Set<string>();
  private readonly observer: IntersectionObserver;

  constructor(comeNear: () => void) {
    const note = (entries: IntersectionObserverEntry[]): void => {
      let near = false;
      for (const { target, isIntersecting } of entries) {
        const id = (target as HTMLElement).dataset['asset'] ?? '';
        if (isIntersecting) near = this.far.delete(id) || near;
        else if (target.isConnected) this.far.add(id);
      }
      if (near) comeNear();
    };
    this.observer = new IntersectionObserver(note, { rootMargin: '50% 0px' });
  }

  row = (id: string, write: () => Markup): Markup => {
    const kept = this.far.has(id) ? this.written.get(id) : undefined;
    const markup = kept ?? write();
    this.written.set(id, markup);
    return markup;
  };

  /** After each drawing: some rows may be new. */
  watch(list: Element): void {
    for (const row of ui.$$('[data-asset]', list)) this.observer.observe(row);
  }

  /** More has changed than the prices. */
  forget(): void {
    this.written.clear();
  }

  destroy(): void {
    this.observer.disconnect();
  }
}
