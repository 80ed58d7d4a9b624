import { $ } from '../../foundation/ui/elements';

/**
 * The shell may draw a page anew at any moment: a day closes, another tab changes the diary. The browser then reports
 * the field that it takes away as changed, with half of a text in it. So a text counts only when its field is still on
 * the page afterwards, and a field that was taken away hands its text on to the new one.
 */

export type SettingsField = HTMLInputElement | HTMLSelectElement;

/** Holds something that isn't stored yet. */
let begun: SettingsField | null = null;

function goOn(old: SettingsField, host: HTMLElement): void {
  const field = $(`#${CSS.escape(old.id)}`, host);
  if (!(old instanceof HTMLInputElement && field instanceof HTMLInputElement)) return;
  field.value = old.value;
  field.focus({ preventScroll: true });
  field.setSelectionRange(old.selectionStart, old.selectionEnd);
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

export function trackFieldEdits(host: HTMLElement, entered: (field: SettingsField) => void): void {
  const finish = ({ target }: Event): void =>
    queueMicrotask(() => {
      const field = begun;
      if (field !== target || !field?.isConnected) return;
      begun = null;
      entered(field);
    });
  host.addEventListener('input', ({ target }) => {
    if (target instanceof HTMLInputElement || target instanceof HTMLSelectElement) begun = target;
  });
  host.addEventListener('change', finish);
  // A text that was handed on is no change in the browser's eyes.
  host.addEventListener('focusout', finish);
  host.addEventListener('keydown', (event) => event.key === 'Enter' && finish(event));
  if (begun?.id) goOn(begun, host);
}

/** Unless the same page is drawn again at once, what was begun is dropped. */
export function dropUnfinishedEdit(): void {
  queueMicrotask(() => {
    if (!begun?.isConnected) begun = null;
  });
}
