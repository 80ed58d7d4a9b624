/** Grows with the time of its making; not meant to be unguessable. */
export function uid(): string {
  return Date.now().toString(36) + Math.random().toString(36).slice(2, 8);
}

/** When the record of such an id was made; 0 for an id of another kind. */
export function parseIdTimestamp(id: string): number {
  return /^[a-z0-9]{14}$/.test(id) ? parseInt(id.slice(0, 8), 36) : 0;
}

/** What went wrong, in its own words. */
export function errorMessage(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** Only what JSON holds survives. */
export function deepCopy<V>(value: V): V {
  return JSON.parse(JSON.stringify(value)) as V;
}

/** Halves go up: 2.5 → 3, −2.5 → −2. */
export function round(value: number, decimals = 0): number {
  const unit = 10 ** decimals;
  return Math.round(value * unit) / unit;
}

export function clamp(value: number, low: number, high: number): number {
  return Math.max(low, Math.min(high, value));
}

/** The class that colours a figure. */
export function signClass(value: number | null | undefined): 'pos' | 'neg' | 'flat' {
  if (value == null) return 'flat';
  return value > 0 ? 'pos' : value < 0 ? 'neg' : 'flat';
}

export function pad(value: number): string {
  return String(value).padStart(2, '0');
}
