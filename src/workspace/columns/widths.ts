/** Which columns of a list show and how wide they are, from their definitions and what the person chose. */
import { clamp } from '../../foundation/helpers';

export interface ColumnDefinition {
  id: string;
  /** Phrases: on the head; in its tooltip and in the menu. */
  title: string;
  hint?: string;
  /** The usual width. The first column takes what the others leave. */
  w?: number;
  min?: number;
  /** Hidden until the person shows it. */
  off?: boolean;
  fixed?: boolean;
  sort?: string;
}

/** By column id, as it was stored: any value may be anything. */
export interface ColumnChoice {
  w: Record<string, unknown>;
  vis: Record<string, unknown>;
}

const [NARROWEST, WIDEST, FIRST] = [36, 320, 80];
export const COLUMN_GAP = 6;

export function isColumnShown({ id, fixed, off }: ColumnDefinition, { vis }: ColumnChoice): boolean {
  return Boolean(fixed || (vis[id] ?? !off));
}

export function clampColumnWidth({ min = NARROWEST }: ColumnDefinition, width: number): number {
  return Math.round(clamp(width, min, WIDEST));
}

export function getColumnWidth(column: ColumnDefinition, { w }: ColumnChoice): number {
  const stored = w[column.id];
  return typeof stored === 'number' && stored > 0 ? clampColumnWidth(column, stored) : (column.w ?? 0);
}

/** The grid that head and rows share, and the width under which the list scrolls sideways. */
export function getColumnGrid(
  columns: readonly ColumnDefinition[],
  choice: ColumnChoice,
): { template: string; least: number } {
  const shown = columns.filter((column) => isColumnShown(column, choice));
  const widths = shown.map((column, i) => (i === 0 ? (column.min ?? FIRST) : getColumnWidth(column, choice)));
  return {
    template: widths.map((width, i) => (i === 0 ? `minmax(${width}px, 1fr)` : `${width}px`)).join(' '),
    least: widths.reduce((sum, width) => sum + width + COLUMN_GAP, 0),
  };
}
