import { html, type Markup } from '../../foundation/text/markup';
import { renew } from '../../foundation/ui/renew';
import { $$ } from '../../foundation/ui/elements';

/** So many rows are drawn together. */
const ROWS = 8;

/**
 * Long lists whose figures move with every tick: all rows are written once, and after that only those in sight.
 * The others catch up as they come into it.
 */
export class InSight {
  private readonly latest = new Map<string, () => Markup>();
  /** Whether each list on the page is in sight. */
  private readonly lists = new Map<HTMLElement, boolean>();
  private readonly observer = new IntersectionObserver((entries) => {
    for (const { target, isIntersecting } of entries) {
      const list = target as HTMLElement;
      if (!this.lists.has(list)) continue;
      this.lists.set(list, isIntersecting);
      if (isIntersecting) this.fill(list);
    }
  });

  constructor(private readonly root: HTMLElement) {}

  /** The places of the rows, for markup that is renewed before `draw`. `--rows` tells each one's height. */
  places<Item>(name: string, cls: string, items: readonly Item[], row: (item: Item) => Markup): Markup[] {
    return Array.from({ length: Math.ceil(items.length / ROWS) }, (_, place) => {
      const some = items.slice(place * ROWS, (place + 1) * ROWS);
      const key = `${place} ${some.length} ${name}`;
      this.latest.set(key, () => html`${some.map(row)}`);
      return html`<ul class="${cls}" data-rows="${key}" style="--rows:${some.length}"></ul>`;
    });
  }

  draw(): void {
    for (const [list, inSight] of this.lists) {
      if (inSight && list.isConnected) this.fill(list);
      if (list.isConnected) continue;
      this.lists.delete(list);
      this.observer.unobserve(list);
    }
    for (const list of $$('[data-rows]:empty', this.root)) {
      this.lists.set(list, false);
      this.observer.observe(list);
      this.fill(list);
    }
  }

  destroy(): void {
    this.observer.disconnect();
  }

  private fill(list: HTMLElement): void {
    const rows = this.latest.get(list.dataset['rows'] ?? '');
    if (rows) renew(list, rows());
  }
}
