/** What the device keeps of its PIN: a hash, the wrong tries, and when the lock comes back. It is in no copy. */
import { utf8Encode } from '../../foundation/bytes';
import { store } from '../../foundation/store';
import { hex, random, deriveKeyPbkdf2 } from '../keys/cipher';

interface LockRecord {
  v: 1;
  hash: string;
  salt: string;
  iter?: number;
  len?: number;
  bio?: boolean;
  /** Seconds away after which the lock returns. */
  after?: number;
  /** Wrong PINs on the lock screen since the last unlock, and until when it takes none by the device's clock. */
  fails?: number;
  until?: number;
  /** How much of that wait the app hadn't seen pass yet, ms. */
  left?: number;
}

const FILE = 'qz-lock';
const LABEL = 'jvm-pin:';
const ITER = 120_000;
const USUAL_AFTER = 60;
const FREE_TRIES = 4;
const FIRST_WAIT = 30_000;
const MOST_DOUBLINGS = 6;
/** A wait is noted that often: what a kill makes longer. */
const NOTED_EVERY = 3000;

export const AFTER: readonly number[] = [0, USUAL_AFTER, 300, 900];

/** Wrong tries count for this run even when the storage refuses them. */
let unwritten: Pick<LockRecord, 'fails' | 'until' | 'left'> | null = null;

/** Read anew each time: another tab may have set, changed or removed it. */
function read(): LockRecord | null {
  const stored = store.loadAux<LockRecord>(FILE);
  return stored?.v === 1 && typeof stored.hash === 'string' && stored.hash ? { ...stored, ...unwritten } : null;
}

function write(record: LockRecord | null): boolean {
  const written = store.saveAux(FILE, record);
  if (written) unwritten = null;
  return written;
}

/** False when no lock is set, or the change wasn't written. */
export function updateLockRecord(changes: Partial<LockRecord>): boolean {
  const record = read();
  return record !== null && write({ ...record, ...changes });
}

export const on = (): boolean => read() !== null;
export const bio = (): boolean => Boolean(read()?.bio);
export const pinLength = (): number => (read()?.len === 6 ? 6 : 4);
export const removePin = (): boolean => write(null);

const offered = (seconds: number | undefined): number | undefined => AFTER.find((one) => one === seconds);

export function after(): number {
  return offered(read()?.after) ?? 0;
}

export function setAfter(seconds: number): boolean {
  return updateLockRecord({ after: offered(seconds) ?? USUAL_AFTER });
}

async function derive(pin: string, salt: string, rounds: number): Promise<string> {
  const bytes = Uint8Array.from(salt.match(/../g) ?? [], (pair) => Number.parseInt(pair, 16));
  return hex(await deriveKeyPbkdf2(utf8Encode(LABEL + pin), bytes, rounds));
}

/** True also when no lock is set. The comparison takes as long wherever the two differ. */
export async function verify(pin: string): Promise<boolean> {
  const record = read();
  if (!record) return true;
  const hash = await derive(pin, String(record.salt), record.iter ?? ITER);
  let difference = 0;
  for (let i = 0; i < Math.max(hash.length, record.hash.length); i++) {
    difference |= hash.charCodeAt(i) ^ record.hash.charCodeAt(i);
  }
  return difference === 0;
}

/** Answers whether it was written. A changed PIN keeps the fingerprint and the delay. */
export async function savePin(pin: string): Promise<boolean> {
  const salt = hex(random(16));
  const hash = await derive(pin, salt, ITER);
  const before = read();
  const kept = { bio: Boolean(before?.bio), after: offered(before?.after) ?? USUAL_AFTER };
  return write({ v: 1, hash, salt, iter: ITER, len: pin.length, ...kept, fails: 0, until: 0 });
}

export function isWeakPin(pin: string): boolean {
  return /^(\d)\1*$/.test(pin) || '0123456789'.includes(pin) || '9876543210'.includes(pin);
}

function waitAfter(fails: number): number {
  return fails > FREE_TRIES ? FIRST_WAIT * 2 ** Math.min(MOST_DOUBLINGS, fails - FREE_TRIES - 1) : 0;
}

/**
 * The wait after so many wrong PINs, as this run counts it. Only time that the app has seen pass counts: whoever kills it
 * and puts the clock forward still waits.
 */
let counted: { fails: number; end: number } | null = null;

function note(fails: number, left: number): void {
  const tries = { fails, left, until: left && Date.now() + left };
  if (!updateLockRecord(tries) && on()) unwritten = tries;
}

function setTries(fails: number): void {
  const wait = waitAfter(fails);
  counted = { fails, end: performance.now() + wait };
  note(fails, wait);
}

export const countWrongPin = (): void => setTries((read()?.fails ?? 0) + 1);
export const resetWrongPinCount = (): void => setTries(0);

/** Ms until the lock screen takes a PIN again. It is asked all the while, and notes how far the wait has come. */
export function getPinRetryDelay(): number {
  const { fails = 0, until = 0, left = until - Date.now() } = read() ?? {};
  if (counted?.fails !== fails) {
    counted = { fails, end: performance.now() + Math.min(waitAfter(fails), left) };
  }
  const now = Math.max(0, counted.end - performance.now());
  if (left - now >= NOTED_EVERY || (now === 0 && left > 0)) note(fails, now);
  return now;
}
