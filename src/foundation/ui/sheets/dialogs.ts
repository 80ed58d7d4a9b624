import { T } from '../../i18n';
import { html } from '../../text/markup';
import { openSheet, type SheetButton, type SheetOptions } from './sheets';

/** Opens a sheet whose text screen readers read together with its title. */
function telling(text: string, options: SheetOptions): void {
  openSheet({ ...options, body: html`<p class="sub">${text}</p>` }).el.setAttribute('aria-description', text);
}

/** Resolves to true only if the user clicks the confirming button. */
export function askToConfirm(title: string, text: string, okText = 'OK', danger = false): Promise<boolean> {
  return new Promise((answer) => {
    const end =
      (yes: boolean) =>
      (dialog: { close(silent?: boolean): void }): void => {
        answer(yes);
        dialog.close();
      };
    telling(text, {
      title,
      cls: 'confirm-sheet',
      buttons: [
        { text: T('Отмена'), onClick: end(false) },
        { text: okText, cls: danger ? 'danger' : 'primary', onClick: end(true) },
      ],
      onClose: () => answer(false),
    });
  });
}

/** Resolves when the sheet is closed. `more` are additional buttons. */
export function showAlert(
  title: string,
  text: string,
  okText = 'OK',
  more: readonly SheetButton[] = [],
): Promise<true> {
  return new Promise((answer) => {
    telling(text, {
      title,
      cls: 'alert-sheet',
      buttons: [...more, { text: okText, cls: 'primary', onClick: (dialog) => dialog.close() }],
      onClose: () => answer(true),
    });
  });
}

/** Resolves to the entered text, which may be empty, or to null if the user cancels. */
export function askText(title: string, label: string, value = ''): Promise<string | null> {
  return new Promise((answer) => {
    const dialog = openSheet({
      title,
      body: html`<label class="field"><span class="field-l">${label}</span>
        <span class="in"><input id="ui-prompt-in" autocomplete="off" value="${value}"></span></label>`,
      buttons: [
        { text: T('Отмена'), onClick: (self) => self.close() },
        {
          text: 'OK',
          cls: 'primary',
          onClick: (self) => {
            answer(field()?.value ?? '');
            self.close();
          },
        },
      ],
      onOpen: () => field()?.focus(),
      onClose: () => answer(null),
    });
    // Searched within this dialog, because another prompt may be open below it.
    const field = (): HTMLInputElement | null => dialog.body.querySelector('input');
  });
}
