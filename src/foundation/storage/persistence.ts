import { native } from '../native';

let asked = false;

/**
 * Asks the browser not to delete the diary when it runs short of space. Some browsers ask the user, so this is called
 * only once there is a diary.
 */
export function requestPersistentStorage(): void {
  if (asked || native.available) return;
  asked = true;
  globalThis.navigator?.storage?.persist?.().catch(() => {});
}
