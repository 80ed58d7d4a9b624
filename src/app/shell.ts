/** Draws the frame, and answers its buttons. */
import { engine } from '../diary/engine';
import { T } from '../foundation/i18n';
import { put } from '../foundation/markup';
import { QZ } from '../foundation/qz';
import { ui } from '../foundation/ui';
import { updateBell } from './bell';
import { FEATURES } from './gates';
import { go, markScrolled } from './go';
import { openFeature } from './open-page';
import { parentView } from './pages';
import { quoteList } from './quote-list';
import { shellMarkup } from './shell-markup';
import { openMenu } from './side-menu';
import { updateSideQuotes } from './side-quotes';
import { state } from './state';
import { serverText, statusText, updateStatus } from './status';
import { bindSwipe } from './swipe';
import { tabs } from './tabs';
import { wide } from './wide';

/**
 * The host that already has the listeners. Drawing again replaces only its content, so binding the
 * same host twice would answer one click two times.
 */
let bound: Element | null = null;

function openPage(id: string): void {
  ui.haptic();
  QZ.term?.home();
  if (id in FEATURES) openFeature(id);
  else go(id);
}

/**
 * `key` is the source and the symbol joined by "|". It is looked up in the current list, so a
 * quote that has left the list since it was drawn is ignored.
 */
function openQuote(key: string): void {
  const item = quoteList().find(({ src, sym }) => `${src}|${sym}` === key);
  if (!item) return;
  ui.haptic();
  QZ.vc?.quoteSheet?.(item);
}

/**
 * A page without a parent leads back to the last main page.
 */
function goUp(): void {
  ui.haptic();
  go(parentView(state.view ?? '') ?? state.lastMain, { dir: -1 });
}

function sayStatus(): void {
  ui.toast([...statusText(), serverText()].filter(Boolean).join(' · '));
}

/** The first match from the clicked element upwards. */
function answer(event: Event): void {
  // The target of an event needn't be an element, and only elements have `closest`.
  const clicked = event.target;
  if (!(clicked instanceof Element)) return;
  const on = (selector: string): HTMLElement | null => clicked.closest<HTMLElement>(selector);
  const page = on('[data-nav]')?.dataset['nav'];
  const quote = on('#side-quotes [data-quote]')?.dataset['quote'];
  // The order decides when several selectors match: an element inside `[data-nav]` opens its page,
  // whatever else surrounds it.
  if (page) openPage(page);
  else if (quote) openQuote(quote);
  else if (on('#env-back')) goUp();
  else if (on('#menu-btn, #side-menu-btn')) openMenu();
  else if (on('#brand') && !wide()) sayStatus();
}

export function renderShell(): void {
  const host = ui.$('#app');
  if (!host) return;
  const shown = tabs();
  state.ORDER = shown.map(([id]) => id);
  put(host, shellMarkup(shown));
  if (bound !== host) {
    bound = host;
    host.addEventListener('click', answer);
    markScrolled(host);
    bindSwipe(host);
  }
  // From here on the steps look up elements in the frame, so they have to follow `put`, which has
  // just replaced its content.
  ui.text(ui.$('#pf-name'), T(engine.get()?.settings.portfolioName ?? ''));
  updateStatus();
  updateSideQuotes();
  updateBell();
  QZ.update?.mark();
  QZ.term?.mount();
}
