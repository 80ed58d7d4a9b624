/** Notifies the charts when the indicators change, because all charts show the same indicators. */
import { on } from '../../foundation/bus';

const listeners = new Set<() => void>();

/**
 * Calls the listener whenever the charts must update their indicators. Returns a function that unsubscribes the
 * listener.
 */
export function onStudiesRefresh(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Updates the indicators on all charts. Call this after a change of the enabled indicators or of their settings. */
export function refreshStudies(): void {
  for (const refresh of listeners) refresh();
}

// This event is also sent when new settings have arrived from the server. They may allow or block an indicator.
on('cond', refreshStudies);
