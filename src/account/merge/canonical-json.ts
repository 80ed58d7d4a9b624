/**
 * Compares and hashes values by their canonical JSON text, in which keys are sorted and undefined values and white
 * space are left out. The text would have several megabytes, so it is never built.
 */
import type { UnknownRecord } from './backup-data';

const FNV_START = 2_166_136_261;
const FNV_PRIME = 16_777_619;
const [QUOTE, COMMA, COLON, BACKSLASH] = [34, 44, 58, 92];

/**
 * Whether a UTF-16 code unit may have to be escaped in JSON: control characters, the quote, the backslash and
 * surrogates.
 */
function mayBeEscaped(unit: number): boolean {
  return unit < 32 || unit === QUOTE || unit === BACKSLASH || (unit >= 0xd800 && unit <= 0xdfff);
}

/**
 * A tree that caches the sorted keys of objects. The keys are sorted only once for all objects that have the same keys
 * in the same order. Each step down the tree stands for one key, and the node after an object's last key contains the
 * sorted list.
 */
interface KeyOrder {
  next: Map<string, KeyOrder>;
  sorted?: string[];
}

/** Computes the FNV-1a hash of the canonical text, one UTF-16 unit at a time. */
class CanonicalJsonHash {
  hash = FNV_START | 0;
  length = 0;
  private readonly shapes: KeyOrder = { next: new Map() };

  private unit(unit: number): void {
    this.hash = Math.imul(this.hash ^ unit, FNV_PRIME);
    this.length++;
  }

  text(text: string): void {
    let { hash } = this;
    for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), FNV_PRIME);
    this.hash = hash;
    this.length += text.length;
  }

  private quoted(text: string): void {
    let hash = Math.imul(this.hash ^ QUOTE, FNV_PRIME);
    for (let i = 0; i < text.length; i++) {
      const unit = text.charCodeAt(i);
      if (mayBeEscaped(unit)) return this.text(JSON.stringify(text));
      hash = Math.imul(hash ^ unit, FNV_PRIME);
    }
    this.hash = Math.imul(hash ^ QUOTE, FNV_PRIME);
    this.length += text.length + 2;
  }

  private sortedKeys(record: UnknownRecord): string[] {
    const keys = Object.keys(record);
    let shape = this.shapes;
    for (const key of keys) {
      let next = shape.next.get(key);
      if (!next) shape.next.set(key, (next = { next: new Map() }));
      shape = next;
    }
    return (shape.sorted ??= keys.toSorted());
  }

  private list(items: readonly unknown[]): void {
    this.text('[');
    for (let i = 0; i < items.length; i++) {
      if (i > 0) this.unit(COMMA);
      this.value(items[i]);
    }
    this.text(']');
  }

  private record(record: UnknownRecord): void {
    let first = true;
    this.text('{');
    for (const key of this.sortedKeys(record)) {
      const value = record[key];
      if (value === undefined) continue;
      if (!first) this.unit(COMMA);
      first = false;
      this.quoted(key);
      this.unit(COLON);
      this.value(value);
    }
    this.text('}');
  }

  value(value: unknown): void {
    if (typeof value === 'string') this.quoted(value);
    else if (typeof value === 'boolean' || Number.isFinite(value)) this.text(String(value));
    else if (typeof value !== 'object' || value === null) this.text('null');
    else if (Array.isArray(value)) this.list(value);
    else this.record(value as UnknownRecord);
  }
}

/** Returns "<length>:<hash>" of a value's canonical JSON text. */
export function hashCanonicalJson(value: unknown): string {
  const hasher = new CanonicalJsonHash();
  hasher.value(value);
  return `${hasher.length}:${(hasher.hash >>> 0).toString(36)}`;
}

/**
 * Returns a record's own property, never an inherited one. This matters because a key typed by the user may be
 * "constructor" or "__proto__".
 */
export function getOwnProperty(record: UnknownRecord, key: string): unknown {
  return Object.hasOwn(record, key) ? record[key] : undefined;
}

function areSameRecords(a: UnknownRecord, b: UnknownRecord): boolean {
  let keys = 0;
  for (const key in a) {
    const value = a[key];
    if (value === undefined) continue;
    if (!isEqualCanonicalJson(value, getOwnProperty(b, key))) return false;
    keys++;
  }
  for (const key in b) if (b[key] !== undefined) keys--;
  return keys === 0;
}

/** Whether two values read from JSON have the same canonical JSON text. */
export function isEqualCanonicalJson(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || a === null || b === null) return false;
  if (!Array.isArray(a)) return !Array.isArray(b) && areSameRecords(a as UnknownRecord, b as UnknownRecord);
  return Array.isArray(b) && a.length === b.length && a.every((item, place) => isEqualCanonicalJson(item, b[place]));
}
