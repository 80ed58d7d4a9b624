/** A table of figures that can be sorted by clicking its headers. */
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';

export interface TableColumn<Row> {
  key: string;
  head: string;
  cell(row: Row, position: number): MarkupPart;
  /**
   * Returns the value by which the column is sorted; null puts the row at the end. A column without this function can't
   * be sorted.
   */
  value?(row: Row): number | string | null;
  /**
   * Whether the first click on the column's header sorts in ascending order. By default it sorts in descending order.
   */
  isAscendingFirst?: boolean;
}

export interface TableSort {
  k: string;
  dir: 1 | -1;
}

export function getInitialTableSort<Row>(columns: readonly TableColumn<Row>[], columnKey: string): TableSort {
  return { k: columnKey, dir: columns.find(({ key }) => key === columnKey)?.isAscendingFirst ? 1 : -1 };
}

/** Returns the sort order after a click on a header. A click on the sorted column reverses its order. */
export function toggleTableSort<Row>(
  columns: readonly TableColumn<Row>[],
  currentSort: TableSort | null,
  columnKey: string,
): TableSort {
  return currentSort?.k === columnKey
    ? { k: columnKey, dir: currentSort.dir === 1 ? -1 : 1 }
    : getInitialTableSort(columns, columnKey);
}

/**
 * Sorts the rows by one column. Rows that have no value in this column always come last, and rows with equal values
 * keep their order.
 */
export function sortTableRows<Row>(
  rows: readonly Row[],
  columns: readonly TableColumn<Row>[],
  { k: columnKey, dir }: TableSort,
): Row[] {
  const column = columns.find(({ key }) => key === columnKey);
  return rows.toSorted((rowA, rowB) => {
    const [a, b] = [column?.value?.(rowA) ?? null, column?.value?.(rowB) ?? null];
    if (a === null || b === null) return Number(a === null) - Number(b === null);
    return dir * (typeof a === 'string' ? a.localeCompare(String(b)) : a - Number(b));
  });
}

interface TableOptions<Row> {
  className: string;
  sort?: TableSort;
  /**
   * The text that replaces the arrow in the header of the sorted column, for example when the rows are sorted by
   * absolute value.
   */
  sortMark?: string | false;
  /** Returns the HTML attributes of a row. If this function is given, the user can focus the rows with the Tab key. */
  getRowAttributes?(row: Row): Markup;
}

/**
 * Renders a header cell. Its class begins with `col-` and not with `c-`, because ad blockers hide elements of the class
 * `c-share` as buttons of social networks.
 */
function renderHeaderCell<Row>(
  { key, head: text, value }: TableColumn<Row>,
  { sort, sortMark }: TableOptions<Row>,
): Markup {
  if (!sort || !value) return html`<th class="col-${key}">${text}</th>`;
  const isSorted = sort.k === key;
  const order = isSorted ? (sort.dir === 1 ? 'ascending' : 'descending') : 'none';
  const arrow = isSorted && `\u00a0${sortMark || (sort.dir === 1 ? '↑' : '↓')}`;
  return html`<th class="col-${key} ${isSorted && 'sorted'}" aria-sort="${order}"><button type="button" data-order="${key}">${text}${arrow}</button></th>`;
}

export function renderTable<Row>(
  rows: readonly Row[],
  columns: readonly TableColumn<Row>[],
  options: TableOptions<Row>,
): Markup {
  const body = rows.map((row, i) => {
    const rowAttributes = options.getRowAttributes && html`tabindex="0" ${options.getRowAttributes(row)}`;
    return html`<tr ${rowAttributes}>${columns.map(({ key, cell }) => html`<td class="col-${key}">${cell(row, i + 1)}</td>`)}</tr>`;
  });
  return html`<div class="mk-scroll no-swipe" tabindex="0"><table class="tbl mk-tbl ${options.className}"><thead><tr>${columns.map((column) => renderHeaderCell(column, options))}</tr></thead><tbody>${body}</tbody></table></div>`;
}

/** Marks the tables that can be scrolled further to the left or right, so that the style sheet shades their edges. */
export function updateScrollShadows(root: HTMLElement): void {
  for (const container of root.querySelectorAll('.mk-scroll')) {
    container.classList.toggle('more-left', container.scrollLeft > 2);
    container.classList.toggle('more-right', container.scrollWidth - container.clientWidth - container.scrollLeft > 2);
  }
}

/**
 * Makes the Enter key work like a click on the focused row of a table, and updates the shaded edges of tables while the
 * user scrolls them.
 */
export function bindEnterKeyAndScrollShadows(root: HTMLElement): void {
  root.addEventListener('scroll', ({ target }) => target === root || updateScrollShadows(root), {
    capture: true,
    passive: true,
  });
  root.addEventListener('keydown', ({ key, target }) => {
    if (key === 'Enter' && target instanceof HTMLTableRowElement) target.click();
  });
}
