import { T } from '../../i18n';
import { html } from '../../text/markup';
import { openSheet, type SheetButton, type SheetOptions } from './sheets';

/** A title that is read whole, and a text that a screen reader tells together with it. */
function telling(text: string, options: SheetOptions): void {
  openSheet({ ...options, body: html`<p class="sub">${text}</p>` }).el.setAttribute('aria-description', text);
}

/** False however the sheet closes but by its confirming button. */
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

/** True however the sheet closes. `more`: what can be done about it. */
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

/** The text of the field, perhaps empty; null however the sheet closes but by "OK". */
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
    // Its own field: another prompt may be open under this one.
    const field = (): HTMLInputElement | null => dialog.body.querySelector('input');
  });
}
