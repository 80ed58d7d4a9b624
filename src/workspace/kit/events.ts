/**
 * Helps event handlers of the workspace: decides where a click opens an instrument, and limits how often a view is
 * updated.
 */
import type { DisposableStore } from './disposable-store';

/**
 * Returns where a click opens an instrument: in its own tab if Ctrl or Command is pressed, otherwise in the active
 * chart.
 */
export function getTabOptionsFromClick({ ctrlKey, metaKey }: Pick<MouseEvent, 'ctrlKey' | 'metaKey'>): {
  here?: true;
  newTab?: true;
} {
  return ctrlKey || metaKey ? { newTab: true } : { here: true };
}

const MIN_UPDATE_INTERVAL_MS = 900;

/**
 * Returns a function that calls `run` at most once in 900 ms, because prices often arrive in bursts. Its first call
 * runs immediately, and all calls within the next 900 ms are combined into one.
 */
export function throttleUpdates(disposables: DisposableStore, run: () => void): () => void {
  let lastRun = -Infinity;
  let isScheduled = false;
  const runNow = (): void => {
    isScheduled = false;
    lastRun = performance.now();
    run();
  };
  return () => {
    const remaining = lastRun + MIN_UPDATE_INTERVAL_MS - performance.now();
    if (remaining <= 0) return runNow();
    if (!isScheduled) disposables.setTimeout(remaining, runNow);
    isScheduled = true;
  };
}
