import { html, type Markup } from '../../foundation/text/markup';
import { VisibleItemsRenderer } from '../../foundation/ui/visible-items-renderer';

/**
 * A long list is divided into parts of this many rows. Each part is rendered once when it is added, and later updated
 * only while it is visible.
 */
const ROWS_PER_BATCH = 8;

/** Lists whose rows are updated only while they are visible. */
export class LazilyUpdatedRowLists extends VisibleItemsRenderer {
  constructor() {
    super('rows');
  }

  /**
   * Divides the items into lists of `ROWS_PER_BATCH` rows and returns these lists, still empty. `render` fills them
   * later; until then the CSS property `--rows` reserves their height.
   */
  places<Item>(name: string, className: string, items: readonly Item[], renderRow: (item: Item) => Markup): Markup[] {
    return Array.from({ length: Math.ceil(items.length / ROWS_PER_BATCH) }, (_, batchIndex) => {
      const batch = items.slice(batchIndex * ROWS_PER_BATCH, (batchIndex + 1) * ROWS_PER_BATCH);
      const key = `${batchIndex} ${batch.length} ${name}`;
      this.deferItem(key, () => html`${batch.map(renderRow)}`);
      return html`<ul class="${className}" data-rows="${key}" style="--rows:${batch.length}"></ul>`;
    });
  }
}
