import type { Markup } from '../../foundation/text/markup';
import { renew } from '../../foundation/ui/renew';
import { $$ } from '../../foundation/ui/elements';

/**
 * Every figure of a long list moves with every tick. Each row is written by itself, so that one which changes its place
 * costs no other, and only while it is in sight; the others catch up as they come into it.
 */
export class RowsInSight {
  private readonly latest = new Map<string, () => Markup>();
  private readonly rows = new WeakMap<Element, { inSight: boolean }>();
  private readonly observer = new IntersectionObserver((entries) => {
    for (const { target, isIntersecting } of entries) {
      this.rows.set(target, { inSight: isIntersecting });
      if (isIntersecting) this.fill(target);
    }
  });

  /** For the list's markup: its rows stay empty until `draw`. */
  readonly later = (id: string, write: () => Markup): null => {
    this.latest.set(id, write);
    return null;
  };

  draw(list: Element): void {
    for (const row of $$('[data-asset]', list)) {
      const known = this.rows.get(row);
      if (!known) this.observer.observe(row);
      if (!known || known.inSight) this.fill(row);
    }
  }

  destroy(): void {
    this.observer.disconnect();
  }

  private fill(row: Element): void {
    const write = this.latest.get((row as HTMLElement).dataset['asset'] ?? '');
    if (write) renew(row, write());
  }
}
