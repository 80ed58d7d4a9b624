/** Reading what an exchange or a node answered, and what a restored link holds: nothing of it is trusted to have a form. */
import { recordOr } from '../../foundation/untrusted';

export type Row = Readonly<Record<string, unknown>>;

export function rowsOf(value: unknown): Row[] {
  return Array.isArray(value) ? value.map(recordOr) : [];
}

/** Numbers come as texts too. What is no finite number counts as 0. */
export function numberOf(value: unknown): number {
  const read = typeof value === 'string' || typeof value === 'number' ? Number(value) : 0;
  return Number.isFinite(read) ? read : 0;
}

/** 0 for what isn't above it. */
export function positive(value: unknown): number {
  return Math.max(0, numberOf(value));
}

/** The first of the values that says something, as text. */
export function textOf(...values: unknown[]): string {
  return String(values.find((value) => typeof value === 'number' || (typeof value === 'string' && value)) ?? '');
}

export function codeOf(value: unknown): string {
  return textOf(value).toUpperCase();
}

export function numbersOf(value: unknown): Map<string, number> {
  return new Map(Object.entries(recordOr(value)).map(([name, units]) => [name, numberOf(units)]));
}

/** Null for what is no JSON. */
export function parsed(text: unknown): unknown {
  try {
    return JSON.parse(String(text));
  } catch {
    return null;
  }
}
