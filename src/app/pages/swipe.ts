/** In a narrow window, a swipe leads to the neighbouring tab, or back from a page that isn't a main tab. */
import { state } from '../state';
import { isWideScreen } from '../wide';
import { goToPage } from './navigation';
import { isSwipeComplete, type SwipeDirection, detectSwipeAxis, findSwipeDestination } from './swipe-rules';
import { isSheetOpen } from '../../foundation/ui/sheets/stack';
import { vibrate, $ } from '../../foundation/ui/elements';

interface Swipe {
  finger: number;
  x: number;
  y: number;
  start: number;
  dx: number;
  horizontal: boolean;
  /** Aborting this controller removes the touch listeners of the swipe. */
  stop: AbortController;
}

/**
 * A touch that begins in one of these elements doesn't change the page, because most of them handle touches themselves.
 */
const IGNORED_ELEMENTS =
  '.chart, input, textarea, select, .drag-handle, .no-swipe, .chips:not(.fill), .tv-tf, .tv-bar, .tbl, .search-results';

let swipe: Swipe | null = null;

function getTargetPage(dir: SwipeDirection): string | null {
  return findSwipeDestination({ view: state.view, lastMain: state.lastMain, order: state.ORDER }, dir);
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
function getPageElement(): HTMLElement | null {
  return $('#view');
}

function movePage(transform: string, opacity: string): void {
  const host = getPageElement();
  if (host) Object.assign(host.style, { transform, opacity });
}

function moveBack(): void {
  const host = getPageElement();
  host?.classList.add('snap');
  movePage('', '');
  setTimeout(() => {
    host?.classList.remove('snap');
    if (!swipe) hideDots();
  }, 240);
}

function leavePage(dir: SwipeDirection, to: string): void {
  getPageElement()?.classList.add('snap');
  movePage(`translateX(${-dir * 0.6 * innerWidth}px)`, '0');
  setTimeout(() => {
    vibrate();
    goToPage(to, { dir });
    showDots(state.view);
    setTimeout(() => {
      if (!swipe) hideDots();
    }, 700);
  }, 170);
}

/** Cancels a running swipe and moves the page back into place. */
export function cancelSwipe(): void {
  if (!swipe) return;
  swipe.stop.abort();
  swipe = null;
  const host = getPageElement();
  host?.classList.remove('swiping');
  if (host?.style.transform || host?.style.opacity) moveBack();
  else hideDots();
}

function scrollsSideways(from: Element, host: Element): boolean {
  for (let at: Element | null = from; at && at !== host; at = at.parentElement) {
    if (at.scrollWidth > at.clientWidth + 2 && /auto|scroll/.test(getComputedStyle(at).overflowX)) return true;
  }
  return false;
}

/** Moves the page with the finger. If there is no page in that direction, it moves only a little. */
function followFinger({ dx }: Swipe): void {
  const shift = getTargetPage(dx < 0 ? 1 : -1) ? dx : dx * 0.25;
  getPageElement()?.classList.add('swiping');
  movePage(`translateX(${shift}px)`, String(1 - Math.min(0.5, (Math.abs(shift) / innerWidth) * 0.8)));
  showDots(state.view);
}

function fingerOf(event: TouchEvent, id: number): Touch | undefined {
  return [...event.changedTouches].find((touch) => touch.identifier === id);
}

function handleMove(event: TouchEvent): void {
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
  followFinger(swipe);
}

function handleEnd(event: TouchEvent): void {
  if (!swipe || !fingerOf(event, swipe.finger)) return;
  const { dx, start, horizontal, stop } = swipe;
  stop.abort();
  swipe = null;
  if (!horizontal) return;
  getPageElement()?.classList.remove('swiping');
  const dir = dx < 0 ? 1 : -1;
  const to = isSwipeComplete(dx, performance.now() - start, innerWidth) ? getTargetPage(dir) : null;
  if (to) leavePage(dir, to);
  else moveBack();
}

function handleStart(event: TouchEvent): void {
  if (swipe) {
    cancelSwipe();
    return;
  }
  const host = getPageElement();
  const touched = event.target;
  const [finger] = event.touches;
  if (!host || !finger || event.touches.length > 1 || !(touched instanceof Element) || !host.contains(touched)) return;
  if (
    isWideScreen() ||
    isSheetOpen() ||
    state.overlay ||
    touched.closest(IGNORED_ELEMENTS) ||
    scrollsSideways(touched, host)
  )
    return;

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
  touched.addEventListener('touchmove', handleMove as EventListener, { passive: false, signal });
  touched.addEventListener('touchend', handleEnd as EventListener, { signal });
  touched.addEventListener('touchcancel', handleEnd as EventListener, { signal });
}

export function addSwipeNavigation(app: HTMLElement): void {
  app.addEventListener('touchstart', handleStart, { passive: true });
  addEventListener('blur', cancelSwipe);
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) cancelSwipe();
  });
}
