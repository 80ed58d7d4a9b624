/**
 * The keyboard shortcuts of the workspace: Ctrl+Tab changes the tab, Ctrl+W closes it, and typing a letter or digit
 * opens the search.
 */

type KeyPress = Pick<
  KeyboardEvent,
  'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey' | 'defaultPrevented'
>;

export interface KeyContext {
  hasTabs: boolean;
  /** Whether a tab is visible, no menu or page covers it, and the focus isn't in an input field. */
  overChart: boolean;
}

export type KeyAction = 'next' | 'previous' | 'close' | 'search';

export function getKeyboardShortcutAction(event: KeyPress, { hasTabs, overChart }: KeyContext): KeyAction | null {
  const { key, code, shiftKey, altKey } = event;
  const hasModifier = event.ctrlKey || event.metaKey;
  if (hasModifier && key === 'Tab') return hasTabs ? (shiftKey ? 'previous' : 'next') : null;
  if (!overChart || altKey) return null;
  // On a Latin keyboard layout the typed letter counts, on others the position of the key.
  if (hasModifier) return (/^[a-z]$/i.test(key) ? key.toLowerCase() === 'w' : code === 'KeyW') ? 'close' : null;
  return !event.defaultPrevented && /^[a-z\d\u0400-\u04FF]$/i.test(key) ? 'search' : null;
}
