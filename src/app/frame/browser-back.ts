/**
 * A browser's way back does what the host's back button does. For every step that can be taken back the page lays an
 * entry into the tab's history, so that a press comes here first. The app is left when nothing is open.
 */
import { QZ } from '../../foundation/qz';
import { arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { state } from '../state';
import { onBack, countBackSteps } from './back';

/** In the state of an entry: its place among the app's own, and whether the tab began with the app. */
const PLACE = 'qz-back';

let at = 0;
let startedTab = false;

function write(how: 'pushState' | 'replaceState', place: number): void {
  at = place;
  history[how]({ ...history.state, [PLACE]: [place, startedTab] }, '');
}

/** One entry after each press: browsers pass over those that came without any. */
function keepUp(): void {
  if (countBackSteps() > at) write('pushState', at + 1);
}

function leave(): void {
  // Before a tab's first entry there is nothing: the next press closes the tab or does nothing.
  const entries = startedTab ? at : at + 1;
  if (entries > 0) history.go(-entries);
}

function stepped({ state: entry }: PopStateEvent): void {
  const [place] = arrayOrEmpty(recordOrEmpty(entry)[PLACE]);
  if (typeof place !== 'number') {
    // An address that somebody wrote.
    write('replaceState', at + 1);
    return;
  }
  const back = place < at;
  at = place;
  // Each entry has the address of its time; the page is still the one that is shown.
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
  // Some come a while after the press, and a swipe is none.
  new MutationObserver(keepUp).observe(document.body, { childList: true });
  QZ.on('page:shown', keepUp);
  for (const press of ['click', 'keyup']) addEventListener(press, () => setTimeout(keepUp));
}
