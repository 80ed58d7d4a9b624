/**
 * Shows how an ambiguous number in a field is understood: in German, a user who has typed "1.500" sees "= 1 500,00".
 */
import {
  getAmbiguousCurrencyAmountReadings,
  getAmbiguousReadings,
  formatParsedAmbiguousNumber,
  stripCurrencySign,
} from '../text/parse-number';

/**
 * Matches the fields for decimal numbers. Fields of type "number" need no hint, because the browser itself parses their
 * input.
 */
const NUMBER_FIELDS = 'input[inputmode="decimal"]:not([type="number"])';

/** The fields that show a hint, each with the typed text that its hint explains. */
const shownHints = new Map<HTMLInputElement, string>();
let isWatching = false;

function showHint(field: HTMLInputElement, reading: string): void {
  const box = field.closest<HTMLElement>('.in');
  if (reading) {
    box?.setAttribute('data-reading', reading);
    field.setAttribute('aria-description', reading);
    shownHints.set(field, field.value);
  } else if (shownHints.delete(field)) {
    box?.removeAttribute('data-reading');
    field.removeAttribute('aria-description');
  }
}

/** Removes hints of fields that the app has changed or removed, for which there is no event. */
function removeOutdatedHints(): void {
  for (const [field, text] of shownHints) if (field.value !== text || !field.isConnected) showHint(field, '');
  isWatching = shownHints.size > 0;
  if (isWatching) requestAnimationFrame(removeOutdatedHints);
}

/**
 * The field's text without the sign of its currency (`data-money`). A text that isn't clearly an amount in this
 * currency is returned unchanged.
 */
export function readFieldWithoutCurrencySign(field: HTMLInputElement): string {
  return stripCurrencySign(field.value, field.dataset['money']);
}

/**
 * Updates the hint of a number field, or removes it if the number is clear. For an ambiguous number, the hint shows how
 * the app reads it. If the user has to write the number more clearly, the hint shows both possible numbers with a
 * question mark. This applies to fields with `data-sure`. In languages with a decimal comma, it also applies to numbers
 * with the sign of the field's currency, except bitcoin.
 */
export function updateAmbiguousNumberHint(field: HTMLInputElement): void {
  const number = readFieldWithoutCurrencySign(field);
  const readings =
    getAmbiguousCurrencyAmountReadings(field.value, field.dataset['money']) ??
    ('sure' in field.dataset && getAmbiguousReadings(number));
  showHint(field, readings ? `${readings.join(' / ')}?` : formatParsedAmbiguousNumber(number));
  if (!isWatching) removeOutdatedHints();
}

function onInput({ target }: Event): void {
  if (target instanceof HTMLInputElement && target.matches(NUMBER_FIELDS)) updateAmbiguousNumberHint(target);
}

export function installAmbiguousNumberHints(): void {
  document.addEventListener('input', onInput, { capture: true });
}
