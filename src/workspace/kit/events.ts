import type { DisposableStore } from './disposable-store';

/** With Ctrl or Command an instrument goes to its own tab; else it takes the active chart's place. */
export function getOpenOptions({ ctrlKey, metaKey }: Pick<MouseEvent, 'ctrlKey' | 'metaKey'>): {
  here?: true;
  newTab?: true;
} {
  return ctrlKey || metaKey ? { newTab: true } : { here: true };
}

const PACE_MS = 900;

/** Ticks come in pairs and bursts. The first runs at once, and those of the next 900 ms together: the last of them counts. */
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
