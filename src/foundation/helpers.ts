/**
 * An id that begins with the current time, so that ids sort by their creation. It can be guessed: don't use it as a
 * secret.
 */
export function createUniqueId(): string {
  return Date.now().toString(36) + Math.random().toString(36).slice(2, 8);
}

/**
 * Returns the time at which `createUniqueId` made an id, in milliseconds since 1970. Returns 0 for an id of another
 * form.
 */
export function parseIdTimestamp(id: string): number {
  return /^[a-z0-9]{14}$/.test(id) ? parseInt(id.slice(0, 8), 36) : 0;
}

export function getErrorMessage(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** Copies through JSON: `undefined`, functions and class instances are lost. */
export function deepCopy<V>(value: V): V {
  return JSON.parse(JSON.stringify(value)) as V;
}

/** Halves are rounded up: 2.5 → 3, −2.5 → −2. */
export function round(value: number, decimals = 0): number {
  const unit = 10 ** decimals;
  return Math.round(value * unit) / unit;
}

export function clamp(value: number, low: number, high: number): number {
  return Math.max(low, Math.min(high, value));
}

/** The CSS class for the colour of a gain or a loss: "flat" for 0 and for a missing value. */
export function getSignClass(value: number | null | undefined): 'pos' | 'neg' | 'flat' {
  if (value == null) return 'flat';
  return value > 0 ? 'pos' : value < 0 ? 'neg' : 'flat';
}

export function padToTwoDigits(value: number): string {
  return String(value).padStart(2, '0');
}
