import type { FramePlan } from '../model/layout';
import type { ChartColours } from '../model/types';

/** All that a painter needs. */
export interface PaintFrame extends FramePlan {
  ctx: CanvasRenderingContext2D;
  th: ChartColours;
}

const told = new Set<string>();

/** A layer that throws costs only its own picture, and is told of once. */
export function safe(layer: () => void): void {
  try {
    layer();
  } catch (error) {
    const reason = String(error);
    if (!told.has(reason)) console.error('chart layer', error);
    told.add(reason);
  }
}
