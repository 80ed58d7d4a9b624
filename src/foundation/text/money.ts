import { i18n } from '../i18n';
import { findLanguage } from './languages';
import {
  getBillionSuffix,
  type OptionalNumber,
  formatPrice,
  formatShortPrice,
  hasEnglishNumberFormat,
  MINUS,
  formatNumber,
  type NumberOptions,
} from './numbers';

const NBSP = '\u00a0';

/** Not translated: the sign of each currency. A currency without one is written with its code. */
export const SIGNS_BY_CURRENCY: Readonly<Record<string, string>> = Object.assign(Object.create(null), {
  USD: '$',
  RUB: '₽',
  BTC: '₿',
  USDT: 'USDT',
  USDC: 'USDC',
  EUR: '€',
  GBP: '£',
  CHF: 'CHF',
  BYN: 'Br',
  KZT: '₸',
  UAH: '₴',
  UZS: 'сўм',
  KGS: 'сом',
  TJS: 'смн',
  AMD: '֏',
  AZN: '₼',
  GEL: '₾',
  MDL: 'L',
  TMT: 'TMT',
  PLN: 'zł',
  CZK: 'Kč',
  HUF: 'Ft',
  RON: 'lei',
  RSD: 'RSD',
  SEK: 'kr',
  NOK: 'kr',
  DKK: 'kr',
  TRY: '₺',
  CNY: '¥',
  JPY: '¥',
  INR: '₹',
  KRW: '₩',
  AED: 'AED',
  ILS: '₪',
  THB: '฿',
  VND: '₫',
  IDR: 'Rp',
  CAD: 'C$',
  AUD: 'A$',
  HKD: 'HK$',
  SGD: 'S$',
  BRL: 'R$',
  MXN: 'MX$',
  ARS: 'ARS',
  NGN: '₦',
  EGP: 'EGP',
  SAR: 'SAR',
  ZAR: 'R',
});

const parseCodes = (text: string): ReadonlySet<string> => new Set(text.split(' '));

/** Currencies whose sign stands before the amount in English and Chinese. */
const SIGN_FIRST_CURRENCIES = parseCodes('USD BTC EUR GBP CNY JPY INR KRW ILS CAD AUD HKD SGD BRL MXN NGN TRY');
/** Currencies whose unit costs about ten US cents or less. Their large amounts are written without decimals. */
const LOW_VALUE_CURRENCIES = parseCodes(
  'RUB KZT UZS KGS AMD HUF JPY KRW IDR VND UAH INR TRY RSD NGN ARS EGP THB CZK TJS MDL ISK',
);
/** Currencies whose sign is a Cyrillic word. Languages with other scripts write the code instead. */
const CYRILLIC_SIGN_CURRENCIES = parseCodes('UZS KGS TJS');

/** Whether the current language is written in Cyrillic. */
export function isCyrillicLanguage(): boolean {
  return findLanguage(i18n.lang)?.isCyrillic === true;
}

/**
 * Returns the currency's sign in the current language, or its code if it has no sign. If `code` is missing, returns the
 * dollar sign.
 */
export function getCurrencySign(code?: string | null): string {
  if (!code) return '$';
  return CYRILLIC_SIGN_CURRENCIES.has(code) && !isCyrillicLanguage() ? code : (SIGNS_BY_CURRENCY[code] ?? code);
}

/** Whether the currency's sign stands before the amount in the current language. */
export function isSignBeforeAmount(code: string): boolean {
  return hasEnglishNumberFormat() && SIGN_FIRST_CURRENCIES.has(code);
}

/** Whether the currency's unit has a low value, so that large amounts need no decimals. */
export function isLowValueCurrency(code: string): boolean {
  return LOW_VALUE_CURRENCIES.has(code);
}

/**
 * Returns the number of decimals for an amount: six for bitcoin, none for a large amount in a low-value currency,
 * otherwise two.
 */
export function getCurrencyDecimals(code: string, value: OptionalNumber): number {
  if (code === 'BTC') return 6;
  return isLowValueCurrency(code) && Math.abs(value ?? 0) >= 100_000 ? 0 : 2;
}

export interface MoneyOptions extends NumberOptions {
  dec?: number;
}

export function formatMoney(amount: OptionalNumber, currency = 'USD', options: MoneyOptions = {}): string {
  const text = formatNumber(amount, options.dec ?? getCurrencyDecimals(currency, amount), options);
  if (text === '—') return text;
  if (!isSignBeforeAmount(currency)) return text + NBSP + getCurrencySign(currency);
  const sign = text.startsWith(MINUS) || text.startsWith('+') ? text.charAt(0) : '';
  return sign + getCurrencySign(currency) + text.slice(sign.length);
}

/** Adds the dollar sign before or after a formatted number, as the current language has it. */
export function addDollarSign(text: string): string {
  if (!hasEnglishNumberFormat() || text === '—') return `${text}${NBSP}$`;
  return text.startsWith(MINUS) ? `${MINUS}$${text.slice(1)}` : `$${text}`;
}

/**
 * Formats a price in dollars. The number of decimals depends on `referencePrice`, by default the price itself. If
 * `isShort` is true, `referencePrice` is ignored, and a price of 1000 or more has no decimals.
 */
export function formatUsd(price: OptionalNumber, isShort = false, referencePrice: OptionalNumber = price): string {
  return addDollarSign(isShort ? formatShortPrice(price) : formatPrice(price, referencePrice));
}

/**
 * Formats an amount in short form: 12,3K or 1,23M. Amounts below 10 000 aren't abbreviated. A missing value gives a
 * dash.
 */
export function formatCompactAmount(value: OptionalNumber, code?: string): string {
  if (value == null || !Number.isFinite(value)) return '—';
  const size = Math.abs(value);
  let text: string;
  if (size >= 1e9) text = formatNumber(value / 1e9, 2) + getBillionSuffix();
  else if (size >= 1e6) text = `${formatNumber(value / 1e6, 2)}M`;
  else if (size >= 10_000) text = `${formatNumber(value / 1000, 1)}K`;
  else text = formatNumber(value, size >= 100 ? 0 : 2);
  if (!code) return text;
  return isSignBeforeAmount(code) ? getCurrencySign(code) + text : text + NBSP + getCurrencySign(code);
}
