/** What the operation form and the asset form have in common. */
import { T } from '../../foundation/i18n';
import { curSym } from '../../foundation/text/money';
import {
  getAmbiguousAmountReadings,
  hasCurrencySign,
  findNumberBesideCurrency,
} from '../../foundation/text/parse-number';
import type { ValidationProblem } from '../draft/validation';
import type { FormFields } from './fields';
import { toast } from '../../foundation/ui/toasts';
import { haptic } from '../../foundation/ui/elements';

export interface FormEditor {
  readonly element: HTMLElement;
  readonly fields: FormFields;
  draw(): void;
}

interface Answers {
  write(field: HTMLInputElement): void;
  choose(key: string, value: string): void;
  press(button: HTMLElement): void;
}

/** An amount that was written with other money than its field counts in. */
const isForeign = (typed: string, money?: string): boolean =>
  hasCurrencySign(typed) && findNumberBesideCurrency(typed, money) === undefined;

/** Whatever is typed, chosen or pressed is taken, then the form is drawn anew. */
export function bindFormEvents(editor: FormEditor, { write, choose, press }: Answers): void {
  const { element, fields } = editor;
  const redraw = (): void => {
    fields.bad = undefined;
    const foreign = [...element.querySelectorAll('input')].filter(({ value, dataset }) =>
      isForeign(value, dataset['money']),
    );
    editor.draw();
    // The asset that is chosen now may be the money that an amount was pasted with.
    const understood = foreign.filter(
      ({ value, dataset }) => hasCurrencySign(value) && !isForeign(value, dataset['money']),
    );
    understood.forEach(write);
    if (understood.length > 0) editor.draw();
  };
  element.addEventListener('input', ({ target }) => {
    if (target instanceof HTMLSelectElement) return;
    write(target as HTMLInputElement);
    redraw();
    // The total may have appeared over it.
    if (target === document.activeElement) (target as Element).scrollIntoView({ block: 'nearest' });
  });
  element.addEventListener('change', ({ target }) => {
    if (!(target instanceof HTMLSelectElement)) return;
    choose(target.dataset['f'] ?? '', target.value);
    redraw();
  });
  element.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLElement>('button');
    if (!button) return;
    haptic();
    press(button);
    redraw();
  });
}

/** What to say of other money than the field counts in, and of an amount in its own that can be read in two ways. */
export function validateTypedCurrency(typed: string, money = ''): string | null {
  const [a, b] = getAmbiguousAmountReadings(typed, money) ?? [];
  if (a && b) return T('Какое это число: {a} или {b}?', { a, b });
  return money && isForeign(typed, money) ? T('Укажите сумму в {c}', { c: curSym(money) }) : null;
}

/** Says what keeps the form from being saved, and leads to the field. */
export function refuse(editor: FormEditor, { text, field }: ValidationProblem): void {
  const input = editor.element.querySelector<HTMLInputElement>(`[data-f="${field}"]`);
  toast((input && validateTypedCurrency(input.value, input.dataset['money'])) ?? T(text ?? ''), 'err');
  editor.fields.bad = field;
  editor.draw();
  editor.fields.showBad(editor.element);
}
