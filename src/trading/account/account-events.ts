/** Notifies listeners of changes of any paper account, the demo account as well as those of replays. */
import type { PaperAccount } from './account';
import type { PaperAccountChange } from './types';

export type PaperAccountListener = (account: PaperAccount, change: PaperAccountChange) => void;

/**
 * How deep notifications may be nested. A listener may change an account, which notifies all listeners again. Beyond
 * this depth changes aren't announced, so that listeners can't cause an endless loop.
 */
const MAX_NESTED_CHANGES = 4;

const listeners: PaperAccountListener[] = [];
let nestedChanges = 0;

/** Calls `listener` after each change of any paper account, until the returned function is called. */
export function listenForPaperAccountChanges(listener: PaperAccountListener): () => void {
  listeners.push(listener);
  return () => {
    const index = listeners.indexOf(listener);
    if (index >= 0) listeners.splice(index, 1);
  };
}

export function notifyPaperAccountListeners(account: PaperAccount, change: PaperAccountChange): void {
  if (nestedChanges >= MAX_NESTED_CHANGES) return;
  nestedChanges++;
  for (const listener of listeners.slice()) {
    try {
      listener(account, change);
    } catch (error) {
      console.error(`paper ${change}`, error);
    }
  }
  nestedChanges--;
}
