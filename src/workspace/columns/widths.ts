/** Which columns of a list show and how wide they are, from their definitions and what the person chose. */
import { clamp } from '../../foundation/helpers';

export interface Column {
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
export interface Choice {
  w: Record<string, unknown>;
  vis: Record<string, unknown>;
}

const [NARROWEST, WIDEST, FIRST] = [36, 320, 80];
export const GAP = 6;

export function isShown({ id, fixed, off }: Column, { vis }: Choice): boolean {
  return Boolean(fixed || (vis[id] ?? !off));
}

export function allowedWidth({ min = NARROWEST }: Column, width: number): number {
  return Math.round(clamp(width, min, WIDEST));
}

export function widthOf(column: Column, { w }: Choice): number {
  const stored = w[column.id];
  return typeof stored === 'number' && stored > 0 ? allowedWidth(column, stored) : (column.w ?? 0);
}

/** The grid that head and rows share, and the width under which the list scrolls sideways. */
export function gridOf(columns: readonly Column[], choice: Choice): { template: string; least: number } {
  const shown = columns.filter((column) => isShown(column, choice));
  const widths = shown.map((column, i) => (i === 0 ? (column.min ?? FIRST) : widthOf(column, choice)));
  return {
    template: widths.map((width, i) => (i === 0 ? `minmax(${width}px, 1fr)` : `${width}px`)).join(' '),
    least: widths.reduce((sum, width) => sum + width + GAP, 0),
  };
}
