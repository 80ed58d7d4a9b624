const TEXT_FIELDS = 'input[type="number"], input[type="text"], input:not([type])';

function getTextField({ target }: Event): HTMLInputElement | null {
  return target instanceof HTMLInputElement && target.matches(TEXT_FIELDS) ? target : null;
}

/** Selects the whole value of a field when it gets the focus, so that typing replaces it. */
export function selectOnFocus(root: HTMLElement): void {
  let fresh: HTMLInputElement | null = null;
  root.addEventListener('focusin', (event) => {
    fresh = getTextField(event);
    fresh?.select();
  });
  // Without this, releasing the mouse would replace the selection by a caret.
  root.addEventListener('mouseup', (event) => {
    if (!fresh || getTextField(event) !== fresh) return;
    event.preventDefault();
    fresh.select();
    fresh = null;
  });
  root.addEventListener('focusout', () => (fresh = null));
}
