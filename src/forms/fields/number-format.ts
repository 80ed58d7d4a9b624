/** Formats numbers for input fields, without thousands separators, and parses the numbers that the user types. */
import { toFixedWithoutExponent, getSmallNumberDecimals } from '../../foundation/text/numbers';
import { parseTypedNumber, localizeDecimalMark } from '../../foundation/text/parse-number';
import type { TypedAmount } from '../draft/operation-draft';

export type NumberFormatter = (value: TypedAmount) => string;

/** Formats a number without thousands separators, with the decimal mark of the user's language. */
export function formatNumberForInput(value: TypedAmount, decimals = 8): string {
  if (value == null || !Number.isFinite(value)) return '';
  const fixed = toFixedWithoutExponent(value, decimals);
  const short = fixed.includes('.') ? fixed.replace(/\.?0+$/, '') : fixed;
  return localizeDecimalMark(short === '-0' ? '0' : short);
}

export function formatPriceForInput(price: TypedAmount): string {
  const size = Math.abs(price ?? 0);
  return formatNumberForInput(price, size >= 1000 ? 2 : size >= 1 ? 4 : getSmallNumberDecimals(size));
}

export function createNumberFormatter(maxDecimals: number): NumberFormatter {
  return (value) => formatNumberForInput(value, maxDecimals);
}

/** Returns the number that a text stands for: null for an empty text, NaN for a text that isn't a number. */
export function parseNumberOrNullIfEmpty(text: string): number | null {
  return text.trim() === '' ? null : parseTypedNumber(text);
}
