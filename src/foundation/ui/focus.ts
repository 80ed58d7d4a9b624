const FOCUSABLE = 'a[href], button, input, select, textarea, summary, iframe, [contenteditable], [tabindex]';

function takesFocus(element: HTMLElement): boolean {
  return element.tabIndex >= 0 && !element.matches(':disabled') && element.getClientRects().length > 0;
}

/** The dialog itself takes the focus, so that a screen reader names it and no phone opens its keyboard. */
export function focusDialog(dialog: HTMLElement): void {
  dialog.focus({ preventScroll: true });
}

/** For a sheet that has opened: never out of a field in which the person types already. */
export function focusUnlessTyping(field: HTMLElement | null): void {
  if (!document.activeElement?.matches('input, textarea')) field?.focus({ preventScroll: true });
}

/** Long text with no control in it becomes a stop of its own, or keys could not scroll it. */
export function makeKeyboardScrollable(part: HTMLElement): void {
  if (part.scrollHeight > part.clientHeight && !part.querySelector(FOCUSABLE)) part.tabIndex = 0;
}

/** What lies on top now: a sheet, or the page. */
function inFront(): HTMLElement | null {
  return [...document.querySelectorAll<HTMLElement>('main, .sheet:not([inert])')].at(-1) ?? null;
}

/**
 * Back to where the user was, unless the focus has moved on to something else meanwhile. Where that has gone, as a row that
 * was deleted, the next Tab begins in what it stood in.
 */
export function restoreFocus(dialog: Element, opener: Element | null): void {
  const now = document.activeElement;
  if (now && now !== document.body && !dialog.contains(now)) return;
  if (!(opener instanceof HTMLElement)) return;
  const place = opener.isConnected ? opener : inFront();
  if (place && place !== opener) place.tabIndex = -1;
  place?.focus({ preventScroll: true });
}

/** Tab goes round inside the dialog. */
export function trapFocus(dialog: HTMLElement, event: KeyboardEvent): void {
  const stops = [...dialog.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(takesFocus);
  const first = stops[0];
  const last = stops.at(-1);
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
 * For a place that is drawn anew: call it before, and the answered function after. The focus comes back to the element
 * that stands where the focused one stood.
 */
export function preserveFocus(place: string): () => void {
  const stops = (): HTMLElement[] => [...document.querySelectorAll<HTMLElement>(`${place} :is(${FOCUSABLE})`)];
  const before = document.activeElement;
  const at = before && before !== document.body ? stops().findIndex((stop) => stop === before) : -1;
  return () => {
    if (!before || at < 0) return;
    // What was only carried over into the new drawing lost the focus on its way.
    if (before.isConnected && document.activeElement !== document.body) return;
    const now = before.isConnected && before instanceof HTMLElement ? before : stops()[at];
    if (now?.tagName !== before.tagName) return;
    now.focus({ preventScroll: true });
    if (before instanceof HTMLInputElement && now instanceof HTMLInputElement && before.selectionStart !== null) {
      now.setSelectionRange(before.selectionStart, before.selectionEnd);
    }
  };
}
