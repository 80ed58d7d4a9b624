import { native } from '../native';

let asked = false;

/**
 * Asks the browser not to delete the diary when the device runs short of space. Must not be called before there is a
 * diary, because some browsers ask the user for permission.
 */
export function requestPersistentStorage(): void {
  if (asked || native.available) return;
  asked = true;
  globalThis.navigator?.storage?.persist?.().catch(() => {});
}
