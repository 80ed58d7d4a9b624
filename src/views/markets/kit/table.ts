/** A table of figures that can be sorted by clicking its headers. */
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';

export interface TableColumn<Row> {
  key: string;
  head: string;
  cell(row: Row, place: number): MarkupPart;
  /** Returns the value for sorting. A column without this function can't be sorted. */
  value?(row: Row): number | string | null;
  /** Whether the first click sorts in ascending order. */
  rising?: boolean;
}

export interface TableSort {
  k: string;
  dir: 1 | -1;
}

export function getInitialSort<Row>(columns: readonly TableColumn<Row>[], k: string): TableSort {
  return { k, dir: columns.find(({ key }) => key === k)?.rising ? 1 : -1 };
}

/** Returns the sort order after a click on a header. A click on the sorted column reverses its order. */
export function toggleSort<Row>(columns: readonly TableColumn<Row>[], before: TableSort | null, k: string): TableSort {
  return before?.k === k ? { k, dir: before.dir === 1 ? -1 : 1 } : getInitialSort(columns, k);
}

/** Sorts the rows. Rows without a value always come last, and rows with equal values keep their order. */
export function sorted<Row>(rows: readonly Row[], columns: readonly TableColumn<Row>[], { k, dir }: TableSort): Row[] {
  const column = columns.find(({ key }) => key === k);
  return rows.toSorted((one, other) => {
    const [a, b] = [column?.value?.(one) ?? null, column?.value?.(other) ?? null];
    if (a === null || b === null) return Number(a === null) - Number(b === null);
    return dir * (typeof a === 'string' ? a.localeCompare(String(b)) : a - Number(b));
  });
}

interface Look<Row> {
  cls: string;
  sort?: TableSort;
  /** Replaces the arrow in the header of the sorted column. */
  mark?: string | false;
  /** Returns attributes for a row that can be clicked. */
  press?(row: Row): Markup;
}

/** The class isn't `c-share`: lists of ad blockers hide everything of that name as a button for social networks. */
function head<Row>({ key, head: text, value }: TableColumn<Row>, { sort, mark }: Look<Row>): Markup {
  if (!sort || !value) return html`<th class="col-${key}">${text}</th>`;
  const on = sort.k === key;
  const order = on ? (sort.dir === 1 ? 'ascending' : 'descending') : 'none';
  const arrow = on && `\u00a0${mark || (sort.dir === 1 ? '↑' : '↓')}`;
  return html`<th class="col-${key} ${on && 'sorted'}" aria-sort="${order}"><button type="button" data-order="${key}">${text}${arrow}</button></th>`;
}

export function table<Row>(rows: readonly Row[], columns: readonly TableColumn<Row>[], look: Look<Row>): Markup {
  const body = rows.map((row, i) => {
    const pressed = look.press && html`tabindex="0" ${look.press(row)}`;
    return html`<tr ${pressed}>${columns.map(({ key, cell }) => html`<td class="col-${key}">${cell(row, i + 1)}</td>`)}</tr>`;
  });
  return html`<div class="mk-scroll no-swipe" tabindex="0"><table class="tbl mk-tbl ${look.cls}"><thead><tr>${columns.map((column) => head(column, look))}</tr></thead><tbody>${body}</tbody></table></div>`;
}

/** Marks the tables that continue to the left or right, so that their edges are shaded. */
export function updateScrollShadows(root: HTMLElement): void {
  for (const box of root.querySelectorAll('.mk-scroll')) {
    box.classList.toggle('more-left', box.scrollLeft > 2);
    box.classList.toggle('more-right', box.scrollWidth - box.clientWidth - box.scrollLeft > 2);
  }
}

/** Makes Enter work like a click on a row, and updates the shaded edges while the user scrolls. */
export function bindTableEvents(root: HTMLElement): void {
  root.addEventListener('scroll', ({ target }) => target === root || updateScrollShadows(root), {
    capture: true,
    passive: true,
  });
  root.addEventListener('keydown', ({ key, target }) => {
    if (key === 'Enter' && target instanceof HTMLTableRowElement) target.click();
  });
}
