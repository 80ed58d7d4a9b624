/**
 * Reads values from stored files, other devices and servers, whose types aren't guaranteed. No function here throws.
 */

/** Whether a value is an object as in JSON, neither an array nor null. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

export function recordOrEmpty(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}

export function arrayOrEmpty(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

export function stringOrEmpty(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

export function isFiniteNumber(value: unknown): value is number {
  return Number.isFinite(value);
}

export function isPositive(value: unknown): value is number {
  return isFiniteNumber(value) && value > 0;
}

/** For prices, rates and sizes, where zero or less means that the value is missing. */
export function positiveOrNull(value: unknown): number | null {
  return isPositive(value) ? value : null;
}

/** Reads a nested value; undefined if the path doesn't exist. */
export function getValueAtPath(data: unknown, ...path: (string | number)[]): unknown {
  let value = data;
  for (const step of path) {
    if (typeof value !== 'object' || value === null || !Object.hasOwn(value, step)) return undefined;
    value = (value as Record<string | number, unknown>)[step];
  }
  return value;
}
