import { util } from '../../foundation/util';
import type { Amount } from '../draft/draft';

/** Writes a number as a person would type it. */
export type Format = (value: Amount) => string;

/** Without groups of thousands, in the language's own decimal mark. */
export function fmtIn(value: Amount, decimals = 8): string {
  if (value == null || !Number.isFinite(value)) return '';
  const fixed = value.toFixed(decimals);
  const short = fixed.includes('.') ? fixed.replace(/\.?0+$/, '') : fixed;
  const text = short === '-0' ? '0' : short;
  return util.latin() ? text : text.replace('.', ',');
}

export function fmtPx(price: Amount): string {
  const size = Math.abs(price ?? 0);
  return fmtIn(price, size >= 1000 ? 2 : size >= 1 ? 4 : 8);
}

export function decimals(count: number): Format {
  return (value) => fmtIn(value, count);
}

/** "1.234,5", as half of the world writes it: without its dots the comma can't be taken for a mark of thousands. */
const DOTTED = /^[-\u2212]?\d{1,3}(?:\.\d{3})+,\d*$/;

/** Null for an empty text, NaN for one that is no number. */
export function readText(text: string): number | null {
  const tight = text.replace(/\s/g, '');
  if (tight === '') return null;
  return util.parseNum(DOTTED.test(tight) ? tight.replaceAll('.', '') : text);
}
