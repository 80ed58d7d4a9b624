/** A table of figures whose heads may sort it. */
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';

export interface TableColumn<Row> {
  key: string;
  head: string;
  cell(row: Row, place: number): MarkupPart;
  /** A column without it doesn't sort. */
  value?(row: Row): number | string | null;
  /** Its first press sorts from the smallest. */
  rising?: boolean;
}

export interface TableSort {
  k: string;
  dir: 1 | -1;
}

export function getInitialSort<Row>(columns: readonly TableColumn<Row>[], k: string): TableSort {
  return { k, dir: columns.find(({ key }) => key === k)?.rising ? 1 : -1 };
}

/** After a press on a head: the same one again turns the order round. */
export function toggleSort<Row>(columns: readonly TableColumn<Row>[], before: TableSort | null, k: string): TableSort {
  return before?.k === k ? { k, dir: before.dir === 1 ? -1 : 1 } : getInitialSort(columns, k);
}

/** Rows without a value stand last either way; equal ones keep their order. */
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
  /** After the sorted head, in the place of its arrow. */
  mark?: string | false;
  /** The attributes of a row that can be pressed. */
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

/** Shades the edges behind which columns hide. */
export function updateScrollShadows(root: HTMLElement): void {
  for (const box of root.querySelectorAll('.mk-scroll')) {
    box.classList.toggle('more-left', box.scrollLeft > 2);
    box.classList.toggle('more-right', box.scrollWidth - box.clientWidth - box.scrollLeft > 2);
  }
}

/** Rows answer Enter as they do a click, and the shades follow the scrolling. */
export function bindTableEvents(root: HTMLElement): void {
  root.addEventListener('scroll', ({ target }) => target === root || updateScrollShadows(root), {
    capture: true,
    passive: true,
  });
  root.addEventListener('keydown', ({ key, target }) => {
    if (key === 'Enter' && target instanceof HTMLTableRowElement) target.click();
  });
}
