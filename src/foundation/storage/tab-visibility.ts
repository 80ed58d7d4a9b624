/**
 * The lead belongs to a window that somebody sees. Only the leading tab tells of alerts and fills demo orders, so a
 * hidden one offers the lead, and whoever is in sight asks for it.
 */
import { joinChannel } from './channel';

type Word = 'hidden' | 'seen';

let tell: (word: Word) => void = () => {};

/** Called whenever this tab may lead unseen. */
export function offerLeadIfHidden(leads: boolean): void {
  if (leads && document.hidden) tell('hidden');
}

export function passLeadToVisibleTab(leads: () => boolean, askForLead: () => void): void {
  tell = joinChannel<Word>('jovimar-sight', (word) => {
    if (word === 'seen') offerLeadIfHidden(leads());
    else if (!document.hidden) askForLead();
  });
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) offerLeadIfHidden(leads());
    else if (!leads()) tell('seen');
  });
}
