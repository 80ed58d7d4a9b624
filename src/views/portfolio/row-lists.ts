import { html, type Markup } from '../../foundation/text/markup';
import { VisibleItemsRenderer } from '../../foundation/ui/visible-items-renderer';

/** So many rows are drawn together. */
const ROWS = 8;

export class LazyRowLists extends VisibleItemsRenderer {
  constructor() {
    super('rows');
  }

  /** The places of the rows. `--rows` tells each one's height. */
  places<Item>(name: string, cls: string, items: readonly Item[], row: (item: Item) => Markup): Markup[] {
    return Array.from({ length: Math.ceil(items.length / ROWS) }, (_, place) => {
      const some = items.slice(place * ROWS, (place + 1) * ROWS);
      const key = `${place} ${some.length} ${name}`;
      this.later(key, () => html`${some.map(row)}`);
      return html`<ul class="${cls}" data-rows="${key}" style="--rows:${some.length}"></ul>`;
    });
  }
}
