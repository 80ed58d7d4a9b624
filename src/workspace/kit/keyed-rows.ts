import type { Markup } from '../../foundation/text/markup';
import { renew } from '../../foundation/ui/reconcile-html';

/**
 * Updates the rows of a list whose order may change with each price. Elements are reused, and the row with the focus is
 * never moved, because moving would remove its focus.
 */
export class KeyedRows {
  private elements = new Map<string, HTMLElement>();

  constructor(private readonly host: HTMLElement) {}

  get(key: string): HTMLElement | undefined {
    return this.elements.get(key);
  }

  draw(rows: readonly (readonly [key: string, markup: Markup])[]): void {
    const before = this.elements;
    this.elements = new Map();
    for (const [key, markup] of rows) {
      const element = this.elements.get(key) ?? before.get(key) ?? document.createElement('div');
      renew(element, markup);
      this.elements.set(key, element);
    }
    for (const [key, element] of before) if (!this.elements.has(key)) element.remove();
    this.arrange([...this.elements.values()]);
  }

  private arrange(rows: readonly HTMLElement[]): void {
    const still = rows.find((row) => row.contains(document.activeElement)) ?? rows[0];
    if (!still) return;
    if (still.parentNode !== this.host) this.host.prepend(still);
    const at = rows.indexOf(still);
    let neighbour = still;
    for (const row of rows.slice(0, at).toReversed()) {
      if (row.nextSibling !== neighbour) neighbour.before(row);
      neighbour = row;
    }
    neighbour = still;
    for (const row of rows.slice(at + 1)) {
      if (row.previousSibling !== neighbour) neighbour.after(row);
      neighbour = row;
    }
  }
}
