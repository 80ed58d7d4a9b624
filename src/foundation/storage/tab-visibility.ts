/**
 * Passes the leadership to a visible tab, because only the leader tab shows alerts and fills demo orders. A hidden
 * leader offers the leadership, and a visible tab then requests it.
 */
import { joinChannel } from './channel';

type Word = 'hidden' | 'seen';

let tell: (word: Word) => void = () => {};

/** Offers the leadership to visible tabs if this tab is the leader and hidden. */
export function offerLeadIfHidden(isLeader: boolean): void {
  if (isLeader && document.hidden) tell('hidden');
}

export function passLeadToVisibleTab(isLeader: () => boolean, requestLeadership: () => void): void {
  tell = joinChannel<Word>('jovimar-sight', (word) => {
    if (word === 'seen') offerLeadIfHidden(isLeader());
    else if (!document.hidden) requestLeadership();
  });
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) offerLeadIfHidden(isLeader());
    else if (!isLeader()) tell('seen');
  });
}
