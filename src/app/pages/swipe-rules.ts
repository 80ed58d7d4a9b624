/** Where a swipe leads and when it counts. */
import { ENVS, parentView, PLACES } from './pages';

export interface SwipeContext {
  view: string | null;
  lastMain: string;
  /** The visible main tabs. */
  order: readonly string[];
}

/** 1: the finger went left, to what comes next; −1: back. */
export type SwipeDirection = 1 | -1;

/** The page on that side, or null. */
export function findAdjacentPage({ view, lastMain, order }: SwipeContext, dir: SwipeDirection): string | null {
  if (view === null) return null;
  if (PLACES.includes(view) || ENVS.includes(view)) return dir === -1 ? lastMain : null;
  const parent = parentView(view);
  if (parent) return dir === -1 ? parent : null;
  const at = order.indexOf(view);
  return at < 0 ? null : (order[at + dir] ?? null);
}

/** Long enough, or a quick flick. Distances in px, time in ms. */
export function isSwipeComplete(dx: number, ms: number, windowWidth: number): boolean {
  const way = Math.abs(dx);
  return way > 0.22 * windowWidth || (way > 40 && way / Math.max(1, ms) > 0.45);
}

/** Null until the finger has gone 10 px. */
export function detectSwipeAxis(dx: number, dy: number): 'horizontal' | 'vertical' | null {
  if (Math.hypot(dx, dy) < 10) return null;
  return Math.abs(dx) > 1.5 * Math.abs(dy) ? 'horizontal' : 'vertical';
}
