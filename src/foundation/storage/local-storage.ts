/**
 * Texts that couldn't be written to local storage, because it is missing, blocked or full. They are available until the
 * page closes.
 */
const unstoredTexts = new Map<string, string>();

export function getLocalItem(key: string): string | null {
  try {
    return unstoredTexts.get(key) ?? globalThis.localStorage?.getItem(key) ?? null;
  } catch {
    return null;
  }
}

/** Returns whether the text was stored. If not, it is available until the page closes. */
export function setLocalItem(key: string, text: string): boolean {
  unstoredTexts.set(key, text);
  try {
    globalThis.localStorage.setItem(key, text);
    unstoredTexts.delete(key);
    return true;
  } catch {
    return false;
  }
}

export function removeLocalItem(key: string): void {
  unstoredTexts.delete(key);
  try {
    globalThis.localStorage?.removeItem(key);
  } catch {
    // If local storage can't be accessed, nothing was stored there.
  }
}
