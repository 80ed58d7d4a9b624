import type { Markup } from '../../foundation/text/markup';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';

/**
 * Updates the rows of a list whose order may change with each price. Elements are reused, and the row with the focus is
 * never moved, because moving would remove its focus.
 */
export class KeyedListRenderer {
  private elements = new Map<string, HTMLElement>();

  constructor(private readonly host: HTMLElement) {}

  get(key: string): HTMLElement | undefined {
    return this.elements.get(key);
  }

  draw(rows: readonly (readonly [key: string, markup: Markup])[]): void {
    const oldElements = this.elements;
    this.elements = new Map();
    for (const [key, markup] of rows) {
      const element = this.elements.get(key) ?? oldElements.get(key) ?? document.createElement('div');
      reconcileHtml(element, markup);
      this.elements.set(key, element);
    }
    for (const [key, element] of oldElements) if (!this.elements.has(key)) element.remove();
    this.arrange([...this.elements.values()]);
  }

  private arrange(rows: readonly HTMLElement[]): void {
    const fixedRow = rows.find((row) => row.contains(document.activeElement)) ?? rows[0];
    if (!fixedRow) return;
    if (fixedRow.parentNode !== this.host) this.host.prepend(fixedRow);
    const fixedIndex = rows.indexOf(fixedRow);
    let neighbour = fixedRow;
    for (const row of rows.slice(0, fixedIndex).toReversed()) {
      if (row.nextSibling !== neighbour) neighbour.before(row);
      neighbour = row;
    }
    neighbour = fixedRow;
    for (const row of rows.slice(fixedIndex + 1)) {
      if (row.previousSibling !== neighbour) neighbour.after(row);
      neighbour = row;
    }
  }
}
