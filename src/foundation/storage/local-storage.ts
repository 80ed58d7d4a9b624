/**
 * Small texts that belong to this device, in local storage. When the storage is missing, blocked or full, a text lasts
 * as long as the page.
 */
const thisRun = new Map<string, string>();

export function getLocalItem(key: string): string | null {
  try {
    return thisRun.get(key) ?? globalThis.localStorage?.getItem(key) ?? null;
  } catch {
    return null;
  }
}

/** Returns whether the text was stored. */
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
    // If local storage can't be accessed, nothing was stored there.
  }
}
