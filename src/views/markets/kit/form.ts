/** The small forms of the market's pages: nothing in them moves while they are open. */
import { Fields } from '../../../forms/fields/fields';
import { T } from '../../../foundation/i18n';
import { html, type Markup, type Part } from '../../../foundation/text/markup';
import type { Sheet, SheetButton } from '../../../foundation/ui/sheets/sheets';
import { parseNum } from '../../../foundation/text/typed-numbers';
import { $ } from '../../../foundation/ui/elements';
import { openSheet } from '../../../foundation/ui/sheets/sheets';

export function formSheet(title: string, content: (fields: Fields) => Part, buttons: readonly SheetButton[]): Sheet {
  const fields = new Fields();
  const sheet = openSheet({ title, body: html`<div class="form">${content(fields)}</div>`, buttons });
  fields.write(sheet.body);
  return sheet;
}

/** The options of a list; their names come translated. */
export function listOf(choices: readonly (readonly [value: string, name: string])[]): Markup {
  return html`${choices.map(([value, name]) => html`<option value="${value}">${name}</option>`)}`;
}

/** `both` is the value that lets either side through. */
export function sides(both: string): Markup {
  return listOf([
    [both, T('Лонги и шорты')],
    ['long', T('Лонги')],
    ['short', T('Шорты')],
  ]);
}

export function typed({ body }: Sheet, key: string): string {
  return $<HTMLInputElement>(`[data-f="${key}"]`, body)?.value ?? '';
}

/** 0 for an empty field and for anything below it; NaN for a text that is no number. */
export function typedSize(sheet: Sheet, key: string): number {
  const text = typed(sheet, key).trim();
  return text ? Math.max(0, parseNum(text)) : 0;
}
