/**
 * The lead belongs to a window that somebody sees. Only the leading tab tells of alerts and fills demo orders, so a
 * hidden one offers the lead, and whoever is in sight asks for it.
 */
type Word = 'hidden' | 'seen';

let tell: (word: Word) => void = () => {};

/** Called whenever this tab may lead unseen. */
export function offerIfHidden(leads: boolean): void {
  if (leads && document.hidden) tell('hidden');
}

export function followSight(leads: () => boolean, askForLead: () => void): void {
  const channel = new BroadcastChannel('jovimar-sight');
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a channel has none
  tell = (word) => channel.postMessage(word);
  channel.addEventListener('message', ({ data }: MessageEvent<Word>) => {
    if (data === 'seen') offerIfHidden(leads());
    else if (!document.hidden) askForLead();
  });
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) offerIfHidden(leads());
    else if (!leads()) tell('seen');
  });
}
