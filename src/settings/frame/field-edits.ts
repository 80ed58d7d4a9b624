import { $ } from '../../foundation/ui/elements';

/**
 * Handles edits of text fields on pages that may be redrawn at any moment, for example when a day closes or another tab
 * changes the diary. When a redraw removes a field, the browser reports a change with an incomplete text. So a change
 * counts only if the field is still on the page afterwards, and an incomplete text is moved to the new field.
 */

export type SettingsField = HTMLInputElement | HTMLSelectElement;

/** The field with a text that isn't saved yet. */
let unfinishedField: SettingsField | null = null;

function continueEdit(oldField: SettingsField, host: HTMLElement): void {
  const field = $(`#${CSS.escape(oldField.id)}`, host);
  if (!(oldField instanceof HTMLInputElement && field instanceof HTMLInputElement)) return;
  field.value = oldField.value;
  field.focus({ preventScroll: true });
  field.setSelectionRange(oldField.selectionStart, oldField.selectionEnd);
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

export function trackFieldEdits(host: HTMLElement, onEditFinished: (field: SettingsField) => void): void {
  const finish = ({ target }: Event): void =>
    queueMicrotask(() => {
      const field = unfinishedField;
      if (field !== target || !field?.isConnected) return;
      unfinishedField = null;
      onEditFinished(field);
    });
  host.addEventListener('input', ({ target }) => {
    if (target instanceof HTMLInputElement || target instanceof HTMLSelectElement) unfinishedField = target;
  });
  host.addEventListener('change', finish);
  // Browsers fire no change event for a text that was set by code, as in `continueEdit`. So an edit also ends when the
  // field loses the focus.
  host.addEventListener('focusout', finish);
  host.addEventListener('keydown', (event) => event.key === 'Enter' && finish(event));
  if (unfinishedField?.id) continueEdit(unfinishedField, host);
}

/** Discards an incomplete text when the page is closed, but not when the same page is just being redrawn. */
export function discardEditOfRemovedField(): void {
  queueMicrotask(() => {
    if (!unfinishedField?.isConnected) unfinishedField = null;
  });
}
