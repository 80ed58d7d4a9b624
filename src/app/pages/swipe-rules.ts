/** Decides whether a swipe to the left or right changes the page, and which page it opens. */
import { PAGES_WITHOUT_TAB_BAR, getParentPageId, PAGES_OUTSIDE_TABS } from './pages';

export interface SwipeContext {
  view: string | null;
  lastMain: string;
  /** The ids of the visible main tabs, from left to right. */
  order: readonly string[];
}

/** 1: the finger moved to the left, to the next page. −1: it moved to the right, to the previous one. */
export type SwipeDirection = 1 | -1;

/** The page to which a swipe leads; null when there is none. */
export function findSwipeDestination(
  { view, lastMain, order }: SwipeContext,
  direction: SwipeDirection,
): string | null {
  if (view === null) return null;
  if (PAGES_OUTSIDE_TABS.includes(view) || PAGES_WITHOUT_TAB_BAR.includes(view))
    return direction === -1 ? lastMain : null;
  const parent = getParentPageId(view);
  if (parent) return direction === -1 ? parent : null;
  const index = order.indexOf(view);
  return index < 0 ? null : (order[index + direction] ?? null);
}

/** Whether a swipe was long or quick enough to change the page. `dx` is its distance in px. */
export function isSwipeComplete(dx: number, durationMs: number, windowWidth: number): boolean {
  const distance = Math.abs(dx);
  return distance > 0.22 * windowWidth || (distance > 40 && distance / Math.max(1, durationMs) > 0.45);
}

/** The direction of a touch; null until the finger has moved 10 px. */
export function detectSwipeAxis(dx: number, dy: number): 'horizontal' | 'vertical' | null {
  if (Math.hypot(dx, dy) < 10) return null;
  return Math.abs(dx) > 1.5 * Math.abs(dy) ? 'horizontal' : 'vertical';
}
