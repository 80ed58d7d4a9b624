/**
 * Makes the browser's Back button work like the native host's. The page adds a history entry for every step that can be
 * taken back, so that each press reaches the app first. The app is left when nothing is open.
 */
import { QZ } from '../../foundation/qz';
import { arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { state } from '../state';
import { onBack, countBackSteps } from './back';

/**
 * The key in the state of a history entry. Its value is the entry's position among the app's own, and whether the tab
 * was opened with the app.
 */
const PLACE = 'qz-back';

let at = 0;
let startedTab = false;

function write(how: 'pushState' | 'replaceState', place: number): void {
  at = place;
  history[how]({ ...history.state, [PLACE]: [place, startedTab] }, '');
}

/** Adds one history entry for each press, because browsers skip entries that were added without one. */
function keepUp(): void {
  if (countBackSteps() > at) write('pushState', at + 1);
}

function leave(): void {
  // Before a tab's first entry there is nothing, so the next press closes the tab or has no effect.
  const entries = startedTab ? at : at + 1;
  if (entries > 0) history.go(-entries);
}

function stepped({ state: entry }: PopStateEvent): void {
  const [place] = arrayOrEmpty(recordOrEmpty(entry)[PLACE]);
  if (typeof place !== 'number') {
    // The history entry isn't the app's own: the user has typed an address.
    write('replaceState', at + 1);
    return;
  }
  const back = place < at;
  at = place;
  // Each history entry has the address of its time, while the page hasn't changed yet.
  if (state.view !== null) history.replaceState(history.state, '', `#${state.view}`);
  if (!back) return;
  if (onBack()) keepUp();
  else leave();
}

export function handleBrowserBack(): void {
  const [place, first] = arrayOrEmpty(recordOrEmpty(history.state)[PLACE]);
  startedTab = typeof first === 'boolean' ? first : history.length === 1;
  write('replaceState', typeof place === 'number' ? place : 0);
  addEventListener('popstate', stepped);
  // Some layers open a while after the click, and a swipe isn't a click.
  new MutationObserver(keepUp).observe(document.body, { childList: true });
  QZ.on('page:shown', keepUp);
  for (const press of ['click', 'keyup']) addEventListener(press, () => setTimeout(keepUp));
}
