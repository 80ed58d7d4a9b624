/** Digests of a diary's closed days: by them a changed day is found without a copy of them all. */
import { listOr, recordOr } from '../../untrusted';
import { pause } from '../../time/waiting';

type Digests = Map<string, number>;

/** The page is held so long at a time while nobody asks for them yet. */
const AT_ONCE_MS = 8;
/** The first screen goes first. */
const REST_MS = 1000;

const float = new Float64Array(1);
const halves = new Uint32Array(float.buffer);

function mixed(digest: number, bits: number): number {
  const product = Math.imul(digest ^ bits, 0x9e3779b1);
  return product ^ (product >>> 15);
}

function ofText(text: string, seed: number): number {
  let digest = mixed(seed, text.length);
  for (let i = 0; i < text.length; i++) digest = Math.imul(digest ^ text.charCodeAt(i), 0x01000193);
  return digest;
}

/** Thousands of days have the same few names in them. */
const names: Digests = new Map();

function ofName(name: string): number {
  const known = names.get(name);
  if (known !== undefined) return known;
  const made = ofText(name, 1);
  names.set(name, made);
  return made;
}

/** As JSON tells it: whatever the order of the keys, and an undefined entry is none. */
export function digest(value: unknown, seed = 1): number {
  if (typeof value === 'number') {
    float[0] = Number.isFinite(value) ? value + 0 : Number.NaN;
    return mixed(mixed(seed, halves[0] ?? 0), halves[1] ?? 0);
  }
  if (typeof value === 'string') return ofText(value, seed);
  if (Array.isArray(value)) return value.reduce<number>((list, one) => digest(one, mixed(list, 3)), seed);
  if (typeof value !== 'object' || value === null) return mixed(seed, value === true ? 5 : value === false ? 7 : 11);
  let sum = 13;
  // "for in" gets several times as slow for every record once it has met one without a prototype, as rates are.
  for (const key of Object.keys(value)) {
    const entry = (value as Record<string, unknown>)[key];
    if (entry !== undefined) sum = (sum + digest(entry, ofName(key))) | 0;
  }
  return mixed(seed, sum);
}

/** Of a list as it is now. */
export class DayDigests {
  private readonly days: readonly unknown[];
  private made: Digests | null = new Map();
  private next = 0;

  constructor(list: unknown) {
    this.days = listOr(list).slice();
  }

  /** Null when the days can't be told apart by their dates. */
  all(): Digests | null {
    while (this.next < this.days.length) this.add(this.days[this.next++]);
    return this.made;
  }

  /** Those of ten years take a while: they are made piece by piece, unless somebody needs them earlier. */
  async prepare(): Promise<void> {
    await pause(REST_MS);
    while (this.next < this.days.length) {
      await pause();
      const until = performance.now() + AT_ONCE_MS;
      while (this.next < this.days.length && performance.now() < until) this.add(this.days[this.next++]);
    }
  }

  private add(day: unknown): void {
    const { d } = recordOr(day);
    if (typeof d !== 'string' || this.made?.has(d)) this.made = null;
    else this.made?.set(d, digest(day));
  }
}
