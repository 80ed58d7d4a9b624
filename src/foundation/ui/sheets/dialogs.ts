/**
 * Opens the standard dialogs: a message, a question that the user confirms or declines, and a field for a short text.
 */
import { T } from '../../i18n';
import { html } from '../../text/markup';
import { openSheet, type SheetButton, type SheetOptions } from './sheets';

/** Opens a sheet whose text screen readers read together with its title. */
function openMessageSheet(text: string, options: SheetOptions): void {
  openSheet({ ...options, body: html`<p class="sub">${text}</p>` }).el.setAttribute('aria-description', text);
}

/** Resolves to true only if the user clicks the confirming button. */
export function askToConfirm(title: string, text: string, okText = 'OK', isDestructive = false): Promise<boolean> {
  return new Promise((resolve) => {
    const end =
      (yes: boolean) =>
      (dialog: { close(silent?: boolean): void }): void => {
        resolve(yes);
        dialog.close();
      };
    openMessageSheet(text, {
      title,
      cls: 'confirm-sheet',
      buttons: [
        { text: T('Отмена'), onClick: end(false) },
        { text: okText, cls: isDestructive ? 'danger' : 'primary', onClick: end(true) },
      ],
      onClose: () => resolve(false),
    });
  });
}

/** Resolves when the sheet is closed. */
export function showMessageDialog(
  title: string,
  text: string,
  okText = 'OK',
  extraButtons: readonly SheetButton[] = [],
): Promise<true> {
  return new Promise((resolve) => {
    openMessageSheet(text, {
      title,
      cls: 'alert-sheet',
      buttons: [...extraButtons, { text: okText, cls: 'primary', onClick: (dialog) => dialog.close() }],
      onClose: () => resolve(true),
    });
  });
}

/** Resolves to the entered text, which may be empty, or to null if the user cancels. */
export function askText(title: string, label: string, value = ''): Promise<string | null> {
  return new Promise((resolve) => {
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
            resolve(field()?.value ?? '');
            self.close();
          },
        },
      ],
      onOpen: () => field()?.focus(),
      onClose: () => resolve(null),
    });
    // The field is searched within this dialog, because another prompt may be open below it.
    const field = (): HTMLInputElement | null => dialog.body.querySelector('input');
  });
}
