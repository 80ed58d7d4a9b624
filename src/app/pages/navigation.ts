/** Shows pages. All changes of the page go through this file. */
import { preserveFocus } from '../../foundation/ui/focus';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { attempt } from '../attempt';
import { state } from '../state';
import { views } from '../views';
import { wide } from '../wide';
import { featureOk } from './feature-access';
import { ENVS, getPageHeading, parentView, topOf } from './pages';
import { tabVisible } from './tabs';
import { fitAll, fitList } from '../../foundation/ui/fit-text';
import { afterPointerUp } from '../../foundation/ui/after-pointer-up';
import { $, setText, $$ } from '../../foundation/ui/elements';
import { navigated } from '../../foundation/ui/motion/frames';
import { prefersReducedMotion } from '../../foundation/ui/motion/reduced-motion';

export interface NavigationOptions {
  /** Whether the address stays unchanged. */
  noHash?: boolean;
  /** Whether the page slides in from the right (1) or from the left (−1). */
  dir?: 1 | -1;
}

/** From this scroll position on, in px, the header has a background. */
const SCROLLED = 4;

/** Whether the current page was drawn for a wide screen. */
let drawnWide: boolean | null = null;
let slides = 0;

/** The id itself if its page is available now, else the overview. */
function validView(id: string): string {
  return views[id] && tabVisible(id) && featureOk(id) ? id : 'overview';
}

function settle(host: HTMLElement): void {
  host.style.transform = '';
  host.style.opacity = '';
}

/** The timer also moves the page into place if the browser draws no frames, because the app has just been hidden. */
function slideIn(host: HTMLElement, dir: 1 | -1): void {
  const slide = ++slides;
  host.classList.remove('snap');
  host.style.transform = `translateX(${dir * 30}%)`;
  host.style.opacity = '0.3';
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      if (slide !== slides) return;
      host.classList.add('snap');
      settle(host);
    }),
  );
  setTimeout(() => {
    if (slide !== slides) return;
    slides++;
    host.classList.remove('snap');
    // A swipe may have begun meanwhile.
    if (!host.classList.contains('swiping')) settle(host);
  }, 260);
}

/** Replaces the page's element, which removes the event handlers of the previous page. */
function freshHost(id: string): HTMLElement | null {
  const old = $('#view');
  if (!old) return null;
  const host = old.cloneNode(false) as HTMLElement;
  host.classList.remove('swiping', 'snap');
  host.dataset['view'] = id;
  settle(host);
  old.replaceWith(host);
  return host;
}

function lightNavigation(id: string): void {
  const top = topOf(id);
  for (const button of $$('#app [data-nav]')) {
    const on = button.dataset['nav'] === id || button.dataset['nav'] === top;
    button.classList.toggle('active', on);
    if (on) button.setAttribute('aria-current', 'page');
    else button.removeAttribute('aria-current');
  }
}

/** Shrinks the texts of the header and the tab bar until they fit. */
export function fitHeader(): void {
  requestAnimationFrame(() =>
    fitList([
      { el: $('#top-title'), min: 13 },
      { el: $('#top-sub'), min: 9.5 },
      { el: $('.tabbar'), min: 9 },
    ]),
  );
}

function writeHeader(id: string): void {
  const [title, subtitle] = getPageHeading(id);
  const heading = $('#top-title');
  if (heading) heading.dataset['v'] = id;
  setText(heading, T(title));
  setText($('#top-sub'), T(subtitle));
  fitHeader();
}

function show(pageId: string, { noHash = false, dir }: NavigationOptions, scrollTop: number): void {
  const id = validView(pageId);
  navigated();
  const previousPage = state.view === null ? null : views[state.view];
  attempt('destroy', () => previousPage?.destroy());
  state.view = id;
  drawnWide = wide();

  const app = $('#app');
  app?.classList.toggle('env-voice', ENVS.includes(id));
  app?.classList.toggle('env-sub', parentView(id) !== null);
  for (const theme of [QZ.spb, QZ.fb]) attempt('theme', () => theme?.onView?.(id));
  if (state.ORDER.includes(id)) state.lastMain = id;
  lightNavigation(id);

  const host = freshHost(id);
  writeHeader(id);
  if (host) attempt('render', () => views[id]?.render(host));
  if (host && scrollTop > 0) host.scrollTop = scrollTop;
  app?.classList.toggle('scrolled', scrollTop > SCROLLED);
  if (host && dir && !prefersReducedMotion()) slideIn(host, dir);
  if (!noHash && location.hash !== `#${id}`) history.replaceState(history.state, '', `#${id}`);
  if (host) requestAnimationFrame(() => fitAll(host));
}

/** Shows a page from its top. */
export function go(pageId: string, options: NavigationOptions = {}): void {
  show(pageId, options, 0);
  QZ.emit('page:shown');
}

let frameToDraw: (() => void) | undefined;

function drawNow(): void {
  const frame = frameToDraw;
  frameToDraw = undefined;
  const top = $('#view')?.scrollTop ?? 0;
  const focusAgain = preserveFocus('#app');
  frame?.();
  if (state.view !== null) show(state.view, { noHash: true }, top);
  focusAgain();
}

/** Redraws the page, and first the frame if given. The scroll position and the focus stay. */
export function redrawPage(drawFrame?: () => void): void {
  frameToDraw = drawFrame ?? frameToDraw;
  afterPointerUp(drawNow);
}

export function trackPageScroll(app: HTMLElement): void {
  app.addEventListener(
    'scroll',
    ({ target }) => {
      if (target instanceof Element && target.id === 'view')
        app.classList.toggle('scrolled', target.scrollTop > SCROLLED);
    },
    { capture: true, passive: true },
  );
}

/** Redraws the current page. */
export function rerender(): void {
  redrawPage();
}

/** Updates the page after a change of the diary. */
export function updatePageAfterChange(): void {
  const { view: id, live } = state;
  let followed = false;
  if (id !== null && live && validView(id) === id) {
    attempt('follow', () => {
      followed = views[id]?.follow?.(live) ?? false;
    });
  }
  if (!followed) rerender();
}

/** Updates the page after a resize. Lists become tables or the reverse; otherwise only the texts are fitted again. */
export function updatePageAfterResize(): void {
  if (drawnWide !== null && drawnWide !== wide() && state.view !== null) {
    rerender();
    return;
  }
  fitHeader();
  const host = $('#view');
  if (host) fitAll(host);
}
