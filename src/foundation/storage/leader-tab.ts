import { tabStorage } from './tab-storage';

/**
 * Whether this tab is the leader, the only tab of the browser that writes the diary's files. Background work should run
 * in the leader tab only.
 */
export function isLeaderTab(): boolean {
  return tabStorage.leaderElection.isLeader();
}
