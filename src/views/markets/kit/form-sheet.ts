/**
 * Opens a small form of the market pages in a sheet. `renderFields` is called only once, so nothing that the user has
 * typed is overwritten.
 */
import { FormFields } from '../../../forms/fields/form-fields';
import { T } from '../../../foundation/i18n';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import type { Sheet, SheetButton } from '../../../foundation/ui/sheets/sheets';
import { parseTypedNumber } from '../../../foundation/text/parse-number';
import { $ } from '../../../foundation/ui/elements';
import { openSheet } from '../../../foundation/ui/sheets/sheets';

export function openFormSheet(
  title: string,
  renderFields: (fields: FormFields) => MarkupPart,
  buttons: readonly SheetButton[],
): Sheet {
  const fields = new FormFields();
  const sheet = openSheet({ title, body: html`<div class="form">${renderFields(fields)}</div>`, buttons });
  fields.writeValues(sheet.body);
  return sheet;
}

/** Renders the options of a select field. The names must already be translated. */
export function renderSelectOptions(options: readonly (readonly [value: string, name: string])[]): Markup {
  return html`${options.map(([value, name]) => html`<option value="${value}">${name}</option>`)}`;
}

/** Renders the options for long and short positions. `valueForBoth` is the value of the option that includes both. */
export function renderPositionSideOptions(valueForBoth: string): Markup {
  return renderSelectOptions([
    [valueForBoth, T('Лонги и шорты')],
    ['long', T('Лонги')],
    ['short', T('Шорты')],
  ]);
}

export function readFormField({ body }: Sheet, key: string): string {
  return $<HTMLInputElement>(`[data-f="${key}"]`, body)?.value ?? '';
}

/** Returns the amount in a field: 0 if it is empty or negative, NaN if it isn't a number. */
export function readAmountField(sheet: Sheet, key: string): number {
  const text = readFormField(sheet, key).trim();
  return text ? Math.max(0, parseTypedNumber(text)) : 0;
}
