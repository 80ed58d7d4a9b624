import type { FramePlan } from '../model/layout';
import type { ChartColours } from '../model/types';

/** Everything that is needed to paint a frame. */
export interface PaintFrame extends FramePlan {
  ctx: CanvasRenderingContext2D;
  th: ChartColours;
}

const told = new Set<string>();

/**
 * Runs a function that paints a part of the chart. If it throws, the rest is still painted, and each error is logged
 * only once.
 */
export function safe(paint: () => void): void {
  try {
    paint();
  } catch (error) {
    const reason = String(error);
    if (!told.has(reason)) console.error('chart layer', error);
    told.add(reason);
  }
}
