import { $, $$ } from '../../foundation/ui/elements';

/**
 * Under the lock screen nothing can be reached, by a pointer, a key or a screen reader, and nothing is drawn: a printed
 * page or a search would else give the text away.
 */

const ABOVE = '.lock-screen, .over-lock';
const UNSEEN = 'under-lock';
/** What the lock's own sheets need of the page's handlers. */
const SHEET_KEYS = new Set(['Enter', 'Escape', 'Tab']);

/** Who gets the keys while the page is covered. */
let keyTaker: ((event: KeyboardEvent) => void) | null = null;

function guard(event: Event): void {
  if (!keyTaker) return;
  if (event instanceof KeyboardEvent && event.type === 'keydown') {
    if (SHEET_KEYS.has(event.key) && $('.sheet.over-lock:not([inert])')) return;
    keyTaker(event);
  }
  event.stopImmediatePropagation();
}

// From the first moment, so that no shortcut of a screen stands before it.
for (const type of ['keydown', 'paste']) globalThis.addEventListener?.(type, guard, true);

/** Also covers what is opened later. Answers what lifts the cover. */
export function hidePageUnderLock(onKey: (event: KeyboardEvent) => void): () => void {
  /** Those that a sheet hadn't made inert before. */
  const covered: HTMLElement[] = [];
  const coverAll = (): void => {
    for (const part of document.body.children) {
      if (!(part instanceof HTMLElement) || part.matches(ABOVE)) continue;
      part.classList.add(UNSEEN);
      if (part.inert) continue;
      part.inert = true;
      covered.push(part);
    }
  };
  const watcher = new MutationObserver(coverAll);
  watcher.observe(document.body, { childList: true });
  coverAll();
  keyTaker = onKey;
  return () => {
    keyTaker = null;
    watcher.disconnect();
    for (const part of covered) part.inert = false;
    for (const part of $$(`.${UNSEEN}`)) part.classList.remove(UNSEEN);
  };
}
