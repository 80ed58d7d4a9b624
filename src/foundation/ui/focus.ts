/**
 * Manages the keyboard focus while a dialog is open, after it closes, and when a part of the page is rendered again.
 */

const FOCUSABLE = 'a[href], button, input, select, textarea, summary, iframe, [contenteditable], [tabindex]';

function isFocusable(element: HTMLElement): boolean {
  return element.tabIndex >= 0 && !element.matches(':disabled') && element.getClientRects().length > 0;
}

/** Focuses the dialog itself, so that a screen reader reads its title and a phone doesn't open its keyboard. */
export function focusDialog(dialog: HTMLElement): void {
  dialog.focus({ preventScroll: true });
}

/** Focuses a field of a newly opened sheet, unless the user is already typing in another one. */
export function focusUnlessTyping(field: HTMLElement | null): void {
  if (!document.activeElement?.matches('input, textarea')) field?.focus({ preventScroll: true });
}

/** Makes a long text without controls focusable, because it couldn't be scrolled with the keyboard otherwise. */
export function makeKeyboardScrollable(element: HTMLElement): void {
  if (element.scrollHeight > element.clientHeight && !element.querySelector(FOCUSABLE)) element.tabIndex = 0;
}

/** The topmost sheet, or the page if none is open. */
function getFrontElement(): HTMLElement | null {
  return [...document.querySelectorAll<HTMLElement>('main, .sheet:not([inert])')].at(-1) ?? null;
}

/**
 * Returns the focus to `opener` when a dialog closes, unless another element has the focus by now. If `opener` was
 * removed, for example with a deleted row, the topmost sheet or the page gets the focus.
 */
export function restoreFocus(dialog: Element, opener: Element | null): void {
  const now = document.activeElement;
  if (now && now !== document.body && !dialog.contains(now)) return;
  if (!(opener instanceof HTMLElement)) return;
  const place = opener.isConnected ? opener : getFrontElement();
  if (place && place !== opener) place.tabIndex = -1;
  place?.focus({ preventScroll: true });
}

/** Handles the Tab key in a dialog, so that the focus never leaves the dialog. */
export function trapFocus(dialog: HTMLElement, event: KeyboardEvent): void {
  const focusable = [...dialog.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(isFocusable);
  const first = focusable[0];
  const last = focusable.at(-1);
  if (!first || !last) {
    event.preventDefault();
    focusDialog(dialog);
    return;
  }
  const now = document.activeElement;
  const outside = !dialog.contains(now) || now === dialog;
  const edge = event.shiftKey ? first : last;
  if (!outside && now !== edge) return;
  event.preventDefault();
  (event.shiftKey ? last : first).focus();
}

/**
 * Preserves the focus while an area is rendered again. Call this function before the rendering, and the function that
 * it returns afterwards. If the focused element was replaced, the element of the same type at the same position gets
 * the focus.
 */
export function preserveFocus(areaSelector: string): () => void {
  const focusable = (): HTMLElement[] => [
    ...document.querySelectorAll<HTMLElement>(`${areaSelector} :is(${FOCUSABLE})`),
  ];
  const before = document.activeElement;
  const at = before && before !== document.body ? focusable().findIndex((stop) => stop === before) : -1;
  return () => {
    if (!before || at < 0) return;
    // Nothing has to be done if the element is still on the page and the focus wasn't lost. An element that was moved
    // into the new markup has lost the focus and gets it back below.
    if (before.isConnected && document.activeElement !== document.body) return;
    const now = before.isConnected && before instanceof HTMLElement ? before : focusable()[at];
    if (now?.tagName !== before.tagName) return;
    now.focus({ preventScroll: true });
    if (before instanceof HTMLInputElement && now instanceof HTMLInputElement && before.selectionStart !== null) {
      now.setSelectionRange(before.selectionStart, before.selectionEnd);
    }
  };
}
