/**
 * The data that the functions for painting the parts of a chart receive, and the handling of errors in these functions.
 */
import type { PreparedFrame } from '../model/prepare-frame';
import type { ChartColours } from '../model/types';

/** A frame that is ready to be painted, with the canvas's context and the theme's colours. */
export interface PaintFrame extends PreparedFrame {
  ctx: CanvasRenderingContext2D;
  th: ChartColours;
}

const loggedErrors = new Set<string>();

/**
 * Runs a function that paints a part of the chart. If it throws, the rest is still painted, and each error is logged
 * only once.
 */
export function runOrLogErrorOnce(paint: () => void): void {
  try {
    paint();
  } catch (error) {
    const reason = String(error);
    if (!loggedErrors.has(reason)) console.error('chart layer', error);
    loggedErrors.add(reason);
  }
}
