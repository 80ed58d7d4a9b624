/** The changes of all paper accounts are told on one channel of their own. */
import type { Account } from './account';
import type { Change } from './types';

export type Listener = (account: Account, change: Change) => void;

/** A listener may change an account in turn; this ends a circle of them. */
const MAX_DEPTH = 4;

const listeners: Listener[] = [];
let depth = 0;

export function on(listener: Listener): () => void {
  listeners.push(listener);
  return () => {
    const at = listeners.indexOf(listener);
    if (at >= 0) listeners.splice(at, 1);
  };
}

export function notifyListeners(account: Account, change: Change): void {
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
