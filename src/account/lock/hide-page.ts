import { $, $$ } from '../../foundation/ui/elements';

/**
 * This module hides the page while the lock screen is shown. The hidden page can't be used with a pointer, a keyboard
 * or a screen reader, and its text can't be printed or searched.
 */

const VISIBLE_SELECTOR = '.lock-screen, .over-lock';
const HIDDEN_CLASS = 'under-lock';
/**
 * The keys that a sheet above the lock screen handles itself. The lock screen ignores them while such a sheet is open.
 */
const SHEET_KEYS = new Set(['Enter', 'Escape', 'Tab']);

/**
 * Called with each key that is pressed while the page is hidden, except for `SHEET_KEYS` while a sheet is open above
 * the lock screen. Null while the page is visible.
 */
let keyHandler: ((event: KeyboardEvent) => void) | null = null;

function interceptEvent(event: Event): void {
  if (!keyHandler) return;
  if (event instanceof KeyboardEvent && event.type === 'keydown') {
    if (SHEET_KEYS.has(event.key) && $('.sheet.over-lock:not([inert])')) return;
    keyHandler(event);
  }
  event.stopImmediatePropagation();
}

// These listeners are registered when the app starts, so that they run before all keyboard shortcuts of the page.
for (const type of ['keydown', 'paste']) globalThis.addEventListener?.(type, interceptEvent, true);

/** Hides the page and everything that is added to it later. Returns a function that shows the page again. */
export function hidePageBehindLockScreen(onKeyDown: (event: KeyboardEvent) => void): () => void {
  /**
   * Elements that this function has made inert. Only they are reactivated later, so elements that a sheet had made
   * inert before stay inert.
   */
  const madeInert: HTMLElement[] = [];
  const hideAll = (): void => {
    for (const element of document.body.children) {
      if (!(element instanceof HTMLElement) || element.matches(VISIBLE_SELECTOR)) continue;
      element.classList.add(HIDDEN_CLASS);
      if (element.inert) continue;
      element.inert = true;
      madeInert.push(element);
    }
  };
  const watcher = new MutationObserver(hideAll);
  watcher.observe(document.body, { childList: true });
  hideAll();
  keyHandler = onKeyDown;
  return () => {
    keyHandler = null;
    watcher.disconnect();
    for (const element of madeInert) element.inert = false;
    for (const element of $$(`.${HIDDEN_CLASS}`)) element.classList.remove(HIDDEN_CLASS);
  };
}
