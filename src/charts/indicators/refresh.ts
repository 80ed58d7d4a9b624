/** Every chart shows the same indicators: when they change, all follow. */
import { QZ } from '../../foundation/qz';

const followers = new Set<() => void>();

/** Until the answered function is called. */
export function onStudiesRefresh(refresh: () => void): () => void {
  followers.add(refresh);
  return () => followers.delete(refresh);
}

export function refreshStudies(): void {
  for (const refresh of followers) refresh();
}

// The owner of the server may have opened or closed one.
QZ.on('cond', refreshStudies);
