import { native } from '../native';

let asked = false;

/** Else a browser that runs short of room may delete the diary. Some ask the person, so not before there is one. */
export function requestPersistentStorage(): void {
  if (asked || native.available) return;
  asked = true;
  globalThis.navigator?.storage?.persist?.().catch(() => {});
}
