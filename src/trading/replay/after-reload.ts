/** Shows the result of a replay after the page was reloaded, because the reload ended the replay. */
import { runOrLogError } from '../../app/run-or-log-error';
import { state } from '../../app/state';

/**
 * The key of the replay's result in the session storage. Only this browser tab can read the result, which is deleted
 * when the page has loaded again.
 */
const STORAGE_KEY = 'qz-sim-result';

export function saveReplayResultForReload(text: string): void {
  runOrLogError('replay', () => sessionStorage.setItem(STORAGE_KEY, text));
}

export function showReplayResultAfterReload(): void {
  runOrLogError('replay', () => {
    state.firstRunToast ??= sessionStorage.getItem(STORAGE_KEY);
    sessionStorage.removeItem(STORAGE_KEY);
    // If the browser restores the page from its back-forward cache, the replay continues, so the stored result isn't
    // final and is removed.
    addEventListener('pageshow', () => sessionStorage.removeItem(STORAGE_KEY));
  });
}
