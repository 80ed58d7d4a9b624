/** Communication between the browser tabs that have the app open. */
import { reload } from '../reload';
import { openBroadcastChannel } from './channel';
import {
  isPartOfDiaryStorage,
  getRecordNameOfStorageKey,
  readLocalStorageWithoutFallback,
  writeLocalStorage,
} from './keys';
import { keepLeadershipInVisibleTab, offerTabLeadershipIfHidden } from './tab-visibility';
import type { TabsPort } from './tab/ports';

const HANDOVER_KEY = 'qz-lead';

export const browserTabs: TabsPort = {
  locks: () => globalThis.navigator?.locks,
  channel: openBroadcastChannel,
  handover: {
    say: (text) => void writeLocalStorage(HANDOVER_KEY, text),
    hear: (act) =>
      addEventListener(
        'storage',
        ({ key }) => key === HANDOVER_KEY && act(readLocalStorageWithoutFallback(HANDOVER_KEY) ?? ''),
      ),
  },
  onUserActivity(act) {
    for (const event of ['pointerdown', 'keydown']) addEventListener(event, act, { capture: true, passive: true });
    addEventListener('focus', act);
  },
  onPageHide: (act) => addEventListener('pagehide', act),
  visibility: { offerIfHidden: offerTabLeadershipIfHidden, follow: keepLeadershipInVisibleTab },
};

/**
 * Calls `onRecordChanged` when another tab has changed a record in local storage that isn't part of the diary. Also
 * reloads a page that the browser restores from its back-forward cache, because that page has missed changes.
 */
export function watchRecordChangesInOtherTabs(onRecordChanged: (name: string) => void): void {
  addEventListener('storage', ({ key }) => {
    const name = getRecordNameOfStorageKey(key ?? '');
    if (name !== null && !isPartOfDiaryStorage(name)) onRecordChanged(name);
  });
  // A page restored from the back-forward cache has missed the changes of other tabs, so it reloads.
  addEventListener('pageshow', ({ persisted }) => persisted && reload.now());
}
