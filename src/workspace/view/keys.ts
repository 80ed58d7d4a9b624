/** What a key means to the workspace. */

type Key = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey' | 'defaultPrevented'>;

export interface KeyScene {
  hasTabs: boolean;
  /** A tab is on screen, and the focus in no field. */
  overChart: boolean;
}

export type KeyMeaning = 'next' | 'previous' | 'close' | 'search';

export function meaningOf(event: Key, { hasTabs, overChart }: KeyScene): KeyMeaning | null {
  const { key, code, shiftKey, altKey } = event;
  const ctrl = event.ctrlKey || event.metaKey;
  if (ctrl && key === 'Tab') return hasTabs ? (shiftKey ? 'previous' : 'next') : null;
  if (!overChart || altKey) return null;
  // A Latin letter is what it says, wherever its key lies; in other scripts a key is what its place says.
  if (ctrl) return (/^[a-z]$/i.test(key) ? key.toLowerCase() === 'w' : code === 'KeyW') ? 'close' : null;
  return !event.defaultPrevented && /^[a-z\d\u0400-\u04FF]$/i.test(key) ? 'search' : null;
}
