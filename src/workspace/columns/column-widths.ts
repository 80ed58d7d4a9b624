/** Computes which columns of a list are shown and how wide they are. */
import { clamp } from '../../foundation/helpers';

export interface ColumnDefinition {
  id: string;
  /** The text of the column's header, as a Russian phrase. */
  title: string;
  /** The header's tooltip and the column's name in the menu, as a Russian phrase. By default, `title` is used. */
  hint?: string;
  /** The column's default width in pixels. The first column has none, because it takes the remaining space. */
  w?: number;
  min?: number;
  /** Whether the column is hidden by default. */
  off?: boolean;
  fixed?: boolean;
  sort?: string;
}

/** The stored widths (`w`) and visibility (`vis`) by column id. The values aren't validated. */
export interface ColumnSettings {
  w: Record<string, unknown>;
  vis: Record<string, unknown>;
}

const [NARROWEST, WIDEST, FIRST] = [36, 320, 80];
export const COLUMN_GAP = 6;

export function isColumnShown({ id, fixed, off }: ColumnDefinition, { vis }: ColumnSettings): boolean {
  return Boolean(fixed || (vis[id] ?? !off));
}

export function clampColumnWidth({ min = NARROWEST }: ColumnDefinition, width: number): number {
  return Math.round(clamp(width, min, WIDEST));
}

export function getColumnWidth(column: ColumnDefinition, { w }: ColumnSettings): number {
  const stored = w[column.id];
  return typeof stored === 'number' && stored > 0 ? clampColumnWidth(column, stored) : (column.w ?? 0);
}

/**
 * Returns the shown columns as a value for `grid-template-columns`, and the least width of the list in pixels. A
 * narrower list scrolls horizontally.
 */
export function getColumnGrid(
  columns: readonly ColumnDefinition[],
  settings: ColumnSettings,
): { template: string; least: number } {
  const shown = columns.filter((column) => isColumnShown(column, settings));
  const widths = shown.map((column, i) => (i === 0 ? (column.min ?? FIRST) : getColumnWidth(column, settings)));
  return {
    template: widths.map((width, i) => (i === 0 ? `minmax(${width}px, 1fr)` : `${width}px`)).join(' '),
    least: widths.reduce((sum, width) => sum + width + COLUMN_GAP, 0),
  };
}
