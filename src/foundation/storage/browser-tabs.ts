/** The tabs of this browser, as each of them meets the others. */
import { reload } from '../reload';
import { joinChannel } from './channel';
import { isDiaryFile, getRecordNameOfKey, readLocalStorage, writeLocalStorage } from './keys';
import { passLeadToVisibleTab, offerLeadIfHidden } from './tab-visibility';
import type { TabsPort } from './tab/ports';

const LAST_WORD = 'qz-lead';

export const browserTabs: TabsPort = {
  locks: () => globalThis.navigator?.locks,
  channel: joinChannel,
  lastWord: {
    say: (text) => void writeLocalStorage(LAST_WORD, text),
    hear: (act) =>
      addEventListener('storage', ({ key }) => key === LAST_WORD && act(readLocalStorage(LAST_WORD) ?? '')),
  },
  onUserActivity(act) {
    for (const event of ['pointerdown', 'keydown']) addEventListener(event, act, { capture: true, passive: true });
    addEventListener('focus', act);
  },
  onPageHide: (act) => addEventListener('pagehide', act),
  visibility: { offerIfHidden: offerLeadIfHidden, follow: passLeadToVisibleTab },
};

/** `changed`: another tab has written a record of the small storage. */
export function watchOtherTabs(changed: (name: string) => void): void {
  addEventListener('storage', ({ key }) => {
    const name = getRecordNameOfKey(key ?? '');
    if (name !== null && !isDiaryFile(name)) changed(name);
  });
  // A page that comes back out of the browser's memory heard nothing meanwhile.
  addEventListener('pageshow', ({ persisted }) => persisted && reload.now());
}
