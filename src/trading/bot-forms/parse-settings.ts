/** Reads stored bot settings, which may be old, merged or edited by hand. */

/**
 * Converts a stored number or numeric text. Returns NaN for any other value and for negative or absurdly large numbers.
 */
export function parseNonNegativeNumberOrNaN(stored: unknown): number {
  const value = typeof stored === 'string' && stored.trim() ? Number(stored) : stored;
  return typeof value === 'number' && value >= 0 && value < 1e15 ? value : NaN;
}

export function parseNonNegativeNumberOr(stored: unknown, fallback: number): number {
  const value = parseNonNegativeNumberOrNaN(stored);
  return Number.isNaN(value) ? fallback : value;
}

export function parseChoice<Word extends string>(stored: unknown, choices: readonly Word[], fallback: Word): Word {
  return choices.find((word) => word === stored) ?? fallback;
}
