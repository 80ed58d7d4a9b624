/** Shows the result of a replay after the page was reloaded, because the reload ended the replay. */
import { attempt } from '../../app/attempt';
import { state } from '../../app/state';

/** The result is in the session storage, so only this browser tab has it, and only until it is shown. */
const KEY = 'qz-sim-result';

export function saveResultForReload(text: string): void {
  attempt('replay', () => sessionStorage.setItem(KEY, text));
}

export function showResultAfterReload(): void {
  attempt('replay', () => {
    state.firstRunToast ??= sessionStorage.getItem(KEY);
    sessionStorage.removeItem(KEY);
    // If the browser restores the page from its back-forward cache, the replay continues and has no final result yet.
    addEventListener('pageshow', () => sessionStorage.removeItem(KEY));
  });
}
