/** The amounts of an order are decimal texts from the field to the vault: a number would round them. */
import { clamp } from '../../../foundation/helpers';
import { latin } from '../../../foundation/text/numbers';

const DECIMALS = 8;
/** A sum of many operations is true to about so many digits. */
const SURE_DIGITS = 13;

/** Empty for what is no amount above zero. Where commas part the thousands, "65,000" is not 65. */
export function numIn(typed: string): string {
  const joined = typed.replace(/\s/g, '');
  if (latin() && /^[1-9]\d*,\d{3}$/.test(joined)) return '';
  const text = joined.replace(',', '.');
  return /^\d{1,15}(?:\.\d{1,18})?$/.test(text) && /[1-9]/.test(text) ? text : '';
}

/** Without the zeros that end its fraction. */
export function bare(decimal: string): string {
  return decimal.includes('.') ? decimal.replace(/\.?0*$/, '') : decimal;
}

/** All that is held, cut and never rounded up; but 0.29999999999999993 is what adding up has made of 0.3. */
export function allOf(held: number): string {
  if (!(held > 0)) return '0';
  const decimals = clamp(SURE_DIGITS - Math.floor(held).toFixed(0).length, 0, DECIMALS);
  return bare(held.toFixed(decimals + 4).slice(0, -4));
}
