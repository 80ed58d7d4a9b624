import { plainDigits, smallDec } from '../../foundation/text/numbers';
import { parseNum, withOwnMark } from '../../foundation/text/typed-numbers';
import type { Amount } from '../draft/draft';

/** Writes a number as a person would type it. */
export type Format = (value: Amount) => string;

/** Without groups of thousands, in the language's own decimal mark. */
export function fmtIn(value: Amount, decimals = 8): string {
  if (value == null || !Number.isFinite(value)) return '';
  const fixed = plainDigits(value, decimals);
  const short = fixed.includes('.') ? fixed.replace(/\.?0+$/, '') : fixed;
  return withOwnMark(short === '-0' ? '0' : short);
}

export function fmtPx(price: Amount): string {
  const size = Math.abs(price ?? 0);
  return fmtIn(price, size >= 1000 ? 2 : size >= 1 ? 4 : smallDec(size));
}

export function decimals(count: number): Format {
  return (value) => fmtIn(value, count);
}

/** Null for an empty text, NaN for one that is no number. */
export function readText(text: string): number | null {
  return text.trim() === '' ? null : parseNum(text);
}
