/**
 * Formats and parses the amounts of orders. They stay decimal texts until the native host signs the request, because
 * numbers would be rounded.
 */
import { clamp } from '../../../foundation/helpers';
import { normalizeNumberText, getAmbiguousReadings, localizeDecimalMark } from '../../../foundation/text/parse-number';

const DECIMALS = 8;
/** A sum of many numbers is exact to about this many digits. Further digits may be rounding errors. */
const RELIABLE_DIGITS = 13;

/**
 * Returns the typed amount as a decimal text. The text is empty if the input isn't a positive amount, or if it can be
 * read in two ways, as "1.234" in some languages.
 */
export function parseAmountTextOrEmpty(typed: string): string {
  const text = getAmbiguousReadings(typed) ? '' : normalizeNumberText(typed);
  return /^\d{1,15}(?:\.\d{1,18})?$/.test(text) && /[1-9]/.test(text) ? text : '';
}

function removeTrailingZeros(decimal: string): string {
  return decimal.includes('.') ? decimal.replace(/\.?0*$/, '') : decimal;
}

/**
 * Formats an amount from an exchange with the decimal mark of the user's language. Otherwise users in some countries
 * would read "1.234" as more than a thousand.
 */
export function localizeDecimalText(decimal: string): string {
  return localizeDecimalMark(removeTrailingZeros(decimal));
}

/**
 * Converts a held quantity to a decimal text for an order. Further decimals are cut off and not rounded, so that the
 * order doesn't exceed the holding. Rounding errors of earlier additions, such as 0.29999999999999993 for 0.3, are
 * corrected first.
 */
export function convertQuantityToDecimalText(quantity: number): string {
  if (!(quantity > 0)) return '0';
  const decimals = clamp(RELIABLE_DIGITS - Math.floor(quantity).toFixed(0).length, 0, DECIMALS);
  return removeTrailingZeros(quantity.toFixed(decimals + 4).slice(0, -4));
}
