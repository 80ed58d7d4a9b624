const TYPED = 'input[type="number"], input[type="text"], input:not([type])';

function fieldOf({ target }: Event): HTMLInputElement | null {
  return target instanceof HTMLInputElement && target.matches(TYPED) ? target : null;
}

/** A field inside the root selects its whole value when it gets the focus, so that typing replaces it. */
export function selectOnFocus(root: HTMLElement): void {
  let fresh: HTMLInputElement | null = null;
  root.addEventListener('focusin', (event) => {
    fresh = fieldOf(event);
    fresh?.select();
  });
  // The release of the click that gave the focus would put a caret in place of the selection.
  root.addEventListener('mouseup', (event) => {
    if (!fresh || fieldOf(event) !== fresh) return;
    event.preventDefault();
    fresh.select();
    fresh = null;
  });
  root.addEventListener('focusout', () => (fresh = null));
}
