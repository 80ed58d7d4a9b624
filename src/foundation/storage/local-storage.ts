/**
 * The page's own key-value storage, for small texts that belong to this device.
 * It may be missing, closed or full: then a text lives as long as the page.
 */
const thisRun = new Map<string, string>();

export function getLocalItem(key: string): string | null {
  try {
    return thisRun.get(key) ?? globalThis.localStorage?.getItem(key) ?? null;
  } catch {
    return null;
  }
}

/** Tells whether the text was stored. */
export function setLocalItem(key: string, text: string): boolean {
  thisRun.set(key, text);
  try {
    globalThis.localStorage.setItem(key, text);
    thisRun.delete(key);
    return true;
  } catch {
    return false;
  }
}

export function removeLocalItem(key: string): void {
  thisRun.delete(key);
  try {
    globalThis.localStorage?.removeItem(key);
  } catch {
    // Nothing was stored.
  }
}
