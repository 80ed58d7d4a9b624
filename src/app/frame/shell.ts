/** Draws what surrounds every page, such as the header and the tab bar, and handles clicks there. */
import { setInnerHtml } from '../../foundation/text/markup';
import { QZ } from '../../foundation/qz';
import { runOrLogError } from '../run-or-log-error';
import { go, updateHeaderOnScroll } from '../pages/navigation';
import { openPage } from '../pages/open-page';
import { parentView } from '../pages/pages';
import { addSwipeNavigation } from '../pages/swipe';
import { tabs } from '../pages/tabs';
import { quoteList } from '../quotes/quote-list';
import { quoteSheet } from '../quotes/quote-sheet';
import { updateSideBarQuotes } from '../quotes/side-bar-quotes';
import { state } from '../state';
import { wide } from '../wide';
import { updateBell } from './bell';
import { renderAppFrame } from './app-frame-markup';
import { openSideMenu } from './side-menu';
import { getConfiguredServerStatusText, statusText, updateStatus } from './status';
import './shell.css';
import { $, haptic } from '../../foundation/ui/elements';
import { toast } from '../../foundation/ui/toasts';

let hostWithHandlers: Element | null = null;

function handlePageClick(id: string): void {
  haptic();
  openPage(id);
}

function openQuote(key: string): void {
  const item = quoteList().find(({ src, sym }) => `${src}|${sym}` === key);
  if (!item) return;
  haptic();
  quoteSheet(item);
}

function goToParentPage(): void {
  haptic();
  go(parentView(state.view ?? '') ?? state.lastMain, { dir: -1 });
}

function showStatus(): void {
  toast([...statusText(), getConfiguredServerStatusText()].filter(Boolean).join(' · '));
}

/**
 * Handles the clicks on navigation buttons, the quotes in the side bar and the header. One listener serves them all, so
 * buttons that are drawn again need none of their own.
 */
function handleClick(event: Event): void {
  const clicked = event.target;
  if (!(clicked instanceof Element)) return;
  const findClicked = (selector: string): HTMLElement | null => clicked.closest<HTMLElement>(selector);
  const page = findClicked('[data-nav]')?.dataset['nav'];
  const quote = findClicked('#side-quotes [data-quote]')?.dataset['quote'];
  if (page) handlePageClick(page);
  else if (quote) openQuote(quote);
  else if (findClicked('#env-back')) goToParentPage();
  else if (findClicked('#menu-btn, #side-menu-btn')) openSideMenu();
  else if (findClicked('#brand') && !wide()) showStatus();
}

/** Draws the frame around the page, with the current tabs and language. */
export function renderShell(): void {
  const host = $('#app');
  if (!host) return;
  const shown = tabs();
  state.ORDER = shown.map(([id]) => id);
  setInnerHtml(host, renderAppFrame(shown));
  if (hostWithHandlers !== host) {
    hostWithHandlers = host;
    host.addEventListener('click', handleClick);
    updateHeaderOnScroll(host);
    addSwipeNavigation(host);
  }
  updateStatus();
  updateSideBarQuotes();
  updateBell();
  QZ.update?.mark();
  runOrLogError('workspace', () => QZ.term?.mount());
}
