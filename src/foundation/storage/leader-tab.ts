import { tabStorage } from './tab-storage';

/** Whether this tab of the browser writes the diary. Background work needs doing in that one only. */
export function isLeaderTab(): boolean {
  return tabStorage.leaderElection.isLeader();
}
