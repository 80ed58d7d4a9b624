/** The open diary's file: written whole, a moment after the last change. */
import { QZ, type Namespace } from './qz';
import { deleteText, DIARY, readText, writeText } from './storage-device';

export type Doc = NonNullable<ReturnType<NonNullable<Namespace['engine']>['get']>>;

const SAVE_MS = 600;

let owed = false;
/** Every save asked for since the last write changed live values only. */
let quietOnly = true;
let timer: ReturnType<typeof setTimeout> | undefined;

export function load(): Doc | null {
  const text = readText(DIARY);
  if (text === null) return null;
  try {
    return JSON.parse(text) as Doc;
  } catch (error) {
    console.error('db parse', error);
    return null;
  }
}

/** A quiet save (only live values changed) never postpones a write that waits, and isn't told to the cloud copy. */
export function save(delayMs = SAVE_MS, quiet = false): void {
  if (quiet && owed && timer !== undefined) return;
  owed = true;
  if (!quiet) {
    quietOnly = false;
    QZ.cloud?.changed();
  }
  clearTimeout(timer);
  timer = setTimeout(saveNow, delayMs);
}

export function saveNow(): boolean {
  const doc = QZ.engine?.get();
  if (!doc) return false;
  const quiet = owed && quietOnly;
  clearTimeout(timer);
  timer = undefined;
  doc.updatedAt = Date.now();
  QZ.pf?.stamp(doc);
  const written = writeText(DIARY, JSON.stringify(doc));
  owed = !written;
  quietOnly = written || quiet;
  if (written && !quiet) QZ.cloud?.changed();
  return written;
}

export function flush(): boolean {
  return owed ? saveNow() : true;
}

export function clear(): void {
  deleteText(DIARY);
}
