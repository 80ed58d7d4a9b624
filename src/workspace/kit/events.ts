import type { DisposableStore } from './disposable-store';

/**
 * With Ctrl or Command, a click opens an instrument in its own tab. Otherwise the instrument replaces the one in the
 * active chart.
 */
export function getOpenOptions({ ctrlKey, metaKey }: Pick<MouseEvent, 'ctrlKey' | 'metaKey'>): {
  here?: true;
  newTab?: true;
} {
  return ctrlKey || metaKey ? { newTab: true } : { here: true };
}

const PACE_MS = 900;

/**
 * Limits how often prices are drawn, because they often arrive in bursts. The first call runs immediately, and all
 * calls within the next 900 ms are combined into one.
 */
export function throttleTicks(life: DisposableStore, run: () => void): () => void {
  let last = -Infinity;
  let waits = false;
  const go = (): void => {
    waits = false;
    last = performance.now();
    run();
  };
  return () => {
    const rest = last + PACE_MS - performance.now();
    if (rest <= 0) return go();
    if (!waits) life.after(rest, go);
    waits = true;
  };
}
