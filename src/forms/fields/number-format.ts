import { toFixedWithoutExponent, getSmallNumberDecimals } from '../../foundation/text/numbers';
import { parseNum, localizeDecimalMark } from '../../foundation/text/parse-number';
import type { Amount } from '../draft/draft';

/** Formats a number for an input field. */
export type NumberFormatter = (value: Amount) => string;

/** Formats a number without thousands separators, with the decimal mark of the user's language. */
export function fmtIn(value: Amount, decimals = 8): string {
  if (value == null || !Number.isFinite(value)) return '';
  const fixed = toFixedWithoutExponent(value, decimals);
  const short = fixed.includes('.') ? fixed.replace(/\.?0+$/, '') : fixed;
  return localizeDecimalMark(short === '-0' ? '0' : short);
}

export function fmtPx(price: Amount): string {
  const size = Math.abs(price ?? 0);
  return fmtIn(price, size >= 1000 ? 2 : size >= 1 ? 4 : getSmallNumberDecimals(size));
}

export function decimals(maxDecimals: number): NumberFormatter {
  return (value) => fmtIn(value, maxDecimals);
}

/** Null for an empty text, NaN for one that is no number. */
export function parseTypedNumber(text: string): number | null {
  return text.trim() === '' ? null : parseNum(text);
}
