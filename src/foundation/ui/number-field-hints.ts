/** Shows how an ambiguous number in a field is understood: after typing "1.500" the user sees "= 1 500,00". */
import {
  getAmbiguousAmountReadings,
  getAmbiguousReadings,
  describeParsedNumber,
  stripCurrencySign,
} from '../text/parse-number';

/** All number fields but the browser's own, which parse the number themselves. */
const FIELDS = 'input[inputmode="decimal"]:not([type="number"])';

/** The fields that show a hint, each with the text that the hint belongs to. */
const telling = new Map<HTMLInputElement, string>();
let watching = false;

function say(field: HTMLInputElement, reading: string): void {
  const box = field.closest<HTMLElement>('.in');
  if (reading) {
    box?.setAttribute('data-reading', reading);
    field.setAttribute('aria-description', reading);
    telling.set(field, field.value);
  } else if (telling.delete(field)) {
    box?.removeAttribute('data-reading');
    field.removeAttribute('aria-description');
  }
}

/** Removes hints of fields that the app has changed or removed, for which there is no event. */
function watch(): void {
  for (const [field, text] of telling) if (field.value !== text || !field.isConnected) say(field, '');
  watching = telling.size > 0;
  if (watching) requestAnimationFrame(watch);
}

/** The typed number without the sign of the field's currency (`data-money`). */
export function readNumberField(field: HTMLInputElement): string {
  return stripCurrencySign(field.value, field.dataset['money']);
}

/**
 * Shows the hint for a field. If the number is ambiguous and the field accepts no such number (`data-sure`), or if a
 * currency is given, the hint shows both meanings as a question.
 */
export function showParsedNumber(field: HTMLInputElement): void {
  const number = readNumberField(field);
  const readings =
    getAmbiguousAmountReadings(field.value, field.dataset['money']) ??
    ('sure' in field.dataset && getAmbiguousReadings(number));
  say(field, readings ? `${readings.join(' / ')}?` : describeParsedNumber(number));
  if (!watching) watch();
}

function typed({ target }: Event): void {
  if (target instanceof HTMLInputElement && target.matches(FIELDS)) showParsedNumber(target);
}

export function installNumberFieldHints(): void {
  document.addEventListener('input', typed, { capture: true });
}
