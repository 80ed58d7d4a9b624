/**
 * Makes the browser's Back button work like the native host's. The page adds a history entry for every step that can be
 * taken back, so that the app handles Back before the browser does. Back leaves the app when no such step remains.
 */
import { on } from '../../foundation/bus';
import { arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { state } from '../state';
import { goBack, countRemainingBackSteps } from './back';

/**
 * The key under which the app stores its data in a history entry: the entry's position among the app's entries, and
 * whether the app was the first page of the browser tab.
 */
const ENTRY_KEY = 'qz-back';

let position = 0;
let hasStartedTab = false;

function writeHistoryEntry(how: 'pushState' | 'replaceState', place: number): void {
  position = place;
  history[how]({ ...history.state, [ENTRY_KEY]: [place, hasStartedTab] }, '');
}

/**
 * Adds an entry to the browser's history if the user can go back more steps in the app than the history has entries.
 * Only one entry is added at a time, because browsers skip entries that were added without a user's action.
 */
function addMissingEntry(): void {
  if (countRemainingBackSteps() > position) writeHistoryEntry('pushState', position + 1);
}

function leaveApp(): void {
  // If the app was the tab's first page, there is no page before it. The app then goes to its own first history entry,
  // and the next press of Back closes the tab or has no effect.
  const entries = hasStartedTab ? position : position + 1;
  if (entries > 0) history.go(-entries);
}

function handlePopState({ state: entry }: PopStateEvent): void {
  const [place] = arrayOrEmpty(recordOrEmpty(entry)[ENTRY_KEY]);
  if (typeof place !== 'number') {
    // The app didn't create this history entry: the user has changed the part of the address after the “#”.
    writeHistoryEntry('replaceState', position + 1);
    return;
  }
  const back = place < position;
  position = place;
  // The browser has restored the address that belongs to this history entry. The app still shows the same page, so the
  // address is set to that page again.
  if (state.view !== null) history.replaceState(history.state, '', `#${state.view}`);
  if (!back) return;
  if (goBack()) addMissingEntry();
  else leaveApp();
}

export function addBrowserBackHandler(): void {
  const [place, first] = arrayOrEmpty(recordOrEmpty(history.state)[ENTRY_KEY]);
  hasStartedTab = typeof first === 'boolean' ? first : history.length === 1;
  writeHistoryEntry('replaceState', typeof place === 'number' ? place : 0);
  addEventListener('popstate', handlePopState);
  // The click listeners below miss layers that open some time after a click, and pages that the user opens with a
  // swipe.
  new MutationObserver(addMissingEntry).observe(document.body, { childList: true });
  on('page:shown', addMissingEntry);
  for (const press of ['click', 'keyup']) addEventListener(press, () => setTimeout(addMissingEntry));
}
