/**
 * The PIN's hash, the number of wrong PINs and the lock's settings, as stored on this device. Backups don't contain
 * this record.
 */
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
  /** The app locks after it was inactive for this many seconds. */
  after?: number;
  /**
   * The number of wrong PINs since the last unlock, and until when the lock screen accepts none by the device's clock.
   */
  fails?: number;
  until?: number;
  /** The rest of that wait in milliseconds when it was last saved. */
  left?: number;
}

const FILE = 'qz-lock';
const LABEL = 'jvm-pin:';
const ITER = 120_000;
const USUAL_AFTER = 60;
const FREE_TRIES = 4;
const FIRST_WAIT = 30_000;
const MOST_DOUBLINGS = 6;
/** The rest of a wait is saved this often. If the app is closed, the wait becomes longer by at most this time. */
const NOTED_EVERY = 3000;

/** The delays that can be chosen, in seconds. */
export const AFTER: readonly number[] = [0, USUAL_AFTER, 300, 900];

/** Wrong PINs that couldn't be stored. They still count until the app is closed. */
let unwritten: Pick<LockRecord, 'fails' | 'until' | 'left'> | null = null;

/** Reads the record from the storage each time, because another tab may have changed it. */
function read(): LockRecord | null {
  const stored = store.loadAux<LockRecord>(FILE);
  return stored?.v === 1 && typeof stored.hash === 'string' && stored.hash ? { ...stored, ...unwritten } : null;
}

function write(record: LockRecord | null): boolean {
  const written = store.saveAux(FILE, record);
  if (written) unwritten = null;
  return written;
}

/** Changes fields of the record. Returns false if no PIN is set or the change couldn't be stored. */
export function updateLockRecord(changes: Partial<LockRecord>): boolean {
  const record = read();
  return record !== null && write({ ...record, ...changes });
}

/** Whether a PIN is set. */
export const on = (): boolean => read() !== null;
/** Whether the app can be unlocked by fingerprint. */
export const bio = (): boolean => Boolean(read()?.bio);
export const pinLength = (): number => (read()?.len === 6 ? 6 : 4);
export const removePin = (): boolean => write(null);

const offered = (seconds: number | undefined): number | undefined => AFTER.find((one) => one === seconds);

/** The seconds of inactivity after which the app locks. */
export function after(): number {
  return offered(read()?.after) ?? 0;
}

export function setAfter(seconds: number): boolean {
  return updateLockRecord({ after: offered(seconds) ?? USUAL_AFTER });
}

async function derive(pin: string, salt: string, iterations: number): Promise<string> {
  const bytes = Uint8Array.from(salt.match(/../g) ?? [], (pair) => Number.parseInt(pair, 16));
  return hex(await deriveKeyPbkdf2(utf8Encode(LABEL + pin), bytes, iterations));
}

/**
 * Whether the PIN is correct or none is set. The comparison always takes the same time, so its duration reveals nothing
 * about the PIN.
 */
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

/** Stores a new PIN and returns whether that succeeded. The settings for the fingerprint and the lock delay stay. */
export async function savePin(pin: string): Promise<boolean> {
  const salt = hex(random(16));
  const hash = await derive(pin, salt, ITER);
  const previousRecord = read();
  const unlockSettings = { bio: Boolean(previousRecord?.bio), after: offered(previousRecord?.after) ?? USUAL_AFTER };
  return write({ v: 1, hash, salt, iter: ITER, len: pin.length, ...unlockSettings, fails: 0, until: 0 });
}

export function isWeakPin(pin: string): boolean {
  return /^(\d)\1*$/.test(pin) || '0123456789'.includes(pin) || '9876543210'.includes(pin);
}

function waitAfter(fails: number): number {
  return fails > FREE_TRIES ? FIRST_WAIT * 2 ** Math.min(MOST_DOUBLINGS, fails - FREE_TRIES - 1) : 0;
}

/**
 * The current wait after wrong PINs. It is measured by the browser's running time, so setting the device's clock
 * forward doesn't shorten it.
 */
let counted: { fails: number; end: number } | null = null;

function note(fails: number, remainingWait: number): void {
  const tries = { fails, left: remainingWait, until: remainingWait && Date.now() + remainingWait };
  if (!updateLockRecord(tries) && on()) unwritten = tries;
}

function setTries(fails: number): void {
  const wait = waitAfter(fails);
  counted = { fails, end: performance.now() + wait };
  note(fails, wait);
}

export const countWrongPin = (): void => setTries((read()?.fails ?? 0) + 1);
export const resetWrongPinCount = (): void => setTries(0);

/**
 * Returns the milliseconds until the lock screen accepts a PIN again. The lock screen calls this every second, and the
 * rest of the wait is saved regularly.
 */
export function getPinRetryDelay(): number {
  const { fails = 0, until = 0, left: storedWait = until - Date.now() } = read() ?? {};
  if (counted?.fails !== fails) {
    counted = { fails, end: performance.now() + Math.min(waitAfter(fails), storedWait) };
  }
  const remainingWait = Math.max(0, counted.end - performance.now());
  if (storedWait - remainingWait >= NOTED_EVERY || (remainingWait === 0 && storedWait > 0)) note(fails, remainingWait);
  return remainingWait;
}
