/**
 * The number field of every sheet. Its number lives here and not on the page, so a redraw loses nothing and a rounded
 * text never takes the place of the exact number:
 *
 *     const numbers = new NumberFields(element, draw);
 *     const plan = numbers.add(33.3333, decimals(1));
 *     function draw() {
 *       numbers.draw(html`${plan.box({ label: T('План'), unit: '%' })} ${util.num(plan.value)}`);
 *     }
 *
 * Typing draws in place and leaving a field draws nothing: the tap or Tab that ends the typing finds its target.
 */
import { i18n } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { fmtIn, type NumberFormatter, parseTypedNumber } from './number-format';
import { readNumberField, showParsedNumber } from '../../foundation/ui/number-field-hints';
import { toast } from '../../foundation/ui/toasts';
import { renew } from '../../foundation/ui/reconcile-html';

export interface NumberFieldOptions {
  /** For those who can't see what stands beside it. */
  label: string;
  unit?: string;
  /** What it counts in, when that is money and isn't the unit beside it. */
  money?: string;
  placeholder?: string;
}

let made = 0;

export class NumberField {
  /** For the `for` of a label. */
  readonly id = `number${++made}`;
  /** As a person wrote it; in another language the same text may be another number. */
  private typed: { text: string; lang: string } | null = null;

  constructor(
    private exact: number | null,
    private readonly format: NumberFormatter,
  ) {}

  /** Null for an empty field, NaN for a text that is no number. */
  get value(): number | null {
    return this.exact;
  }

  get isUnreadable(): boolean {
    return Number.isNaN(this.value);
  }

  /** Whether the person has typed in it since it was last set. */
  get touched(): boolean {
    return this.typed !== null;
  }

  get text(): string {
    const { typed } = this;
    return typed && (typed.lang === i18n.lang || this.isUnreadable) ? typed.text : this.format(this.exact);
  }

  set(value: number | null): void {
    this.exact = value;
    this.typed = null;
  }

  type(text: string, number = text): void {
    this.typed = { text, lang: i18n.lang };
    this.exact = parseTypedNumber(number);
  }

  renderInput({ label, unit, money = unit, placeholder = '0' }: NumberFieldOptions): Markup {
    const bad = this.isUnreadable;
    return html`<div class="in ${bad && 'bad'}"><input id="${this.id}" class="num" inputmode="decimal" autocomplete="off"
      aria-label="${label}" aria-invalid="${String(bad)}" data-money="${money}" placeholder="${placeholder}">${unit && html`<span class="unit">${unit}</span>`}</div>`;
  }

  /** The box under its label. */
  field(look: NumberFieldOptions & { hint?: string }): Markup {
    const hint = look.hint && html`<small>${look.hint}</small>`;
    return html`<div class="field"><div class="field-l"><label for="${this.id}">${look.label}</label>${hint}</div>${this.renderInput(look)}</div>`;
  }
}

/** The number fields inside one element. */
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
      field.type(input.value, readNumberField(input));
      onType(field);
    });
  }

  add(value: number | null, format: NumberFormatter = fmtIn): NumberField {
    const field = new NumberField(value, format);
    this.fields.set(field.id, field);
    return field;
  }

  /** Renews the element in place, and gives its number fields their texts. */
  draw(markup: Markup): void {
    renew(this.root, markup);
    for (const input of this.root.querySelectorAll('input')) {
      const field = this.fields.get(input.id);
      if (!field || input.value === field.text) continue;
      input.value = field.text;
      if (field.touched) showParsedNumber(input);
    }
  }

  /** Brings a field into sight and gives it the keyboard. */
  focus(field: NumberField): void {
    const input = this.root.querySelector<HTMLInputElement>(`#${field.id}`);
    input?.scrollIntoView({ block: 'nearest' });
    input?.focus({ preventScroll: true });
    input?.select();
  }

  /** Says what keeps the sheet from being saved, and leads to the field. */
  refuse(field: NumberField, text: string): void {
    toast(text, 'err');
    this.focus(field);
  }
}
