/** Formats numbers, prices, quantities and percentages in the notation of the current language. */
import { i18n } from '../i18n';
import { findLanguage } from './languages';

export type OptionalNumber = number | null | undefined;

export const MINUS = '\u2212';
const NBSP = '\u00a0';
const MISSING = '—';

/** Whether the current language writes numbers as 1,234.56 (English and Chinese) and not as 1 234,56. */
export function hasEnglishNumberFormat(): boolean {
  return i18n.lang === 'en' || i18n.lang === 'zh';
}

export function getBillionSuffix(): string {
  return findLanguage(i18n.lang)?.billion ?? 'B';
}

export interface NumberOptions {
  /** Removes trailing zeros of the fraction. */
  trim?: boolean;
  /** Writes a plus sign before positive values. */
  sign?: boolean;
}

/** Like `toFixed`, but without exponential notation, which `toFixed` uses for very large numbers. */
export function toFixedWithoutExponent(value: number, decimals: number): string {
  return Math.abs(value) < 1e21 ? value.toFixed(decimals) : String(BigInt(value));
}

/** Formats a number in the notation of the current language. A number that is missing, NaN or infinite gives a dash. */
export function formatNumber(
  value: OptionalNumber,
  decimals = 2,
  { trim = false, sign = false }: NumberOptions = {},
): string {
  if (value == null || !Number.isFinite(value)) return MISSING;
  const [whole = '', fraction = ''] = toFixedWithoutExponent(Math.abs(value), decimals).split('.');
  const group = hasEnglishNumberFormat() ? ',' : NBSP;
  const shown = trim ? fraction.replace(/0+$/, '') : fraction;
  const text = whole.replace(/\B(?=(\d{3})+$)/g, group) + (shown && (hasEnglishNumberFormat() ? '.' : ',') + shown);
  const zero = !/[1-9]/.test(whole + fraction);
  if (zero) return text;
  return (value < 0 ? MINUS : sign ? '+' : '') + text;
}

/** The number of decimals for a small number: eight, or more if fewer than four significant digits would be left. */
export function getSmallNumberDecimals(absoluteValue: number): number {
  return absoluteValue > 0 && absoluteValue < 1e-5 ? Math.min(20, 3 - Math.floor(Math.log10(absoluteValue))) : 8;
}

/**
 * Returns the number of decimals for a price: two if it is at least 1, four if it is at least 0.01, and more if it is
 * smaller.
 */
export function getPriceDecimals(price: number): number {
  // The tolerance of 1e-12 is for a price of 1 that was converted to another currency and back, and may now be slightly
  // less than 1.
  const size = Math.abs(price);
  return size >= 1 - 1e-12 ? 2 : size >= 0.01 ? 4 : getSmallNumberDecimals(size);
}

/**
 * Returns the number of decimals for a quantity: two if it is at least 1000, four if it is at least 1, eight if it is
 * smaller, and none for 0.
 */
export function getQuantityDecimals(quantity: number): number {
  const size = Math.abs(quantity);
  return size === 0 ? 0 : size >= 1000 ? 2 : size >= 1 ? 4 : 8;
}

/**
 * Formats a price. The number of decimals depends on `referencePrice`, by default the price itself. This way a price
 * difference can have the same decimals as the prices beside it.
 */
export function formatPrice(
  price: OptionalNumber,
  referencePrice: OptionalNumber = price,
  options: NumberOptions = {},
): string {
  const decimals = getPriceDecimals(referencePrice ?? 0);
  return formatNumber(
    price,
    decimals < 8 ? decimals : Math.max(decimals, getSmallNumberDecimals(Math.abs(price ?? 0))),
    options,
  );
}

export function formatShortPrice(price: OptionalNumber): string {
  return formatNumber(price, Math.abs(price ?? 0) >= 1000 ? 0 : getPriceDecimals(price ?? 0));
}

export function formatQuantity(quantity: OptionalNumber): string {
  return formatNumber(quantity, getQuantityDecimals(quantity ?? 0), { trim: true });
}

/** Formats a quantity for a list, where space is short. A quantity below 1 has at most four significant digits. */
export function formatShortQuantity(quantity: OptionalNumber): string {
  const size = Math.abs(quantity ?? 0);
  if (quantity === 0) return '0';
  const small = Math.min(8, Math.max(2, 3 - Math.floor(Math.log10(size))));
  return formatNumber(quantity, size >= 100 ? 1 : size >= 1 ? 3 : small, { trim: true });
}

/** Formats a fraction as a percentage: 0.05 gives "+5,00%". */
export function formatPercent(fraction: OptionalNumber, decimals = 2, sign = true): string {
  const text = formatNumber(fraction == null ? null : fraction * 100, decimals, { sign });
  return text === MISSING ? text : `${text}%`;
}

/** Formats a planned weight as a number of percent, with a decimal only if it has one: 0.125 gives "12,5". */
export function formatWeightAsPercentNumber(weight: number): string {
  return formatNumber(weight * 100, 1, { trim: true });
}

/** The sign of a formatted number. 0 if the text shows zero, also after rounding, or a dash for a missing number. */
export function getFormattedNumberSign(text: string): -1 | 0 | 1 {
  if (!/[1-9]/.test(text)) return 0;
  return text.includes(MINUS) ? -1 : 1;
}
