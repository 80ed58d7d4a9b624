/** Lists the account connections of all portfolios on this device. */
import { pf } from '../../../app/pf';
import type { AccountConnection } from '../../../diary/types';
import { api } from '../../api';
import { isKeyOfConnection } from '../../vault/keys';

/**
 * Returns the account connections as `links`. `whole` is false if the file of a portfolio can't be read, so that
 * connections may be missing.
 */
export function listAccountConnectionsOfAllPortfolios(): { links: AccountConnection[]; whole: boolean } {
  const others = pf.others();
  const connections = [api.link(), ...others.map(({ db }) => api.link(db))].filter((connection) => connection !== null);
  return { links: connections, whole: others.length >= pf.count() - 1 };
}

/**
 * Removes those keys from the vault that no portfolio uses. If a portfolio can't be read, nothing is removed, because
 * it may use any of them.
 */
export function removeUnusedKeys(): void {
  const { links: connections, whole: isComplete } = listAccountConnectionsOfAllPortfolios();
  if (!isComplete) return;
  for (const key of api.keys())
    if (!connections.some((connection) => isKeyOfConnection(key, connection))) api.removeKey(key.id);
}

/**
 * Returns a function that returns the current account connection of the open portfolio, or null if another portfolio
 * has been opened since. Use this function after an `await`: a connection that was stored in a variable may be
 * outdated, because a sync with the user's cloud copy replaces the object.
 */
export function createOpenPortfolioConnectionGetter(): () => AccountConnection | null {
  const id = pf.current();
  return () => (pf.current() === id ? api.link() : null);
}
