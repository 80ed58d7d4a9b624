/** On a phone, a swipe leads to the neighbouring tab, or back from a subpage. */
import { state } from '../state';
import { wide } from '../wide';
import { go } from './navigation';
import { isSwipeComplete, type SwipeDirection, detectSwipeAxis, findAdjacentPage } from './swipe-rules';
import { sheetOpen } from '../../foundation/ui/sheets/stack';
import { haptic, $ } from '../../foundation/ui/elements';

interface Swipe {
  finger: number;
  x: number;
  y: number;
  start: number;
  dx: number;
  horizontal: boolean;
  /** Removes the touch listeners. */
  stop: AbortController;
}

/** Elements that handle touches themselves. */
const OWN =
  '.chart, input, textarea, select, .drag-handle, .no-swipe, .chips:not(.fill), .tv-tf, .tv-bar, .tbl, .search-results';

let swipe: Swipe | null = null;

function target(dir: SwipeDirection): string | null {
  return findAdjacentPage({ view: state.view, lastMain: state.lastMain, order: state.ORDER }, dir);
}

function showDots(view: string | null): void {
  const row = $('#swipe-dots');
  row?.classList.add('show');
  const on = view === null ? -1 : state.ORDER.indexOf(view);
  for (const [i, dot] of [...(row?.children ?? [])].entries()) dot.classList.toggle('on', i === on);
}

function hideDots(): void {
  $('#swipe-dots')?.classList.remove('show');
}

/** The page's current element. It may be replaced while the finger is down. */
function page(): HTMLElement | null {
  return $('#view');
}

function place(transform: string, opacity: string): void {
  const host = page();
  if (host) Object.assign(host.style, { transform, opacity });
}

function glideBack(): void {
  const host = page();
  host?.classList.add('snap');
  place('', '');
  setTimeout(() => {
    host?.classList.remove('snap');
    if (!swipe) hideDots();
  }, 240);
}

function flyOut(dir: SwipeDirection, to: string): void {
  page()?.classList.add('snap');
  place(`translateX(${-dir * 0.6 * innerWidth}px)`, '0');
  setTimeout(() => {
    haptic();
    go(to, { dir });
    showDots(state.view);
    setTimeout(() => {
      if (!swipe) hideDots();
    }, 700);
  }, 170);
}

/** Cancels a running swipe and moves the page back into place. */
export function swipeReset(): void {
  if (!swipe) return;
  swipe.stop.abort();
  swipe = null;
  const host = page();
  host?.classList.remove('swiping');
  if (host?.style.transform || host?.style.opacity) glideBack();
  else hideDots();
}

function scrollsSideways(from: Element, host: Element): boolean {
  for (let at: Element | null = from; at && at !== host; at = at.parentElement) {
    if (at.scrollWidth > at.clientWidth + 2 && /auto|scroll/.test(getComputedStyle(at).overflowX)) return true;
  }
  return false;
}

/** Moves the page with the finger. If there is no page in that direction, it moves only a little. */
function follow({ dx }: Swipe): void {
  const shift = target(dx < 0 ? 1 : -1) ? dx : dx * 0.25;
  page()?.classList.add('swiping');
  place(`translateX(${shift}px)`, String(1 - Math.min(0.5, (Math.abs(shift) / innerWidth) * 0.8)));
  showDots(state.view);
}

function fingerOf(event: TouchEvent, id: number): Touch | undefined {
  return [...event.changedTouches].find((touch) => touch.identifier === id);
}

function move(event: TouchEvent): void {
  const finger = swipe && fingerOf(event, swipe.finger);
  if (!swipe || !finger) return;
  swipe.dx = finger.clientX - swipe.x;
  if (!swipe.horizontal) {
    const mode = detectSwipeAxis(swipe.dx, finger.clientY - swipe.y);
    if (mode === null) return;
    if (mode === 'vertical') {
      swipe.stop.abort();
      swipe = null;
      return;
    }
    swipe.horizontal = true;
  }
  if (event.cancelable) event.preventDefault();
  follow(swipe);
}

function lift(event: TouchEvent): void {
  if (!swipe || !fingerOf(event, swipe.finger)) return;
  const { dx, start, horizontal, stop } = swipe;
  stop.abort();
  swipe = null;
  if (!horizontal) return;
  page()?.classList.remove('swiping');
  const dir = dx < 0 ? 1 : -1;
  const to = isSwipeComplete(dx, performance.now() - start, innerWidth) ? target(dir) : null;
  if (to) flyOut(dir, to);
  else glideBack();
}

function begin(event: TouchEvent): void {
  if (swipe) {
    swipeReset();
    return;
  }
  const host = page();
  const touched = event.target;
  const [finger] = event.touches;
  if (!host || !finger || event.touches.length > 1 || !(touched instanceof Element) || !host.contains(touched)) return;
  if (wide() || sheetOpen() || state.overlay || touched.closest(OWN) || scrollsSideways(touched, host)) return;

  const stop = new AbortController();
  swipe = {
    stop,
    finger: finger.identifier,
    x: finger.clientX,
    y: finger.clientY,
    start: performance.now(),
    dx: 0,
    horizontal: false,
  };
  // The touched element gets the listeners, because it still receives the finger's events after an update has removed
  // it from the page.
  const { signal } = stop;
  touched.addEventListener('touchmove', move as EventListener, { passive: false, signal });
  touched.addEventListener('touchend', lift as EventListener, { signal });
  touched.addEventListener('touchcancel', lift as EventListener, { signal });
}

export function bindSwipe(app: HTMLElement): void {
  app.addEventListener('touchstart', begin, { passive: true });
  addEventListener('blur', swipeReset);
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) swipeReset();
  });
}
