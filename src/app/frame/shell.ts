/** Draws what surrounds every page, such as the header and the tab bar, and handles clicks there. */
import { setInnerHtml } from '../../foundation/text/markup';
import { QZ } from '../../foundation/qz';
import { runOrLogError } from '../run-or-log-error';
import { goToPage, updateHeaderOnScroll } from '../pages/navigation';
import { openPage } from '../pages/open-page';
import { getParentPageId } from '../pages/pages';
import { addSwipeNavigation } from '../pages/swipe';
import { listVisibleTabs } from '../pages/tabs';
import { getQuoteList } from '../quotes/quote-list';
import { openQuoteChart } from '../quotes/quote-sheet';
import { updateSideBarQuotes } from '../quotes/side-bar-quotes';
import { state } from '../state';
import { isWideScreen } from '../wide';
import { updateBell } from './bell';
import { renderAppFrame } from './app-frame-markup';
import { openSideMenu } from './side-menu';
import { getConfiguredServerStatusText, getQuoteStatusTexts, updateQuoteStatus } from './status';
import './shell.css';
import { $, vibrate } from '../../foundation/ui/elements';
import { toast } from '../../foundation/ui/toasts';

let hostWithHandlers: Element | null = null;

function handlePageClick(id: string): void {
  vibrate();
  openPage(id);
}

function openQuote(key: string): void {
  const item = getQuoteList().find(({ src, sym }) => `${src}|${sym}` === key);
  if (!item) return;
  vibrate();
  openQuoteChart(item);
}

function goToParentPage(): void {
  vibrate();
  goToPage(getParentPageId(state.view ?? '') ?? state.lastMain, { dir: -1 });
}

function showStatus(): void {
  toast([...getQuoteStatusTexts(), getConfiguredServerStatusText()].filter(Boolean).join(' · '));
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
  else if (findClicked('#brand') && !isWideScreen()) showStatus();
}

/** Draws the frame around the page, with the current tabs and language. */
export function renderShell(): void {
  const host = $('#app');
  if (!host) return;
  const shown = listVisibleTabs();
  state.ORDER = shown.map(([id]) => id);
  setInnerHtml(host, renderAppFrame(shown));
  if (hostWithHandlers !== host) {
    hostWithHandlers = host;
    host.addEventListener('click', handleClick);
    updateHeaderOnScroll(host);
    addSwipeNavigation(host);
  }
  updateQuoteStatus();
  updateSideBarQuotes();
  updateBell();
  QZ.update?.mark();
  runOrLogError('workspace', () => QZ.term?.mount());
}
