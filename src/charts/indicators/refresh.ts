/** All charts show the same indicators. This notifies them when the indicators change. */
import { QZ } from '../../foundation/qz';

const followers = new Set<() => void>();

/** Registers a listener and returns a function that removes it. */
export function onStudiesRefresh(refresh: () => void): () => void {
  followers.add(refresh);
  return () => followers.delete(refresh);
}

/** Updates the indicators on all charts. */
export function refreshStudies(): void {
  for (const refresh of followers) refresh();
}

// The owner of the server may have allowed or closed an indicator.
QZ.on('cond', refreshStudies);
