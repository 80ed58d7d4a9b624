/** Events and error messages that the operation form and the asset form have in common. */
import { T } from '../../foundation/i18n';
import { getCurrencySign } from '../../foundation/text/money';
import {
  getAmbiguousCurrencyAmountReadings,
  isAmountWithCurrency,
  findNumberTextBesideCurrency,
} from '../../foundation/text/parse-number';
import type { ValidationProblem } from '../draft/validation';
import type { FormFields } from './form-fields';
import { toast } from '../../foundation/ui/toasts';
import { vibrate } from '../../foundation/ui/elements';

export interface FormEditor {
  readonly element: HTMLElement;
  readonly fields: FormFields;
  draw(): void;
}

interface FormEventHandlers {
  onInput(field: HTMLInputElement): void;
  onSelect(key: string, value: string): void;
  onClick(button: HTMLElement): void;
}

/** Whether an amount was typed with the sign of another currency than that of its field. */
const isInOtherCurrency = (typed: string, currency?: string): boolean =>
  isAmountWithCurrency(typed) && findNumberTextBesideCurrency(typed, currency) === undefined;

/** Passes each input, selection and click to the form's handlers, and then renders the form again. */
export function bindFormEvents(editor: FormEditor, { onInput, onSelect, onClick }: FormEventHandlers): void {
  const { element, fields } = editor;
  const redraw = (): void => {
    fields.invalidField = undefined;
    const inputsInOtherCurrency = [...element.querySelectorAll('input')].filter(({ value, dataset }) =>
      isInOtherCurrency(value, dataset['money']),
    );
    editor.draw();
    // The user may have typed an amount with a currency that the field didn't have. If the field has this currency
    // after another asset was selected, the amount is read again.
    const recognizedInputs = inputsInOtherCurrency.filter(
      ({ value, dataset }) => isAmountWithCurrency(value) && !isInOtherCurrency(value, dataset['money']),
    );
    recognizedInputs.forEach(onInput);
    if (recognizedInputs.length > 0) editor.draw();
  };
  element.addEventListener('input', ({ target }) => {
    if (target instanceof HTMLSelectElement) return;
    onInput(target as HTMLInputElement);
    redraw();
    // After the form was rendered again, its summary may cover the field.
    if (target === document.activeElement) (target as Element).scrollIntoView({ block: 'nearest' });
  });
  element.addEventListener('change', ({ target }) => {
    if (!(target instanceof HTMLSelectElement)) return;
    onSelect(target.dataset['f'] ?? '', target.value);
    redraw();
  });
  element.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLElement>('button');
    if (!button) return;
    vibrate();
    onClick(button);
    redraw();
  });
}

/**
 * Returns an error text if the typed amount is in another currency or can be read as two different numbers. Otherwise
 * returns null.
 */
export function findAmountAmbiguityOrCurrencyError(typedText: string, currency = ''): string | null {
  const [a, b] = getAmbiguousCurrencyAmountReadings(typedText, currency) ?? [];
  if (a && b) return T('Какое это число: {a} или {b}?', { a, b });
  return currency && isInOtherCurrency(typedText, currency)
    ? T('Укажите сумму в {c}', { c: getCurrencySign(currency) })
    : null;
}

/** Shows the problem that prevents saving, and moves to its field. */
export function showFormProblem(editor: FormEditor, { text, field }: ValidationProblem): void {
  const input = editor.element.querySelector<HTMLInputElement>(`[data-f="${field}"]`);
  toast((input && findAmountAmbiguityOrCurrencyError(input.value, input.dataset['money'])) ?? T(text ?? ''), 'err');
  editor.fields.invalidField = field;
  editor.draw();
  editor.fields.revealInvalidField(editor.element);
}
