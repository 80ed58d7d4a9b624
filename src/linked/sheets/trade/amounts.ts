/** The amounts of an order are decimal texts from the field to the vault: a number would round them. */
import { clamp } from '../../../foundation/helpers';
import { normalizeNumberText, getAmbiguousReadings, localizeDecimalMark } from '../../../foundation/text/parse-number';

const DECIMALS = 8;
/** A sum of many operations is true to about so many digits. */
const SURE_DIGITS = 13;

/** Empty for what is no amount above zero, and for what somebody could mean otherwise. */
export function numIn(typed: string): string {
  const text = getAmbiguousReadings(typed) ? '' : normalizeNumberText(typed);
  return /^\d{1,15}(?:\.\d{1,18})?$/.test(text) && /[1-9]/.test(text) ? text : '';
}

/** Without the zeros that end its fraction. */
function bare(decimal: string): string {
  return decimal.includes('.') ? decimal.replace(/\.?0*$/, '') : decimal;
}

/** An exchange's own figure: to a German reader its "1.234" would be a thousand. */
export function formatDecimalText(decimal: string): string {
  return localizeDecimalMark(bare(decimal));
}

/** All that is held, cut and never rounded up; but 0.29999999999999993 is what adding up has made of 0.3. */
export function formatWholeHolding(held: number): string {
  if (!(held > 0)) return '0';
  const decimals = clamp(SURE_DIGITS - Math.floor(held).toFixed(0).length, 0, DECIMALS);
  return bare(held.toFixed(decimals + 4).slice(0, -4));
}
