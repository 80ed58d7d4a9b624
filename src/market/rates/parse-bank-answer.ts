/** How the answers of central banks are read: their numbers, their days, their XML. */
import { T } from '../../foundation/i18n';

/** Longer than any holidays of a bank: the rate set before them holds on. */
export const MAX_BANK_HOLIDAY_DAYS = 14;

/** What a bank says of one currency; its nominal and its day may be missing. */
export interface RawRate {
  value: unknown;
  nominal?: unknown;
  date?: unknown;
}

export function createMissingRateError(): Error {
  return new Error(T('Банк не вернул курс'));
}

/** "1 234,5" → 1234.5 */
export function parseNumber(value: unknown): number {
  const text = String(value ?? '')
    .replace(/\s/g, '')
    .replace(',', '.');
  return text === '' ? NaN : Number(text);
}

/** The first day that a text names, as "YYYY-MM-DD". */
export function findDateInText(value: unknown): string | null {
  const text = String(value ?? '');
  const iso = /\d{4}-\d{2}-\d{2}/.exec(text);
  if (iso) return iso[0];
  const [, day, month, year] = /(\d{2})[./](\d{2})[./](\d{4})/.exec(text) ?? [];
  return year ? `${year}-${month}-${day}` : null;
}

/** "YYYY-MM-DD" → "DD.MM.YYYY" */
export function dmy(day: string, mark = '.'): string {
  return day.split('-').toReversed().join(mark);
}

/** Units of the currency for one dollar. */
export function calculateUnitsPerDollar(said: RawRate): number {
  const nominal = parseNumber(said.nominal);
  const value = parseNumber(said.value) / (nominal > 0 ? nominal : 1);
  if (!(value > 0 && value < Infinity)) throw createMissingRateError();
  return value;
}

export interface XmlElement {
  /** The opening tag's attributes. */
  attributes: string;
  inside: string;
}

export function parseXmlElements(xml: string, name: string): XmlElement[] {
  return [...xml.matchAll(new RegExp(`<${name}(\\s[^>]*)?>([\\s\\S]*?)</${name}>`, 'gi'))].map(
    ([, attributes = '', inside = '']) => ({ attributes, inside }),
  );
}

/** The text of the first element of that name that holds no further markup. */
export function tag(xml: string, name: string): string | null {
  return new RegExp(`<${name}(?:\\s[^>]*)?>([^<]*)</${name}>`, 'i').exec(xml)?.[1]?.trim() ?? null;
}

export function attribute(markup: string, name: string): string | null {
  return new RegExp(`\\s${name}\\s*=\\s*["']([^"']*)["']`).exec(markup)?.[1] ?? null;
}

/** A reserve for a source that fails. When both fail, the first error stands: it says more. */
export async function withFallback<Value>(own: Promise<Value>, reserve: () => Promise<Value>): Promise<Value> {
  try {
    return await own;
  } catch (error) {
    return reserve().catch(() => {
      throw error;
    });
  }
}
