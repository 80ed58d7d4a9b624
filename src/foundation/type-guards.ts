/** Reading what nobody vouches for: a stored file, a copy from another device, a server's answer. Nothing here fails. */

/** As JSON has them: neither a list nor null. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** An empty record for anything else. */
export function recordOrEmpty(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}

/** An empty list for anything else. */
export function arrayOrEmpty(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/** The empty text for anything else. */
export function stringOrEmpty(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

/** A finite one, and no text that looks like it. */
export function isNumber(value: unknown): value is number {
  return Number.isFinite(value);
}

export function isPositive(value: unknown): value is number {
  return isNumber(value) && value > 0;
}

/** A price, a rate or a size: null when it isn't above zero, for missing is not zero. */
export function positiveOrNull(value: unknown): number | null {
  return isPositive(value) ? value : null;
}

/** A value inside an answer; undefined where the path ends early. */
export function valueAtPath(answer: unknown, ...path: (string | number)[]): unknown {
  let value = answer;
  for (const step of path) {
    if (typeof value !== 'object' || value === null || !Object.hasOwn(value, step)) return undefined;
    value = (value as Record<string | number, unknown>)[step];
  }
  return value;
}
