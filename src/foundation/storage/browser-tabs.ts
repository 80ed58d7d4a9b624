/** The tabs of this browser, as each of them meets the others. */
import { reload } from '../reload';
import { joinChannel } from './channel';
import { isDiaryFile, nameOf, readKey, writeKey } from './keys';
import { followVisibility, offerLeadIfHidden } from './tab-visibility';
import type { TabsPort } from './tab/ports';

const LAST_WORD = 'qz-lead';

export const browserTabs: TabsPort = {
  locks: () => globalThis.navigator?.locks,
  channel: joinChannel,
  lastWord: {
    say: (text) => void writeKey(LAST_WORD, text),
    hear: (act) => addEventListener('storage', ({ key }) => key === LAST_WORD && act(readKey(LAST_WORD) ?? '')),
  },
  whenUsed(act) {
    for (const event of ['pointerdown', 'keydown']) addEventListener(event, act, { capture: true, passive: true });
    addEventListener('focus', act);
  },
  whenLeft: (act) => addEventListener('pagehide', act),
  visibility: { offerIfHidden: offerLeadIfHidden, follow: followVisibility },
};

/** `changed`: another tab has written a record of the small storage. */
export function followOthers(changed: (name: string) => void): void {
  addEventListener('storage', ({ key }) => {
    const name = nameOf(key ?? '');
    if (name !== null && !isDiaryFile(name)) changed(name);
  });
  // A page that comes back out of the browser's memory heard nothing meanwhile.
  addEventListener('pageshow', ({ persisted }) => persisted && reload.now());
}
