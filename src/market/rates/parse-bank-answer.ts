/** Reads numbers, dates and XML from the responses of central banks. */
import { T } from '../../foundation/i18n';

/**
 * How many days back to look for a bank's previous rate, which stays valid during holidays. Holidays are shorter than
 * this.
 */
export const MAX_BANK_HOLIDAY_DAYS = 14;

/**
 * The price of `nominal` dollars in a currency, as the bank sent it. If `nominal` is missing, it is the price of one
 * dollar.
 */
export interface RawRate {
  value: unknown;
  nominal?: unknown;
  date?: unknown;
}

export function createMissingRateError(): Error {
  return new Error(T('Банк не вернул курс'));
}

/** Reads a number such as "1 234,5". Returns NaN for a text that isn't a number. */
export function parseSpaceGroupedNumber(value: unknown): number {
  const text = String(value ?? '')
    .replace(/\s/g, '')
    .replace(',', '.');
  return text === '' ? NaN : Number(text);
}

/** Returns the first date in a text as "YYYY-MM-DD"; null when there is none. */
export function findDateInText(value: unknown): string | null {
  const text = String(value ?? '');
  const iso = /\d{4}-\d{2}-\d{2}/.exec(text);
  if (iso) return iso[0];
  const [, day, month, year] = /(\d{2})[./](\d{2})[./](\d{4})/.exec(text) ?? [];
  return year ? `${year}-${month}-${day}` : null;
}

/** Converts "YYYY-MM-DD" to "DD.MM.YYYY". */
export function formatDayAsDdMmYyyy(day: string, separator = '.'): string {
  return day.split('-').toReversed().join(separator);
}

/** Returns the units of the currency for one dollar. Throws when the bank's rate is missing or invalid. */
export function calculateUnitsPerDollar(rate: RawRate): number {
  const nominal = parseSpaceGroupedNumber(rate.nominal);
  const value = parseSpaceGroupedNumber(rate.value) / (nominal > 0 ? nominal : 1);
  if (!(value > 0 && value < Infinity)) throw createMissingRateError();
  return value;
}

export interface XmlElement {
  /** The attributes of the opening tag as text. */
  attributes: string;
  inside: string;
}

export function parseXmlElements(xml: string, name: string): XmlElement[] {
  return [...xml.matchAll(new RegExp(`<${name}(\\s[^>]*)?>([\\s\\S]*?)</${name}>`, 'gi'))].map(
    ([, attributes = '', inside = '']) => ({ attributes, inside }),
  );
}

/** Returns the text of the first element that has this name and no child elements; null if there is none. */
export function readXmlText(xml: string, name: string): string | null {
  return new RegExp(`<${name}(?:\\s[^>]*)?>([^<]*)</${name}>`, 'i').exec(xml)?.[1]?.trim() ?? null;
}

export function readXmlAttribute(markup: string, name: string): string | null {
  return new RegExp(`\\s${name}\\s*=\\s*["']([^"']*)["']`).exec(markup)?.[1] ?? null;
}

/**
 * Returns the result of `primary`, or that of the fallback if `primary` fails. If both fail, the error of `primary` is
 * thrown.
 */
export async function withFallback<Value>(
  primary: Promise<Value>,
  requestFallback: () => Promise<Value>,
): Promise<Value> {
  try {
    return await primary;
  } catch (error) {
    return requestFallback().catch(() => {
      throw error;
    });
  }
}
