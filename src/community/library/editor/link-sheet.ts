import { T } from '../../../foundation/i18n';
import { html } from '../../../foundation/text/markup';
import { createLinkSnippet, type MarkdownSnippet } from '../../markdown/snippets';
import { renderField } from '../shared-markup';
import { $$ } from '../../../foundation/ui/elements';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { toast } from '../../../foundation/ui/toasts';

/**
 * How long the sheet waits before it focuses the address field, in milliseconds. The wait makes a phone's keyboard
 * appear only after the sheet has opened.
 */
const FOCUS_DELAY = 250;

/**
 * Asks for the address and the text of a link. `onInsert` isn't called if the user closes the sheet instead of
 * inserting the link.
 */
export function openLinkSheet(selectedText: string, onInsert: (link: MarkdownSnippet) => void): void {
  const addressBox = html`<span class="in"><input inputmode="url" autocapitalize="off" autocomplete="off" spellcheck="false" placeholder="https://"></span>`;
  const wordsBox = html`<span class="in"><input autocomplete="off" value="${selectedText.replaceAll('\n', ' ')}" placeholder="${T('Без текста — карточка ссылки')}"></span>`;

  function insert(): void {
    const link = createLinkSnippet(address?.value ?? '', words?.value ?? '');
    if (!link) return void toast(T('Проверьте адрес ссылки'), 'err');
    sheet.close();
    onInsert(link);
  }

  const sheet = openSheet({
    title: T('Ссылка'),
    body: html`<div class="lib-form">${renderField(T('Адрес'), addressBox)}${renderField(T('Текст ссылки'), wordsBox, T('необязательно'))}
      <p class="lib-hint">${T('Читатель нажмёт на ссылку — она откроется в браузере.')}</p></div>`,
    buttons: [{ text: T('Вставить'), cls: 'primary', icon: 'check', onClick: insert }],
  });
  const [address, words] = $$<HTMLInputElement>('input', sheet.body);
  setTimeout(() => {
    if (!sheet.closed && document.activeElement !== words) address?.focus();
  }, FOCUS_DELAY);
}
