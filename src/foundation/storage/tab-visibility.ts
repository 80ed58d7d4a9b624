/**
 * Passes the leadership to a visible tab, because only the leader tab shows alerts and fills demo orders. A hidden
 * leader offers the leadership, and a visible tab then requests it.
 */
import { openBroadcastChannel } from './channel';

type VisibilityMessage = 'hidden' | 'seen';

let sendMessage: (message: VisibilityMessage) => void = () => {};

export function offerTabLeadershipIfHidden(isLeader: boolean): void {
  if (isLeader && document.hidden) sendMessage('hidden');
}

/** Moves the leadership from a hidden tab to a visible one whenever the user switches tabs. */
export function keepLeadershipInVisibleTab(isLeader: () => boolean, requestLeadership: () => void): void {
  sendMessage = openBroadcastChannel<VisibilityMessage>('jovimar-sight', (message) => {
    if (message === 'seen') offerTabLeadershipIfHidden(isLeader());
    else if (!document.hidden) requestLeadership();
  });
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) offerTabLeadershipIfHidden(isLeader());
    else if (!isLeader()) sendMessage('seen');
  });
}
