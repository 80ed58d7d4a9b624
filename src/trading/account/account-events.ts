/** Notifies listeners of changes of any paper account, the demo account as well as those of replays. */
import type { Account } from './account';
import type { AccountChange } from './types';

export type AccountListener = (account: Account, change: AccountChange) => void;

/** The limit of changes that listeners make in response to other changes. It prevents an endless loop. */
const MAX_DEPTH = 4;

const listeners: AccountListener[] = [];
let depth = 0;

export function on(listener: AccountListener): () => void {
  listeners.push(listener);
  return () => {
    const index = listeners.indexOf(listener);
    if (index >= 0) listeners.splice(index, 1);
  };
}

export function notifyAccountListeners(account: Account, change: AccountChange): void {
  if (depth >= MAX_DEPTH) return;
  depth++;
  for (const listener of listeners.slice()) {
    try {
      listener(account, change);
    } catch (error) {
      console.error(`paper ${change}`, error);
    }
  }
  depth--;
}
