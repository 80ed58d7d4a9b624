import { html, type Markup } from '../../foundation/text/markup';
import { VisibleItemsRenderer } from '../../foundation/ui/visible-items-renderer';

/** The number of rows that are rendered together. */
const ROWS = 8;

/** Lists whose rows are rendered only when they become visible. */
export class LazyRowLists extends VisibleItemsRenderer {
  constructor() {
    super('rows');
  }

  /**
   * Returns empty lists that are filled with rows when they become visible. The CSS property `--rows` reserves the
   * height of each list.
   */
  places<Item>(name: string, cls: string, items: readonly Item[], row: (item: Item) => Markup): Markup[] {
    return Array.from({ length: Math.ceil(items.length / ROWS) }, (_, place) => {
      const some = items.slice(place * ROWS, (place + 1) * ROWS);
      const key = `${place} ${some.length} ${name}`;
      this.later(key, () => html`${some.map(row)}`);
      return html`<ul class="${cls}" data-rows="${key}" style="--rows:${some.length}"></ul>`;
    });
  }
}
