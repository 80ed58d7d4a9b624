/**
 * Form fields for the settings of the rebalancing bot and the liquidation bot. Labels of fields must be translated
 * already. Labels of choices are Russian phrases, which are translated here.
 */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import './fields.css';
import { $$ } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { renderSegmentedControl } from '../../foundation/ui/choices';
import { getToday } from '../../foundation/time/days';
import { hasEnglishNumberFormat, formatNumber } from '../../foundation/text/numbers';

/** Formats a number for an input field: with the language's decimal separator and without thousands separators. */
export function formatBotSettingForInput(value: number, decimals = 8, trim = true): string {
  return formatNumber(value, decimals, { trim }).replace(hasEnglishNumberFormat() ? /,/g : /\s/g, '');
}

export function renderField(label: string, control: MarkupPart, note?: MarkupPart): Markup {
  return html`<div class="field"><span class="field-l">${label}</span>${control}${note && html`<p class="bot-note">${note}</p>`}</div>`;
}

export function renderNumberInput(
  fieldName: string,
  ariaLabel: string,
  value: string,
  unit = '',
  placeholder = '',
): Markup {
  const after = unit && html`<span class="unit">${unit}</span>`;
  return html`<label class="in"><input class="num" name="${fieldName}" inputmode="decimal" autocomplete="off" value="${value}" placeholder="${placeholder}" aria-label="${ariaLabel}">${after}</label>`;
}

export function renderLabeledNumberInput(
  fieldName: string,
  label: string,
  value: string,
  unit = '',
  placeholder = '',
): Markup {
  return renderField(label, renderNumberInput(fieldName, label, value, unit, placeholder));
}

export function renderDateInput(fieldName: string, ariaLabel: string, day: string): Markup {
  return html`<div class="in"><input type="date" name="${fieldName}" value="${day}" max="${getToday()}" aria-label="${ariaLabel}">${icon('calendar')}</div>`;
}

export function renderSegmentedChoice(
  items: readonly (readonly [string | number, string])[],
  selectedValue: unknown,
  dataAttribute: string,
): Markup {
  return renderSegmentedControl(
    items.map(([value, label]) => [value, T(label)]),
    selectedValue,
    dataAttribute,
  );
}

export function renderProgressText(text: string): Markup {
  return html`<p class="bot-busy" role="status"><i class="spinner"></i><span>${text}</span></p>`;
}

/**
 * Updates a form. All fields show the stored values, except the one that the user is editing. `committedField` is a
 * field whose edit has just ended. This field is updated too, unless it is a date field that still has the focus.
 */
export function updateFormKeepingEditedField(
  root: HTMLElement,
  markup: Markup,
  committedField?: EventTarget | null,
): void {
  reconcileHtml(root, markup);
  for (const input of $$<HTMLInputElement>('input[name]', root)) {
    const isBeingEdited = input === document.activeElement && (input !== committedField || input.type === 'date');
    if (!isBeingEdited) input.value = input.defaultValue;
  }
  for (const option of $$<HTMLOptionElement>('option', root)) option.selected = option.defaultSelected;
}
