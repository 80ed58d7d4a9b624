/** A number field whose text can be read in two ways says at once how it was read: somebody who typed "1.500" sees "= 1 500,00". */
import {
  getAmbiguousAmountReadings,
  getAmbiguousReadings,
  describeParsedNumber,
  stripCurrencySign,
} from '../text/parse-number';

/** A browser's own number field reads for itself. */
const FIELDS = 'input[inputmode="decimal"]:not([type="number"])';

/** The fields that say so now, with the texts that they say it of. */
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

/** The app may write another text into the field, or take it away, and tells nobody. */
function watch(): void {
  for (const [field, text] of telling) if (field.value !== text || !field.isConnected) say(field, '');
  watching = telling.size > 0;
  if (watching) requestAnimationFrame(watch);
}

/** The number in a field as it was typed. It may stand there with the sign of the money that the field counts in (`data-money`). */
export function readNumberField(field: HTMLInputElement): string {
  return stripCurrencySign(field.value, field.dataset['money']);
}

/** For a field that shows what a person has typed. One that takes no doubtful numbers (`data-sure`) asks instead, and beside money each does. */
export function showParsedNumber(field: HTMLInputElement): void {
  const number = readNumberField(field);
  const doubt =
    getAmbiguousAmountReadings(field.value, field.dataset['money']) ??
    ('sure' in field.dataset && getAmbiguousReadings(number));
  say(field, doubt ? `${doubt.join(' / ')}?` : describeParsedNumber(number));
  if (!watching) watch();
}

function typed({ target }: Event): void {
  if (target instanceof HTMLInputElement && target.matches(FIELDS)) showParsedNumber(target);
}

export function installNumberFieldHints(): void {
  document.addEventListener('input', typed, { capture: true });
}
