/** Reading what an exchange or a node answered, and what a restored link holds: nothing of it is trusted to have a form. */
import { recordOrEmpty } from '../../foundation/type-guards';

export type ResponseRow = Readonly<Record<string, unknown>>;

export function toRows(value: unknown): ResponseRow[] {
  return Array.isArray(value) ? value.map(recordOrEmpty) : [];
}

/** Numbers come as texts too. What is no finite number counts as 0. */
export function parseNumberOrZero(value: unknown): number {
  const read = typeof value === 'string' || typeof value === 'number' ? Number(value) : 0;
  return Number.isFinite(read) ? read : 0;
}

/** 0 for what isn't above it. */
export function parseNonNegativeNumber(value: unknown): number {
  return Math.max(0, parseNumberOrZero(value));
}

/** The first of the values that says something, as text. */
export function toText(...values: unknown[]): string {
  return String(values.find((value) => typeof value === 'number' || (typeof value === 'string' && value)) ?? '');
}

export function toCoinCode(value: unknown): string {
  return toText(value).toUpperCase();
}

export function toNumberMap(value: unknown): Map<string, number> {
  return new Map(Object.entries(recordOrEmpty(value)).map(([name, units]) => [name, parseNumberOrZero(units)]));
}

/** Null for what is no JSON. */
export function parsed(text: unknown): unknown {
  try {
    return JSON.parse(String(text));
  } catch {
    return null;
  }
}
