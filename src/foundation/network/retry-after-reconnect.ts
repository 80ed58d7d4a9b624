import { on } from '../bus';

/**
 * Must be called after a failed request. As soon as the app's server can be reached again, calls `load` once, if
 * `isMissing` says that the content is still needed.
 */
export function retryAfterReconnect(isMissing: () => boolean, load: () => unknown): void {
  const unsubscribe = on('server:conn', (isConnected) => {
    if (!isConnected) return;
    unsubscribe();
    if (isMissing()) void load();
  });
}
