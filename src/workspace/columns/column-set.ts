/** The columns of one list. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { bindColumns } from './binding';
import { choiceOf, dropChoice, saveChoices } from './choices';
import { allowedWidth, type Column, gridOf, isShown, widthOf } from './widths';
import './columns.css';

/**
 * `key` is compared with a column's `sort`. A `dir` of 'asc' draws an upward arrow, and any other
 * value a downward one.
 */
export interface Order {
  key: string;
  dir: string;
}

function headCell({ id, title, hint = title, sort }: Column, first: boolean, order?: Order): Markup {
  // The first test matters when there is no order: a column without `sort` would otherwise match,
  // as undefined equals undefined, and be marked as sorted.
  const sorted = sort !== undefined && sort === order?.key;
  const name = html`<span class="ell">${T(title)}</span>${sorted && html`<i> ${order.dir === 'asc' ? '↑' : '↓'}</i>`}`;
  const label = sort
    ? html`<button type="button" class="kc-t">${name}</button>`
    : html`<span class="kc-t">${name}</span>`;
  // The first column stretches to fill the space, so it has no drag handle and holds the menu
  // button instead. The id in `data-kcr` is what `bindColumns` reads to know which column is
  // dragged.
  const tool = first
    ? html`<button type="button" data-kcmenu aria-haspopup="menu" aria-expanded="false" aria-label="${T('Столбцы')}" title="${T('Столбцы')}">${icon('more')}</button>`
    : html`<i data-kcr="${id}" title="${T('Потяните, чтобы изменить ширину')}"></i>`;
  return html`<div class="kc ${sorted && 'on'}" data-kc="${id}" ${sort && html`data-kcsort="${sort}"`} title="${T(hint)}">${label}${tool}</div>`;
}

/**
 * Joins the fixed definitions of a list's columns with the choices kept under the list's name. It
 * holds no copy of the choices: each method asks `choiceOf` again, so a change shows in the next
 * call.
 */
export class ColumnSet {
  /** `onChange`: other columns show now, and the list's owner draws its head and rows anew. */
  constructor(
    private readonly list: string,
    readonly cols: readonly Column[],
    private readonly options: { onChange?(): void } = {},
  ) {}

  private column(id: string): Column | undefined {
    return this.cols.find((column) => column.id === id);
  }

  /**
   * Keeps the order of the definitions, whatever order the choices were stored in.
   */
  shown(): Column[] {
    const choice = choiceOf(this.list);
    return this.cols.filter((column) => isShown(column, choice));
  }

  on(id: string): boolean {
    return this.shown().some((column) => column.id === id);
  }

  /**
   * An unknown id gives 0 rather than an error.
   */
  width(id: string): number {
    const column = this.column(id);
    return column ? widthOf(column, choiceOf(this.list)) : 0;
  }

  /** Null is the usual width. Whoever drags saves at the end. */
  setWidth(id: string, width: number | null): void {
    const column = this.column(id);
    if (column) choiceOf(this.list).w[id] = width === null ? undefined : allowedWidth(column, width);
  }

  show(id: string, on: boolean): void {
    const column = this.column(id);
    // Returns before `changed`, so trying to hide a fixed column neither saves nor calls
    // `onChange`.
    if (!column || column.fixed) return;
    choiceOf(this.list).vis[id] = on;
    this.changed();
  }

  reset(): void {
    // Removes the entry of this list only. The next `choiceOf` puts an empty one in its place, so
    // the definitions' defaults apply again.
    dropChoice(this.list);
    this.changed();
  }

  /**
   * Saves before calling `onChange`, so the choices are already handed to the store when the owner
   * draws the list again.
   */
  private changed(): void {
    saveChoices();
    this.options.onChange?.();
  }

  style(): string {
    return gridOf(this.cols, choiceOf(this.list)).template;
  }

  minWidth(): number {
    return gridOf(this.cols, choiceOf(this.list)).least;
  }

  head(order?: Order): Markup {
    // The index counts shown columns, so if the first defined column is hidden, the next one gets
    // the menu button.
    return html`${this.shown().map((column, i) => headCell(column, i === 0, order))}`;
  }

  /** Until the answered function is called. */
  bind(host: HTMLElement): () => void {
    return bindColumns(this, host);
  }
}
