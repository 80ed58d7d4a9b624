/**
 * Parses numbers that a user has typed or pasted, with the decimal marks, thousands separators and currency signs of
 * different languages.
 */
import { i18n } from '../i18n';
import { findLanguage } from './languages';
import { SIGNS_BY_CURRENCY } from './money';
import { type OptionalNumber, hasEnglishNumberFormat, MINUS, formatNumber } from './numbers';

/** A number with separated thousands. In India, commas also separate pairs of digits. */
const GROUPED_NUMBER = /^[-+]?[1-9]\d{0,2}(?:(?:\.\d{3})+|(?:,\d{2,3})*,\d{3})$/;
const DECIMAL_NUMBER = /^[-+]?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?$/i;
/** Matches the spaces that separate thousands, and the apostrophes that do so in Switzerland. */
const SPACES = /[\s'’]/g;
/** Invisible formatting characters, which are often copied together with an amount. */
const INVISIBLE = /\p{Cf}/gu;
/**
 * Matches a space between digits after a decimal mark, as in "1.500 000". The meaning of such a text is unclear, so it
 * isn't accepted as a number.
 */
const SPACE_AFTER_MARK = /[.,]\d*[\s'’]+\d/;
/** A number with a single mark before three digits, which may separate thousands or begin the fraction. */
const AMBIGUOUS_NUMBER = /^[-+]?([1-9]\d*)([.,])(\d{3})$/;

function removeSpaces(typed: string): string {
  return typed.replace(INVISIBLE, '').replace(SPACES, '').replace(MINUS, '-');
}

function isGroupSeparator(mark: string): boolean {
  return mark === findLanguage(i18n.lang)?.group;
}

/** Converts a typed number to plain digits with a decimal point. Returns an empty text if it isn't a number. */
export function normalizeNumberText(typed: string): string {
  const text = removeSpaces(typed);
  const [first = ',', ...more] = text.match(/[.,]/g) ?? [];
  // If there are several points or commas, the first one separates thousands. A single one does so only if the digits
  // fit and the current language separates thousands with it.
  const groups = more.length > 0 || (GROUPED_NUMBER.test(text) && isGroupSeparator(first));
  const group = groups === (first === ',') ? ',' : '.';
  const [whole = '', ...fraction] = text.split(group === ',' ? '.' : ',');
  if (SPACE_AFTER_MARK.test(typed) || (whole.includes(group) && !GROUPED_NUMBER.test(whole))) return '';
  const digits = [whole.replaceAll(group, ''), ...fraction].join('.');
  return DECIMAL_NUMBER.test(digits) ? digits : '';
}

/** Returns NaN if the text isn't a number. */
export function parseTypedNumber(typed: string | OptionalNumber): number {
  if (typeof typed === 'number') return typed;
  const number = Number(normalizeNumberText(typed ?? '') || NaN);
  return Number.isFinite(number) ? number : NaN;
}

/**
 * Not translated: the signs and abbreviations of each currency that people write beside an amount. USDT counts as
 * dollars.
 */
const CURRENCY_SIGNS = [
  ...Object.entries(SIGNS_BY_CURRENCY),
  ['$', 'USD', 'US$', 'USDT'],
  ['RUB', 'руб.', 'руб'],
  ['UAH', 'грн.', 'грн'],
  ['UZS', 'soʻm', 'so‘m', 'so’m', "so'm", 'so`m'],
];

const listCurrencySigns = (currency: string): string[] =>
  CURRENCY_SIGNS.filter((names) => names.includes(currency)).flat();

/**
 * The number before or after a currency's sign; undefined if the text has no such sign or no number. `currency` is a
 * code or any sign of the currency.
 */
export function findNumberTextBesideCurrency(typed: string, currency = ''): string | undefined {
  const text = typed.replace(INVISIBLE, '').trim();
  const [, minus = '', size = ''] = /^([-+−]?)\s*(.*)$/s.exec(text) ?? [];
  const numbers = listCurrencySigns(currency).flatMap((sign) => [
    text.endsWith(sign) ? text.slice(0, -sign.length).trim() : '',
    size.startsWith(sign) ? minus + size.slice(sign.length).trim() : '',
  ]);
  return numbers.find(normalizeNumberText);
}

/**
 * Removes the sign of `currency` from an amount such as "20 000,00 zł", "−$5" or "PLN 20". Returns any other text
 * unchanged. An amount in another currency, or one whose number is ambiguous, therefore isn't accepted as a number
 * later.
 */
export function stripCurrencySign(typed: string, currency = ''): string {
  return getAmbiguousCurrencyAmountReadings(typed, currency)
    ? typed
    : (findNumberTextBesideCurrency(typed, currency) ?? typed);
}

/** Whether a text is a number with the sign or code of any known currency before or after it. */
export function isAmountWithCurrency(typed: string): boolean {
  return Object.keys(SIGNS_BY_CURRENCY).some((code) => findNumberTextBesideCurrency(typed, code) !== undefined);
}

/** Replaces the decimal point by the decimal mark of the current language. */
export function localizeDecimalMark(digits: string): string {
  return hasEnglishNumberFormat() ? digits : digits.replace('.', ',');
}

/** Shows how an ambiguous number was understood, for example "= 1 500,00". Empty for any other text. */
export function formatParsedAmbiguousNumber(typed: string): string {
  if (!AMBIGUOUS_NUMBER.test(removeSpaces(typed))) return '';
  const value = parseTypedNumber(typed);
  return `= ${formatNumber(value, Number(value.toFixed(2)) === value ? 2 : 4)}`;
}

type AmbiguousReadings = [whole: string, broken: string];

/**
 * Returns both possible meanings of an ambiguous number, in the notation of the current language. Null for any other
 * text.
 */
function getBothReadings(typed: string): AmbiguousReadings | null {
  const [, whole = '', , fraction = ''] = AMBIGUOUS_NUMBER.exec(removeSpaces(typed)) ?? [];
  return whole ? [whole + fraction, localizeDecimalMark(`${whole}.${fraction}`.replace(/\.?0+$/, ''))] : null;
}

/**
 * Both possible meanings of an ambiguous number. Null if the number isn't ambiguous or contains the decimal mark of the
 * current language.
 */
export function getAmbiguousReadings(typed: string): AmbiguousReadings | null {
  return typed.includes(localizeDecimalMark('.')) ? null : getBothReadings(typed);
}

/**
 * Both possible meanings of an ambiguous amount with a currency; null if the amount isn't ambiguous. In languages with
 * a decimal comma, "$68,400" may have been copied from an English page and mean thousands, but "$2,345" may be the
 * price of a coin. Amounts in bitcoin don't count as ambiguous, because they often have thousandths.
 */
export function getAmbiguousCurrencyAmountReadings(typed: string, currency = ''): AmbiguousReadings | null {
  const number = findNumberTextBesideCurrency(typed, currency) ?? '';
  const isFraction = GROUPED_NUMBER.test(removeSpaces(number)) && normalizeNumberText(number).includes('.');
  return isFraction && !hasEnglishNumberFormat() && !listCurrencySigns(currency).includes('BTC')
    ? getBothReadings(number)
    : null;
}
