/** The fields of a form: markup for what they look like, then their values. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import type { Amount } from '../draft/draft';
import { fmtIn, type NumberFormatter, parseTypedNumber } from './number-format';
import { hasFinePointer } from '../../foundation/ui/elements';
import { dayNow } from '../../foundation/time/days';
import { hasCurrencySign, parseNum } from '../../foundation/text/parse-number';
import { readNumberField } from '../../foundation/ui/number-field-hints';

export interface SelectOption {
  value: string;
  text: string;
}

/** The number behind a text that is a rounding of it. */
const exact = new WeakMap<HTMLInputElement, { shown: string; value: number }>();

/** Null for an empty field, NaN for a text that is no number. */
export function readNum(input: HTMLInputElement): number | null {
  const kept = exact.get(input);
  if (kept?.shown === input.value) return kept.value;
  return parseTypedNumber(readNumberField(input));
}

/** What the user types takes the place of the exact number. */
export function readTypedNumber(input: HTMLInputElement): number | null {
  exact.delete(input);
  return readNum(input);
}

/** A text that says the number already stays as it was typed, and so does an amount in money that the field didn't count in. */
export function writeNumber(input: HTMLInputElement, value: Amount, format: NumberFormatter): void {
  if (Object.is(readNum(input), value ?? null) || (Number.isNaN(value) && hasCurrencySign(input.value))) return;
  const text = format(value);
  if (input.value !== text) input.value = text;
  if (value != null && text && parseNum(text) !== value) exact.set(input, { shown: text, value });
  else exact.delete(input);
}

/** The options of a list. A value of the record's own is always among them; without one the list asks for a choice. */
export function options(choices: readonly SelectOption[], value: string | null | undefined, own = value): Markup {
  const known = !value || choices.some((choice) => choice.value === value);
  const all = known ? choices : [{ value, text: own ?? value }, ...choices];
  const written = all.map((choice) => html`<option value="${choice.value}">${choice.text}</option>`);
  return html`${!value && html`<option value="" disabled hidden>${T('Выберите…')}</option>`}${written}`;
}

/** A small button in the label of a field. */
export function renderLabelButton(action: string, text: string): Markup {
  return html`<button type="button" class="mini" data-do="${action}">${text}</button>`;
}

export function renderAutoBadge(on: boolean): MarkupPart {
  return on && html`<span class="auto-m">${T('авто')}</span>`;
}

interface Beside {
  /** In the line of the label: a mark, a button. */
  more?: MarkupPart;
  /** Small print after the label. */
  hint?: string;
  /** A line under the field. */
  note?: MarkupPart;
}

export interface AmountFieldOptions extends Beside {
  format?: NumberFormatter;
  placeholder?: string;
  /** Made from the other fields. */
  auto?: boolean;
}

type Control = HTMLInputElement & HTMLSelectElement;

let forms = 0;

/** Of one open form: another may be open under it, so the ids are its own. */
export class FormFields {
  /** The field that keeps the form from being saved. */
  bad: string | undefined;
  /** By field: the money that its amount counts in. */
  money: Readonly<Partial<Record<string, string | null>>> = {};
  private readonly form = ++forms;
  private readonly writes = new Map<string, (field: Control) => void>();

  /** Gives the fields of the last markup their values. */
  write(root: Element): void {
    for (const [key, write] of this.writes) {
      const field = root.querySelector<Control>(`[data-f="${key}"]`);
      if (field) write(field);
    }
    this.writes.clear();
  }

  /** At a computer one types at once; a phone's keyboard would hide the form. */
  begin(root: Element, keys: readonly string[]): void {
    if (!hasFinePointer()) return;
    const field = root.querySelector<HTMLInputElement>(keys.map((key) => `[data-f="${key}"]`).join());
    field?.focus({ preventScroll: true });
    // What stands there already gives way to what is typed.
    field?.select();
  }

  /** Leads the eye, and on a computer the keyboard, to the field that keeps the form from being saved. */
  showBad(root: Element): void {
    const field = root.querySelector<HTMLElement>('[aria-invalid]');
    field?.scrollIntoView({ block: 'nearest' });
    if (hasFinePointer()) field?.focus({ preventScroll: true });
  }

  amount(key: string, label: string, value: Amount, given: AmountFieldOptions = {}): Markup {
    const money = this.money[key] ?? '';
    this.writes.set(key, (field) => {
      // In the markup it would make another field of it.
      field.dataset['money'] = money;
      writeNumber(field, value, given.format ?? fmtIn);
    });
    return this.field(
      key,
      label,
      html`<input ${this.attributes(key)} class="num" inputmode="decimal" autocomplete="off"
      placeholder="${given.placeholder ?? '0'}">`,
      given,
      given.auto,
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
    this.keep(key, value);
    return this.field(
      key,
      label,
      html`<input ${this.attributes(key)} autocomplete="off" placeholder="${placeholder}" ${more}>`,
      { hint },
    );
  }

  search(label: string, query: string, placeholder: string, hint?: string): Markup {
    this.keep('query', query);
    return this.field(
      'query',
      label,
      html`${icon('search')}<input type="search" ${this.attributes('query')} autocomplete="off" autocapitalize="characters"
      spellcheck="false" placeholder="${placeholder}">`,
      { hint },
    );
  }

  area(key: string, label: string, value: string | undefined, placeholder: string): Markup {
    this.keep(key, value);
    return html`<div class="field">${this.label(key, label)}<div class="in area"><textarea ${this.attributes(key)} placeholder="${placeholder}"></textarea></div></div>`;
  }

  /** `badge`: the sign of what is chosen. */
  select(key: string, label: string, list: Markup, value: string | undefined, badge?: MarkupPart): Markup {
    this.keep(key, value);
    return this.field(key, label, html`${badge}<select ${this.attributes(key)}>${list}</select>${icon('chevD')}`);
  }

  /** A date that may stay empty. */
  day(key: string, label: string, value: string, hint?: string): Markup {
    this.keep(key, value);
    return this.field(key, label, html`<input type="date" ${this.attributes(key)}>${icon('calendar')}`, { hint });
  }

  /** `beside`: what is said of the date. */
  when(d: string, time: string, beside: Pick<Beside, 'hint' | 'note'> = {}): Markup[] {
    this.keep('d', d);
    this.keep('time', time);
    const late = d > dayNow() && html`<p class="err">${icon('info')}${T('Позже сегодняшнего дня')}</p>`;
    return [
      this.field(
        'd',
        T('Дата'),
        html`<input type="date" ${this.attributes('d')} max="${dayNow()}">${icon('calendar')}`,
        { ...beside, note: late || beside.note },
      ),
      this.field('time', T('Время'), html`<input type="time" ${this.attributes('time')}>`, {
        more: renderLabelButton('now', T('сейчас')),
      }),
    ];
  }

  private keep(key: string, text = ''): void {
    this.writes.set(key, (field) => {
      if (field.value !== text) field.value = text;
    });
  }

  private field(key: string, label: string, control: Markup, beside: Beside = {}, auto = false): Markup {
    return html`<div class="field">${this.label(key, label, beside)}<div class="in ${auto && 'auto'} ${key === this.bad && 'bad'}">${control}</div>${beside.note}</div>`;
  }

  private label(key: string, label: string, { hint, more }: Beside = {}): Markup {
    return html`<div class="field-l"><label for="${this.id(key)}">${label}</label>${hint && html`<small>${hint}</small>`}${more}</div>`;
  }

  private attributes(key: string): Markup {
    return html`id="${this.id(key)}" data-f="${key}" ${key === this.bad && html`aria-invalid="true"`}`;
  }

  private id(key: string): string {
    return `form${this.form}-${key}`;
  }
}
