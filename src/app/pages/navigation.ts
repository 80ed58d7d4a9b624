/** Shows pages. All changes of the page go through this file. */
import { preserveFocus } from '../../foundation/ui/focus';
import { T } from '../../foundation/i18n';
import { emit } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { runOrLogError } from '../run-or-log-error';
import { state } from '../state';
import { views } from '../views';
import { isWideScreen } from '../wide';
import { canOpenPage } from './feature-access';
import { PAGES_WITHOUT_TAB_BAR, getPageHeadingPhrases, getParentPageId, getTopLevelPage } from './pages';
import { isMainTabVisible } from './tabs';
import { fitMarkedTexts, fitTexts } from '../../foundation/ui/fit-text';
import { renderAfterPointerUp } from '../../foundation/ui/after-pointer-up';
import { $, setText, $$ } from '../../foundation/ui/elements';
import { slowThemesDuringNavigation } from '../../foundation/ui/motion/frames';
import { prefersReducedMotion } from '../../foundation/ui/motion/reduced-motion';

export interface NavigationOptions {
  /** Whether the URL stays unchanged. */
  noHash?: boolean;
  /** The side from which the page slides in: 1 is the right, −1 the left. Without it, the page appears at once. */
  dir?: 1 | -1;
}

/** The header has a background while the page is scrolled down by more than this, in px. */
const HEADER_BACKGROUND_FROM = 4;

/** Whether the current page was drawn for a wide screen. */
let isDrawnWide: boolean | null = null;
let lastSlideId = 0;

/** Returns the id of the given page if the page is available now, otherwise the id of the overview. */
function getAvailablePage(id: string): string {
  return views[id] && isMainTabVisible(id) && canOpenPage(id) ? id : 'overview';
}

function resetPosition(host: HTMLElement): void {
  host.style.transform = '';
  host.style.opacity = '';
}

/**
 * Lets a page slide in from the side. If the app is hidden meanwhile, the browser draws no frames, so a timer moves the
 * page into place.
 */
function slideIn(host: HTMLElement, dir: 1 | -1): void {
  const slide = ++lastSlideId;
  host.classList.remove('snap');
  host.style.transform = `translateX(${dir * 30}%)`;
  host.style.opacity = '0.3';
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      if (slide !== lastSlideId) return;
      host.classList.add('snap');
      resetPosition(host);
    }),
  );
  setTimeout(() => {
    if (slide !== lastSlideId) return;
    lastSlideId++;
    host.classList.remove('snap');
    // If the user has started a swipe in the meantime, the page follows the finger and isn't moved.
    if (!host.classList.contains('swiping')) resetPosition(host);
  }, 260);
}

/** Replaces the page's element, which removes the event handlers of the previous page. */
function replaceHost(id: string): HTMLElement | null {
  const old = $('#view');
  if (!old) return null;
  const host = old.cloneNode(false) as HTMLElement;
  host.classList.remove('swiping', 'snap');
  host.dataset['view'] = id;
  resetPosition(host);
  old.replaceWith(host);
  return host;
}

function highlightNavigation(id: string): void {
  const top = getTopLevelPage(id);
  for (const button of $$('#app [data-nav]')) {
    const on = button.dataset['nav'] === id || button.dataset['nav'] === top;
    button.classList.toggle('active', on);
    if (on) button.setAttribute('aria-current', 'page');
    else button.removeAttribute('aria-current');
  }
}

/** Shrinks the texts of the header and the tab bar until they fit. */
export function shrinkHeaderTextsToFit(): void {
  requestAnimationFrame(() =>
    fitTexts([
      { el: $('#top-title'), min: 13 },
      { el: $('#top-sub'), min: 9.5 },
      { el: $('.tabbar'), min: 9 },
    ]),
  );
}

function writeHeader(id: string): void {
  const [title, subtitle] = getPageHeadingPhrases(id);
  const heading = $('#top-title');
  if (heading) heading.dataset['v'] = id;
  setText(heading, T(title));
  setText($('#top-sub'), T(subtitle));
  shrinkHeaderTextsToFit();
}

function showPage(pageId: string, { noHash = false, dir }: NavigationOptions, scrollTop: number): void {
  const id = getAvailablePage(pageId);
  slowThemesDuringNavigation();
  const previousPage = state.view === null ? null : views[state.view];
  runOrLogError('destroy', () => previousPage?.destroy());
  state.view = id;
  isDrawnWide = isWideScreen();

  const app = $('#app');
  app?.classList.toggle('env-voice', PAGES_WITHOUT_TAB_BAR.includes(id));
  app?.classList.toggle('env-sub', getParentPageId(id) !== null);
  for (const theme of [QZ.spb, QZ.fb]) runOrLogError('theme', () => theme?.onView?.(id));
  if (state.ORDER.includes(id)) state.lastMain = id;
  highlightNavigation(id);

  const host = replaceHost(id);
  writeHeader(id);
  if (host) runOrLogError('render', () => views[id]?.render(host));
  if (host && scrollTop > 0) host.scrollTop = scrollTop;
  app?.classList.toggle('scrolled', scrollTop > HEADER_BACKGROUND_FROM);
  if (host && dir && !prefersReducedMotion()) slideIn(host, dir);
  if (!noHash && location.hash !== `#${id}`) history.replaceState(history.state, '', `#${id}`);
  if (host) requestAnimationFrame(() => fitMarkedTexts(host));
}

/** Shows a page, scrolled to its top. If the page isn't available, shows the overview. */
export function goToPage(pageId: string, options: NavigationOptions = {}): void {
  showPage(pageId, options, 0);
  emit('page:shown');
}

let frameToDraw: (() => void) | undefined;

function redrawNow(): void {
  const frame = frameToDraw;
  frameToDraw = undefined;
  const top = $('#view')?.scrollTop ?? 0;
  const focusAgain = preserveFocus('#app');
  frame?.();
  if (state.view !== null) showPage(state.view, { noHash: true }, top);
  focusAgain();
}

/**
 * Redraws the page, and keeps the scroll position and the focus. While a finger or a mouse button is held down, this
 * waits for the release, but at most about 1.5 seconds. `redrawFrameFirst` redraws what surrounds the page, such as the
 * header and the navigation.
 */
export function redrawPage(redrawFrameFirst?: () => void): void {
  frameToDraw = redrawFrameFirst ?? frameToDraw;
  renderAfterPointerUp(redrawNow);
}

export function updateHeaderOnScroll(app: HTMLElement): void {
  app.addEventListener(
    'scroll',
    ({ target }) => {
      if (target instanceof Element && target.id === 'view')
        app.classList.toggle('scrolled', target.scrollTop > HEADER_BACKGROUND_FROM);
    },
    { capture: true, passive: true },
  );
}

export function redrawCurrentPage(): void {
  redrawPage();
}

export function updatePageAfterDiaryChange(): void {
  const { view: id, live } = state;
  let followed = false;
  if (id !== null && live && getAvailablePage(id) === id) {
    runOrLogError('follow', () => {
      followed = views[id]?.follow?.(live) ?? false;
    });
  }
  if (!followed) redrawCurrentPage();
}

/**
 * Redraws the page after a resize if the window has become wide or narrow, because wide windows show tables instead of
 * lists. Otherwise only fits the texts again.
 */
export function updatePageAfterResize(): void {
  if (isDrawnWide !== null && isDrawnWide !== isWideScreen() && state.view !== null) {
    redrawCurrentPage();
    return;
  }
  shrinkHeaderTextsToFit();
  const host = $('#view');
  if (host) fitMarkedTexts(host);
}
