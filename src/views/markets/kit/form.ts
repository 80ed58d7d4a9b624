/** The small forms of the market's pages: nothing in them moves while they are open. */
import { FormFields } from '../../../forms/fields/fields';
import { T } from '../../../foundation/i18n';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import type { Sheet, SheetButton } from '../../../foundation/ui/sheets/sheets';
import { parseNum } from '../../../foundation/text/parse-number';
import { $ } from '../../../foundation/ui/elements';
import { openSheet } from '../../../foundation/ui/sheets/sheets';

export function openFormSheet(
  title: string,
  content: (fields: FormFields) => MarkupPart,
  buttons: readonly SheetButton[],
): Sheet {
  const fields = new FormFields();
  const sheet = openSheet({ title, body: html`<div class="form">${content(fields)}</div>`, buttons });
  fields.write(sheet.body);
  return sheet;
}

/** The options of a list; their names come translated. */
export function renderSelectOptions(choices: readonly (readonly [value: string, name: string])[]): Markup {
  return html`${choices.map(([value, name]) => html`<option value="${value}">${name}</option>`)}`;
}

/** `both` is the value that lets either side through. */
export function renderSideOptions(both: string): Markup {
  return renderSelectOptions([
    [both, T('Лонги и шорты')],
    ['long', T('Лонги')],
    ['short', T('Шорты')],
  ]);
}

export function readFormField({ body }: Sheet, key: string): string {
  return $<HTMLInputElement>(`[data-f="${key}"]`, body)?.value ?? '';
}

/** 0 for an empty field and for anything below it; NaN for a text that is no number. */
export function readAmountField(sheet: Sheet, key: string): number {
  const text = readFormField(sheet, key).trim();
  return text ? Math.max(0, parseNum(text)) : 0;
}
