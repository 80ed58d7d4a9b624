/**
 * The PIN's hash, the number of wrong PINs and the lock's settings, as stored on this device. Backups don't contain
 * this record.
 */
import { utf8Encode } from '../../foundation/bytes';
import { store } from '../../foundation/store';
import { toHex, createRandomBytes, deriveKeyPbkdf2 } from '../encryption/cipher';

interface PinRecord {
  v: 1;
  hash: string;
  salt: string;
  iter?: number;
  len?: number;
  bio?: boolean;
  /** The app locks after it was inactive for this many seconds. */
  after?: number;
  /** The number of wrong PINs since the last unlock. */
  fails?: number;
  /** The time until which the lock screen accepts no PIN, by the device's clock. Read only if `left` is missing. */
  until?: number;
  /** The remaining wait after wrong PINs in milliseconds, as of the last save. */
  left?: number;
}

const RECORD_NAME = 'qz-lock';
const HASH_PREFIX = 'jvm-pin:';
const HASH_ITERATIONS = 120_000;
const DEFAULT_LOCK_DELAY = 60;
const TRIES_WITHOUT_WAIT = 4;
const FIRST_WAIT = 30_000;
const MAX_DOUBLINGS = 6;
/**
 * How often the remaining time of a wait after wrong PINs is saved. After a restart of the app, the wait continues from
 * the saved time.
 */
const SAVE_INTERVAL_MS = 3000;

/** The lock delays that the user can choose, in seconds. */
export const AUTO_LOCK_DELAYS: readonly number[] = [0, DEFAULT_LOCK_DELAY, 300, 900];

/** Wrong PINs that couldn't be stored. They still count until the app is closed. */
let unsavedTries: Pick<PinRecord, 'fails' | 'until' | 'left'> | null = null;

/**
 * Returns the stored record, or null if no PIN is set. Reads it from the storage each time, because another tab may
 * have changed it.
 */
function readPinRecord(): PinRecord | null {
  const stored = store.loadAux<PinRecord>(RECORD_NAME);
  return stored?.v === 1 && typeof stored.hash === 'string' && stored.hash ? { ...stored, ...unsavedTries } : null;
}

function writePinRecord(record: PinRecord | null): boolean {
  const written = store.saveAux(RECORD_NAME, record);
  if (written) unsavedTries = null;
  return written;
}

/** Changes fields of the record. Returns false if no PIN is set or the change couldn't be stored. */
export function updatePinRecord(changes: Partial<PinRecord>): boolean {
  const record = readPinRecord();
  return record !== null && writePinRecord({ ...record, ...changes });
}

export const isPinSet = (): boolean => readPinRecord() !== null;
/** Whether the user has turned on unlocking by fingerprint. The device may not support it at the moment. */
export const isFingerprintUnlockOn = (): boolean => Boolean(readPinRecord()?.bio);
export const pinLength = (): number => (readPinRecord()?.len === 6 ? 6 : 4);
export const removePin = (): boolean => writePinRecord(null);

const findOfferedDelay = (seconds: number | undefined): number | undefined =>
  AUTO_LOCK_DELAYS.find((one) => one === seconds);

/** The seconds of inactivity after which the app locks. */
export function getAutoLockDelay(): number {
  return findOfferedDelay(readPinRecord()?.after) ?? 0;
}

export function setAutoLockDelay(seconds: number): boolean {
  return updatePinRecord({ after: findOfferedDelay(seconds) ?? DEFAULT_LOCK_DELAY });
}

async function hashPin(pin: string, salt: string, iterations: number): Promise<string> {
  const bytes = Uint8Array.from(salt.match(/../g) ?? [], (pair) => Number.parseInt(pair, 16));
  return toHex(await deriveKeyPbkdf2(utf8Encode(HASH_PREFIX + pin), bytes, iterations));
}

/**
 * Whether the PIN is correct or none is set. The comparison always takes the same time, so its duration reveals nothing
 * about the PIN.
 */
export async function verifyPin(pin: string): Promise<boolean> {
  const record = readPinRecord();
  if (!record) return true;
  const hash = await hashPin(pin, String(record.salt), record.iter ?? HASH_ITERATIONS);
  let difference = 0;
  for (let i = 0; i < Math.max(hash.length, record.hash.length); i++) {
    difference |= hash.charCodeAt(i) ^ record.hash.charCodeAt(i);
  }
  return difference === 0;
}

/** Stores a new PIN and returns whether that succeeded. The settings for the fingerprint and the lock delay stay. */
export async function savePin(pin: string): Promise<boolean> {
  const salt = toHex(createRandomBytes(16));
  const hash = await hashPin(pin, salt, HASH_ITERATIONS);
  const previousRecord = readPinRecord();
  const unlockSettings = {
    bio: Boolean(previousRecord?.bio),
    after: findOfferedDelay(previousRecord?.after) ?? DEFAULT_LOCK_DELAY,
  };
  return writePinRecord({
    v: 1,
    hash,
    salt,
    iter: HASH_ITERATIONS,
    len: pin.length,
    ...unlockSettings,
    fails: 0,
    until: 0,
  });
}

export function isWeakPin(pin: string): boolean {
  return /^(\d)\1*$/.test(pin) || '0123456789'.includes(pin) || '9876543210'.includes(pin);
}

function getWaitAfter(fails: number): number {
  return fails > TRIES_WITHOUT_WAIT ? FIRST_WAIT * 2 ** Math.min(MAX_DOUBLINGS, fails - TRIES_WITHOUT_WAIT - 1) : 0;
}

/**
 * The current wait after wrong PINs. It is measured by the browser's running time, so setting the device's clock
 * forward doesn't shorten it.
 */
let currentWait: { fails: number; end: number } | null = null;

function saveTries(fails: number, remainingWait: number): void {
  const tries = { fails, left: remainingWait, until: remainingWait && Date.now() + remainingWait };
  if (!updatePinRecord(tries) && isPinSet()) unsavedTries = tries;
}

function startWait(fails: number): void {
  const wait = getWaitAfter(fails);
  currentWait = { fails, end: performance.now() + wait };
  saveTries(fails, wait);
}

export const countWrongPin = (): void => startWait((readPinRecord()?.fails ?? 0) + 1);
export const resetWrongPinCount = (): void => startWait(0);

/**
 * Returns the milliseconds until the lock screen accepts a PIN again, or 0 if there is no wait. Also saves the rest of
 * the wait every few seconds: the lock screen calls this function every second during a wait.
 */
export function getPinRetryDelayMs(): number {
  const { fails = 0, until = 0, left: storedWait = until - Date.now() } = readPinRecord() ?? {};
  if (currentWait?.fails !== fails) {
    currentWait = { fails, end: performance.now() + Math.min(getWaitAfter(fails), storedWait) };
  }
  const remainingWait = Math.max(0, currentWait.end - performance.now());
  if (storedWait - remainingWait >= SAVE_INTERVAL_MS || (remainingWait === 0 && storedWait > 0))
    saveTries(fails, remainingWait);
  return remainingWait;
}
