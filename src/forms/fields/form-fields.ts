/** The fields of a form. Their markup is created first, and their values are set once it is in the page. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import type { TypedAmount } from '../draft/operation-draft';
import { formatNumberForInput, type NumberFormatter, parseNumberOrNullIfEmpty } from './number-format';
import { hasFinePointer } from '../../foundation/ui/elements';
import { getToday } from '../../foundation/time/days';
import { isAmountWithCurrency, parseTypedNumber } from '../../foundation/text/parse-number';
import { readFieldWithoutCurrencySign } from '../../foundation/ui/number-field-hints';

export interface SelectOption {
  value: string;
  text: string;
}

/**
 * For each input that shows a rounded number, the exact number. It is valid as long as the input still contains the
 * text `shown`.
 */
const exactNumbers = new WeakMap<HTMLInputElement, { shown: string; value: number }>();

/**
 * Returns the field's exact number, even if the field shows a rounded text. Null for an empty field, NaN for a text
 * that isn't a number.
 */
export function readExactNumberOrNaN(input: HTMLInputElement): number | null {
  const exactNumber = exactNumbers.get(input);
  if (exactNumber?.shown === input.value) return exactNumber.value;
  return parseNumberOrNullIfEmpty(readFieldWithoutCurrencySign(input));
}

/**
 * Returns the number that the user has typed into a field: null if the field is empty, NaN if its text isn't a number.
 * Discards the exact number that was stored for the field's previous, rounded text.
 */
export function readTypedNumberOrNaN(input: HTMLInputElement): number | null {
  exactNumbers.delete(input);
  return readExactNumberOrNaN(input);
}

/**
 * Writes a number into a field. The text stays as it was typed if it already stands for this number, or if it is an
 * amount in another currency, which the field can't read.
 */
export function writeNumberToInput(input: HTMLInputElement, value: TypedAmount, format: NumberFormatter): void {
  if (
    Object.is(readExactNumberOrNaN(input), value ?? null) ||
    (Number.isNaN(value) && isAmountWithCurrency(input.value))
  )
    return;
  const text = format(value);
  if (input.value !== text) input.value = text;
  if (value != null && text && parseTypedNumber(text) !== value) exactNumbers.set(input, { shown: text, value });
  else exactNumbers.delete(input);
}

/**
 * Renders the options of a select list. A selected value that isn't among the choices is added to them. If no value is
 * selected, the list asks the user to choose.
 */
export function renderOptionElements(
  choices: readonly SelectOption[],
  selectedValue: string | null | undefined,
  unlistedValueLabel = selectedValue,
): Markup {
  const isListed = !selectedValue || choices.some((choice) => choice.value === selectedValue);
  const all = isListed ? choices : [{ value: selectedValue, text: unlistedValueLabel ?? selectedValue }, ...choices];
  const optionElements = all.map((choice) => html`<option value="${choice.value}">${choice.text}</option>`);
  return html`${!selectedValue && html`<option value="" selected disabled hidden>${T('Выберите…')}</option>`}${optionElements}`;
}

/** Renders a small button beside a field's label. `action` becomes its attribute `data-do`. */
export function renderButtonBesideLabel(action: string, text: string): Markup {
  return html`<button type="button" class="mini" data-do="${action}">${text}</button>`;
}

export function renderAutomaticValueBadge(isAutomatic: boolean): MarkupPart {
  return isAutomatic && html`<span class="auto-m">${T('авто')}</span>`;
}

interface FieldDecoration {
  /** What is shown beside the field's label, for example a button. */
  more?: MarkupPart;
  /** Small text after the label. */
  hint?: string;
  /** A text below the field. */
  note?: MarkupPart;
}

export interface AmountFieldOptions extends FieldDecoration {
  format?: NumberFormatter;
  placeholder?: string;
  /** Whether the value is calculated from other fields. */
  auto?: boolean;
}

type Control = HTMLInputElement & HTMLSelectElement;

let formCount = 0;

/** The fields of one open form. Their ids are unique, because several forms can be open at once. */
export class FormFields {
  /** The name of the field that prevents saving. */
  invalidField: string | undefined;
  /** The currency or the coin of each amount field, by the field's name. */
  currencies: Readonly<Partial<Record<string, string | null>>> = {};
  private readonly formNumber = ++formCount;
  private readonly pendingWrites = new Map<string, (field: Control) => void>();

  /**
   * Sets the values of all fields that were rendered since the last call. Must be called after their markup was added
   * to the page.
   */
  writeValues(root: Element): void {
    for (const [key, write] of this.pendingWrites) {
      const field = root.querySelector<Control>(`[data-f="${key}"]`);
      if (field) write(field);
    }
    this.pendingWrites.clear();
  }

  /**
   * Gives the focus to one of the named fields: the one that comes first in the form. Does nothing on a touchscreen,
   * where the keyboard would cover the form.
   */
  focusFirstField(root: Element, keys: readonly string[]): void {
    if (!hasFinePointer()) return;
    const field = root.querySelector<HTMLInputElement>(keys.map((key) => `[data-f="${key}"]`).join());
    field?.focus({ preventScroll: true });
    // The existing text is selected, so that typing replaces it.
    field?.select();
  }

  /** Scrolls to the field that prevents saving. With a mouse it also gets the focus. */
  revealInvalidField(root: Element): void {
    const field = root.querySelector<HTMLElement>('[aria-invalid]');
    field?.scrollIntoView({ block: 'nearest' });
    if (hasFinePointer()) field?.focus({ preventScroll: true });
  }

  amount(key: string, label: string, value: TypedAmount, options: AmountFieldOptions = {}): Markup {
    const money = this.currencies[key] ?? '';
    this.pendingWrites.set(key, (field) => {
      // The currency is set here and not in the markup, where a changed attribute would replace the field.
      field.dataset['money'] = money;
      writeNumberToInput(field, value, options.format ?? formatNumberForInput);
    });
    return this.field(
      key,
      label,
      html`<input ${this.attributes(key)} class="num" inputmode="decimal" autocomplete="off"
      placeholder="${options.placeholder ?? '0'}">`,
      options,
      options.auto,
    );
  }

  text(
    key: string,
    label: string,
    value: string | undefined,
    placeholder = '',
    more: MarkupPart = '',
    hint?: string,
  ): Markup {
    this.setTextLater(key, value);
    return this.field(
      key,
      label,
      html`<input ${this.attributes(key)} autocomplete="off" placeholder="${placeholder}" ${more}>`,
      { hint },
    );
  }

  search(label: string, query: string, placeholder: string, hint?: string): Markup {
    this.setTextLater('query', query);
    return this.field(
      'query',
      label,
      html`${icon('search')}<input type="search" ${this.attributes('query')} autocomplete="off" autocapitalize="characters"
      spellcheck="false" placeholder="${placeholder}">`,
      { hint },
    );
  }

  textArea(key: string, label: string, value: string | undefined, placeholder: string): Markup {
    this.setTextLater(key, value);
    return html`<div class="field">${this.label(key, label)}<div class="in area"><textarea ${this.attributes(key)} placeholder="${placeholder}"></textarea></div></div>`;
  }

  /** Renders a select list. `badge` is an icon of the selected option, shown before the list. */
  select(key: string, label: string, list: Markup, value: string | undefined, badge?: MarkupPart): Markup {
    this.setTextLater(key, value);
    return this.field(key, label, html`${badge}<select ${this.attributes(key)}>${list}</select>${icon('chevD')}`);
  }

  /** Renders a date field, which can be empty. */
  day(key: string, label: string, value: string, hint?: string): Markup {
    this.setTextLater(key, value);
    return this.field(key, label, html`<input type="date" ${this.attributes(key)}>${icon('calendar')}`, { hint });
  }

  /** Renders the date and the time. `decoration` has a hint and a note for the date. */
  dayAndTime(d: string, time: string, decoration: Pick<FieldDecoration, 'hint' | 'note'> = {}): Markup[] {
    this.setTextLater('d', d);
    this.setTextLater('time', time);
    const futureDayError = d > getToday() && html`<p class="err">${icon('info')}${T('Позже сегодняшнего дня')}</p>`;
    return [
      this.field(
        'd',
        T('Дата'),
        html`<input type="date" ${this.attributes('d')} max="${getToday()}">${icon('calendar')}`,
        { ...decoration, note: futureDayError || decoration.note },
      ),
      this.field('time', T('Время'), html`<input type="time" ${this.attributes('time')}>`, {
        more: renderButtonBesideLabel('now', T('сейчас')),
      }),
    ];
  }

  private setTextLater(key: string, text = ''): void {
    this.pendingWrites.set(key, (field) => {
      if (field.value !== text) field.value = text;
    });
  }

  private field(key: string, label: string, control: Markup, decoration: FieldDecoration = {}, auto = false): Markup {
    return html`<div class="field">${this.label(key, label, decoration)}<div class="in ${auto && 'auto'} ${key === this.invalidField && 'bad'}">${control}</div>${decoration.note}</div>`;
  }

  private label(key: string, label: string, { hint, more }: FieldDecoration = {}): Markup {
    return html`<div class="field-l"><label for="${this.id(key)}">${label}</label>${hint && html`<small>${hint}</small>`}${more}</div>`;
  }

  private attributes(key: string): Markup {
    return html`id="${this.id(key)}" data-f="${key}" ${key === this.invalidField && html`aria-invalid="true"`}`;
  }

  private id(key: string): string {
    return `form${this.formNumber}-${key}`;
  }
}
