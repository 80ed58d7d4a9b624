/** A reload ends a replay before anybody could read its result: the page that comes after it tells that. */
import { attempt } from '../../app/attempt';
import { state } from '../../app/state';

/** In the browser's tab alone, and only until the next page has read it. */
const KEY = 'qz-sim-result';

export function saveResultForReload(text: string): void {
  attempt('replay', () => sessionStorage.setItem(KEY, text));
}

export function showResultAfterReload(): void {
  attempt('replay', () => {
    state.firstRunToast ??= sessionStorage.getItem(KEY);
    sessionStorage.removeItem(KEY);
    // A page that the browser had only put aside goes on with its replay.
    addEventListener('pageshow', () => sessionStorage.removeItem(KEY));
  });
}
