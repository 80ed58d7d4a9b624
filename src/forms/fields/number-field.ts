/**
 * A number field for sheets. The number is stored in the `NumberField` and not in the page, so that rendering again
 * doesn't lose it and rounding doesn't change it.
 *
 * A sheet creates its fields with `NumberFields.add`. It puts the markup from each field's `renderInput` into its own
 * markup, which it passes to `NumberFields.draw`.
 *
 * A sheet must be rendered while the user types and not when a field loses the focus. Otherwise a click on a button,
 * which takes the focus from the field, might miss the button.
 */
import { i18n } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { formatNumberForInput, type NumberFormatter, parseNumberOrNullIfEmpty } from './number-format';
import { readFieldWithoutCurrencySign, updateAmbiguousNumberHint } from '../../foundation/ui/number-field-hints';
import { toast } from '../../foundation/ui/toasts';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';

export interface NumberFieldOptions {
  /** The field's name, which screen readers read aloud. `NumberField.field` also shows it as a label. */
  label: string;
  unit?: string;
  /** The currency whose sign the user may type beside the number. By default, this is `unit`. */
  money?: string;
  placeholder?: string;
}

let fieldCount = 0;

export class NumberField {
  /** The id of the input element, for the `for` attribute of a label. */
  readonly id = `number${++fieldCount}`;
  /**
   * The text as the user typed it, and the language, because in another language the same text may mean another number.
   */
  private typed: { text: string; lang: string } | null = null;

  constructor(
    private exactValue: number | null,
    private readonly format: NumberFormatter,
  ) {}

  /** The number in the field: null if the field is empty, NaN if its text isn't a number. */
  get value(): number | null {
    return this.exactValue;
  }

  get isUnreadable(): boolean {
    return Number.isNaN(this.value);
  }

  /** Whether the user has typed in the field since its value was last set. */
  get isTouched(): boolean {
    return this.typed !== null;
  }

  get text(): string {
    const { typed } = this;
    return typed && (typed.lang === i18n.lang || this.isUnreadable) ? typed.text : this.format(this.exactValue);
  }

  set(value: number | null): void {
    this.exactValue = value;
    this.typed = null;
  }

  type(text: string, number = text): void {
    this.typed = { text, lang: i18n.lang };
    this.exactValue = parseNumberOrNullIfEmpty(number);
  }

  renderInput({ label, unit, money = unit, placeholder = '0' }: NumberFieldOptions): Markup {
    const bad = this.isUnreadable;
    return html`<div class="in ${bad && 'bad'}"><input id="${this.id}" class="num" inputmode="decimal" autocomplete="off"
      aria-label="${label}" aria-invalid="${String(bad)}" data-money="${money}" placeholder="${placeholder}">${unit && html`<span class="unit">${unit}</span>`}</div>`;
  }

  /** Renders the input with its label. */
  field(options: NumberFieldOptions & { hint?: string }): Markup {
    const hint = options.hint && html`<small>${options.hint}</small>`;
    return html`<div class="field"><div class="field-l"><label for="${this.id}">${options.label}</label>${hint}</div>${this.renderInput(options)}</div>`;
  }
}

/**
 * The number fields inside one element. This class stores what the user types in them, and writes their texts after the
 * element was rendered again.
 */
export class NumberFields {
  private readonly fields = new Map<string, NumberField>();

  constructor(
    private readonly root: HTMLElement,
    onType: (field: NumberField) => void,
  ) {
    root.addEventListener('input', ({ target }) => {
      const input = target as HTMLInputElement;
      const field = this.fields.get(input.id);
      if (!field) return;
      field.type(input.value, readFieldWithoutCurrencySign(input));
      onType(field);
    });
  }

  add(value: number | null, format: NumberFormatter = formatNumberForInput): NumberField {
    const field = new NumberField(value, format);
    this.fields.set(field.id, field);
    return field;
  }

  /**
   * Updates the element's content, and then writes the text of each number field into its input. The markup of a number
   * field never contains its text.
   */
  draw(markup: Markup): void {
    reconcileHtml(this.root, markup);
    for (const input of this.root.querySelectorAll('input')) {
      const field = this.fields.get(input.id);
      if (!field || input.value === field.text) continue;
      input.value = field.text;
      if (field.isTouched) updateAmbiguousNumberHint(input);
    }
  }

  /** Scrolls to a field and gives it the focus. */
  focus(field: NumberField): void {
    const input = this.root.querySelector<HTMLInputElement>(`#${field.id}`);
    input?.scrollIntoView({ block: 'nearest' });
    input?.focus({ preventScroll: true });
    input?.select();
  }

  /** Shows why the sheet can't be saved, and moves to the field. */
  refuse(field: NumberField, text: string): void {
    toast(text, 'err');
    this.focus(field);
  }
}
