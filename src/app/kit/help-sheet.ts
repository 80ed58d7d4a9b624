/** A small "?" button, and the sheet with its explanation. */
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { openSheet } from '../../foundation/ui/sheets/sheets';

/** A small "?" button. The caller must handle the click, and finds the button by its `data-help` attribute. */
export function renderHelpButton(id: string): Markup {
  return html`<button type="button" class="help-btn" data-help="${id}" aria-label="${T('Что это?')}">?</button>`;
}

/** Shows an explanation. A paragraph can be a pair of texts, of which the first is bold. */
export function openHelpSheet(
  title: string,
  paragraphs: readonly (string | readonly [lead: string, text: string])[],
): void {
  const body = paragraphs.map((paragraph) =>
    typeof paragraph === 'string' ? html`<p>${paragraph}</p>` : html`<p><b>${paragraph[0]}</b> ${paragraph[1]}</p>`,
  );
  openSheet({
    title,
    body: html`<div class="help-text">${body}</div>`,
    buttons: [{ text: T('Понятно'), cls: 'primary', onClick: (sheet) => sheet.close() }],
  });
}
