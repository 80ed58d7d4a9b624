/** How people write a number into a field, and how every field of the app reads it. */
import { i18n } from '../i18n';
import { CUR } from './money';
import { type OptionalNumber, latin, MINUS, num } from './numbers';

/** Here "1.500" is fifteen hundred. The app's own figures part their thousands with spaces, which are read anywhere. */
const GROUP_BY_POINTS: ReadonlySet<string> = new Set(['de', 'es', 'it', 'pt', 'az']);

/** In India, commas also part pairs of digits. */
const GROUPED = /^[-+]?[1-9]\d{0,2}(?:(?:\.\d{3})+|(?:,\d{2,3})*,\d{3})$/;
const DECIMAL = /^[-+]?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?$/i;
/** Spaces part thousands, and in Switzerland apostrophes: neither is ever a decimal mark. */
const SPACES = /[\s'’]/g;
/** What tells a browser where to break a line, or which way to write, is copied along with an amount. */
const INVISIBLE = /\p{Cf}/gu;
/** No thousands come after a mark: "1.500 000" is anybody's guess. */
const MIXED = /[.,]\d*[\s'’]+\d/;
/** A single mark before three digits parts the thousands for some, and a fraction for others. */
const TWO_WAYS = /^[-+]?([1-9]\d*)([.,])(\d{3})$/;

function joined(typed: string): string {
  return typed.replace(INVISIBLE, '').replace(SPACES, '').replace(MINUS, '-');
}

function groupsBy(mark: string): boolean {
  return mark === ',' ? latin() : GROUP_BY_POINTS.has(i18n.lang);
}

/** A typed or pasted number, in any way of writing, as plain digits with a point; empty when it is none. */
export function normalizeNumberText(typed: string): string {
  const text = joined(typed);
  const [first = ',', ...more] = text.match(/[.,]/g) ?? [];
  // Of several marks, only the last can begin the fraction, and only when it is another one.
  const groups = more.length > 0 || (GROUPED.test(text) && groupsBy(first));
  const group = groups === (first === ',') ? ',' : '.';
  const [whole = '', ...fraction] = text.split(group === ',' ? '.' : ',');
  if (MIXED.test(typed) || (whole.includes(group) && !GROUPED.test(whole))) return '';
  const digits = [whole.replaceAll(group, ''), ...fraction].join('.');
  return DECIMAL.test(digits) ? digits : '';
}

/** NaN for a text that is no number. */
export function parseNum(typed: string | OptionalNumber): number {
  if (typeof typed === 'number') return typed;
  const number = Number(normalizeNumberText(typed ?? '') || NaN);
  return Number.isFinite(number) ? number : NaN;
}

/** As written beside amounts of the same money, by the app and by others. A USDT is a dollar. */
const SIGNS = [
  ...Object.entries(CUR),
  ['$', 'USD', 'US$', 'USDT'],
  ['RUB', 'руб.', 'руб'],
  ['UAH', 'грн.', 'грн'],
  ['UZS', 'soʻm', 'so‘m', 'so’m', "so'm", 'so`m'],
];

const signsOf = (money: string): string[] => SIGNS.filter((names) => names.includes(money)).flat();

/** What stands beside a sign of the money, when that is a number: before it or behind. `money` is any of its signs. */
export function findNumberBesideCurrency(typed: string, money = ''): string | undefined {
  const text = typed.replace(INVISIBLE, '').trim();
  const [, minus = '', size = ''] = /^([-+−]?)\s*(.*)$/s.exec(text) ?? [];
  const numbers = signsOf(money).flatMap((sign) => [
    text.endsWith(sign) ? text.slice(0, -sign.length).trim() : '',
    size.startsWith(sign) ? minus + size.slice(sign.length).trim() : '',
  ]);
  return numbers.find(normalizeNumberText);
}

/**
 * The number of an amount that is written with its money: "20 000,00 zł", "−$5", "PLN 20". Any other text stays as it is, and so an
 * amount in other money is no number, nor is one in doubt.
 */
export function stripCurrencySign(typed: string, money = ''): string {
  return getAmbiguousAmountReadings(typed, money) ? typed : (findNumberBesideCurrency(typed, money) ?? typed);
}

/** Whether a text is an amount that is written with its money. */
export function hasCurrencySign(typed: string): boolean {
  return Object.keys(CUR).some((code) => findNumberBesideCurrency(typed, code) !== undefined);
}

/** Plain digits as one types them: with the language's own decimal mark, and without groups. */
export function localizeDecimalMark(digits: string): string {
  return latin() ? digits : digits.replace('.', ',');
}

/** How a text was read that somebody could mean otherwise, written so that nobody can; empty for any other text. */
export function describeParsedNumber(typed: string): string {
  if (!TWO_WAYS.test(joined(typed))) return '';
  const value = parseNum(typed);
  return `= ${num(value, Number(value.toFixed(2)) === value ? 2 : 4)}`;
}

type Doubt = [whole: string, broken: string];

/** Both numbers that a single mark before three digits may mean, as one types them. */
function meaningsOf(typed: string): Doubt | null {
  const [, whole = '', , fraction = ''] = TWO_WAYS.exec(joined(typed)) ?? [];
  return whole ? [whole + fraction, localizeDecimalMark(`${whole}.${fraction}`.replace(/\.?0+$/, ''))] : null;
}

/** What a text may mean; null where the mark is the language's own decimal mark. */
export function getAmbiguousReadings(typed: string): Doubt | null {
  return typed.includes(localizeDecimalMark('.')) ? null : meaningsOf(typed);
}

/**
 * What an amount beside its money may mean where a comma begins the fraction: on an English page "$68,400" is thousands, and "$2,345"
 * may be what a coin costs. Of bitcoin itself people have thousandths.
 */
export function getAmbiguousAmountReadings(typed: string, money = ''): Doubt | null {
  const number = findNumberBesideCurrency(typed, money) ?? '';
  const isFraction = GROUPED.test(joined(number)) && normalizeNumberText(number).includes('.');
  return isFraction && !latin() && !signsOf(money).includes('BTC') ? meaningsOf(number) : null;
}
