/** The columns of one list: which are shown, how wide they are, and their header. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { enableColumnCustomization } from './column-customization';
import { getStoredColumnSettings, resetColumnSettingsInMemory, saveColumnSettings } from './column-settings';
import { clampColumnWidth, type ColumnDefinition, getColumnGrid, isColumnShown, getColumnWidth } from './column-widths';
import './columns.css';

export interface SortOrder {
  key: string;
  dir: string;
}

function renderHeaderCell(
  { id, title, hint = title, sort }: ColumnDefinition,
  isFirst: boolean,
  sortOrder?: SortOrder,
): Markup {
  const isSorted = sort !== undefined && sort === sortOrder?.key;
  const name = html`<span class="ell">${T(title)}</span>${isSorted && html`<i> ${sortOrder.dir === 'asc' ? '↑' : '↓'}</i>`}`;
  const label = sort
    ? html`<button type="button" class="kc-t">${name}</button>`
    : html`<span class="kc-t">${name}</span>`;
  const columnControl = isFirst
    ? html`<button type="button" data-kcmenu aria-haspopup="menu" aria-expanded="false" aria-label="${T('Столбцы')}" title="${T('Столбцы')}">${icon('more')}</button>`
    : html`<i data-kcr="${id}" title="${T('Потяните, чтобы изменить ширину')}"></i>`;
  return html`<div class="kc ${isSorted && 'on'}" data-kc="${id}" ${sort && html`data-kcsort="${sort}"`} title="${T(hint)}">${label}${columnControl}</div>`;
}

export class ListColumns {
  /**
   * `onChange` is called after a column was shown or hidden, and after all columns were reset. The list must then draw
   * its header and rows again.
   */
  constructor(
    private readonly list: string,
    readonly cols: readonly ColumnDefinition[],
    private readonly options: { onChange?(): void } = {},
  ) {}

  private column(id: string): ColumnDefinition | undefined {
    return this.cols.find((column) => column.id === id);
  }

  shown(): ColumnDefinition[] {
    const settings = getStoredColumnSettings(this.list);
    return this.cols.filter((column) => isColumnShown(column, settings));
  }

  /** Returns whether a column is shown. */
  on(id: string): boolean {
    return this.shown().some((column) => column.id === id);
  }

  width(id: string): number {
    const column = this.column(id);
    return column ? getColumnWidth(column, getStoredColumnSettings(this.list)) : 0;
  }

  /**
   * Sets a column's width in pixels; `null` restores the default. The caller must then call `saveColumnSettings`, so
   * that a drag stores the width only once, at its end.
   */
  setWidth(id: string, width: number | null): void {
    const column = this.column(id);
    if (column) getStoredColumnSettings(this.list).w[id] = width === null ? undefined : clampColumnWidth(column, width);
  }

  show(id: string, on: boolean): void {
    const column = this.column(id);
    if (!column || column.fixed) return;
    getStoredColumnSettings(this.list).vis[id] = on;
    this.changed();
  }

  reset(): void {
    resetColumnSettingsInMemory(this.list);
    this.changed();
  }

  private changed(): void {
    saveColumnSettings();
    this.options.onChange?.();
  }

  /** Returns the widths of the shown columns as a value for `grid-template-columns`. */
  style(): string {
    return getColumnGrid(this.cols, getStoredColumnSettings(this.list)).template;
  }

  minWidth(): number {
    return getColumnGrid(this.cols, getStoredColumnSettings(this.list)).least;
  }

  head(sortOrder?: SortOrder): Markup {
    return html`${this.shown().map((column, i) => renderHeaderCell(column, i === 0, sortOrder))}`;
  }

  /**
   * Lets the user resize, hide and show the columns in the list's element `host`, until the returned function is
   * called.
   */
  bind(host: HTMLElement): () => void {
    return enableColumnCustomization(this, host);
  }
}
