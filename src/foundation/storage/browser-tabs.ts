/** The tabs of this browser, as each of them meets the others. */
import { reload } from '../reload';
import { isDiaryFile, nameOf, readKey, writeKey } from './keys';
import { followSight, offerIfHidden } from './sight';
import type { TabsPort } from './tab/ports';

const LAST_WORD = 'qz-lead';

export const browserTabs: TabsPort = {
  locks: () => globalThis.navigator?.locks,
  channel<News>(name: string, hear: (news: News) => void) {
    const others = new BroadcastChannel(name);
    others.addEventListener('message', ({ data }: MessageEvent<News>) => hear(data));
    return (news) => others.postMessage(news); // oxlint-disable-line unicorn/require-post-message-target-origin -- a channel has none
  },
  lastWord: {
    say: (text) => void writeKey(LAST_WORD, text),
    hear: (act) => addEventListener('storage', ({ key }) => key === LAST_WORD && act(readKey(LAST_WORD) ?? '')),
  },
  whenUsed(act) {
    for (const event of ['pointerdown', 'keydown']) addEventListener(event, act, { capture: true, passive: true });
    addEventListener('focus', act);
  },
  whenLeft: (act) => addEventListener('pagehide', act),
  sight: { offerIfHidden, follow: followSight },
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
