/** Reads fields of responses and of stored account connections, whose types aren't guaranteed. */
import { recordOrEmpty } from '../../foundation/type-guards';

export type ResponseRow = Readonly<Record<string, unknown>>;

export function parseResponseRowsOrEmpty(value: unknown): ResponseRow[] {
  return Array.isArray(value) ? value.map(recordOrEmpty) : [];
}

/** Reads a number or a text with a number. Returns 0 for anything else. */
export function parseNumberOrZero(value: unknown): number {
  const read = typeof value === 'string' || typeof value === 'number' ? Number(value) : 0;
  return Number.isFinite(read) ? read : 0;
}

/** Converts a value to a number. Returns 0 if the value isn't a number or is negative. */
export function parseNonNegativeNumberOrZero(value: unknown): number {
  return Math.max(0, parseNumberOrZero(value));
}

/**
 * Returns the first value that is a number or a text that isn't empty, as text. Returns an empty text if there is none.
 */
export function getFirstNonEmptyText(...candidates: unknown[]): string {
  return String(candidates.find((value) => typeof value === 'number' || (typeof value === 'string' && value)) ?? '');
}

export function toCoinCode(value: unknown): string {
  return getFirstNonEmptyText(value).toUpperCase();
}

export function parseNumbersOrZero(value: unknown): Map<string, number> {
  return new Map(Object.entries(recordOrEmpty(value)).map(([name, units]) => [name, parseNumberOrZero(units)]));
}

/** Parses a JSON text. Returns null if it isn't valid. */
export function parseJson(text: unknown): unknown {
  try {
    return JSON.parse(String(text));
  } catch {
    return null;
  }
}
