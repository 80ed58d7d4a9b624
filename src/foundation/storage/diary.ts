/** The open diary's file: written whole, a moment after the last change. */
import { T } from '../i18n';
import { native } from '../native';
import { QZ } from '../qz';
import { isRecord } from '../untrusted';
import { dropAllBig } from './big';
import { putAside } from './damaged';
import { deleteText, parsed, readText, writeText } from './device';
import { DIARY } from './keys';
import { leads } from './lead';
import { notesLeft, remember, takeNotes, tell, type Doc } from './notes';
import { giveUp, settled, shelvedNames } from './shelf';

const SAVE_MS = 600;
/** Whoever asks for a write themselves hears of its failure again after this while. */
const AGAIN_MS = 5000;

let owed = false;
/** Every save asked for since the last write changed live values only. */
let quietOnly = true;
let timer: ReturnType<typeof setTimeout> | undefined;
/** When the person was told of a run of failures; null while writing works. */
let toldAt: number | null = null;
/** A damaged file that has no copy yet. Nothing is written over it. */
let unread: { text: string; partly: boolean } | null = null;
/** The host had no file at the start. It may only have failed to read it. */
let missing = false;
let askedToPersist = false;

/** The main file is damaged: it is kept under another name and the person is told. `partly`: the rest of it opens. */
export function keepDamaged(partly = false): void {
  const text = readText(DIARY);
  unread = text === null || putAside(text, partly) ? null : { text, partly };
}

export function load(): Doc | null {
  const text = readText(DIARY);
  missing = text === null && native.available;
  if (text === null) return null;
  let doc: Doc;
  try {
    doc = JSON.parse(text) as Doc;
    if (!isRecord(doc)) throw new TypeError('The diary is no record');
  } catch (error) {
    console.error('db parse', error);
    keepDamaged();
    return null;
  }
  if (native.available) return doc;
  remember(doc, text);
  // A note of another portfolio must reach that one's file before it is opened, copied or added up.
  if (notesLeft()) save(0, true);
  return doc;
}

/** When the main file was written, by its own word. */
export function savedAt(): number | null {
  return parsed<Doc>(readText(DIARY))?.updatedAt ?? null;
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
  timer = setTimeout(() => attempt(false), delayMs);
}

function write(doc: Doc, quiet: boolean): boolean {
  if (missing) keepDamaged();
  else if (unread && putAside(unread.text, unread.partly)) unread = null;
  missing = false;
  if (unread) return false;
  if (!native.available) {
    if (!quiet) tell(doc);
    if (!leads()) return true;
    takeNotes(doc);
  }
  return writeText(DIARY, JSON.stringify(doc));
}

function tellFailure(): void {
  toldAt = performance.now();
  QZ.ui?.toast(T('Не удалось сохранить портфель'), 'err');
}

/** One message for a run of failures. Nobody would see it behind the splash: the next failure tells then. */
function report(ok: boolean, asked: boolean): void {
  if (ok) toldAt = null;
  else if (globalThis.document?.getElementById('splash')) return;
  else if (toldAt === null || (asked && performance.now() - toldAt > AGAIN_MS)) tellFailure();
}

function attempt(asked: boolean): boolean {
  const doc = QZ.engine?.get();
  if (!doc) return false;
  const quiet = owed && quietOnly;
  clearTimeout(timer);
  timer = undefined;
  doc.updatedAt = Date.now();
  QZ.pf?.stamp(doc);
  const ok = write(QZ.sumpf?.filed(doc) ?? doc, quiet);
  owed = !ok;
  quietOnly = ok || quiet;
  if (ok && !native.available) void settled().then((there) => report(there, asked));
  else report(ok, asked);
  if (ok && !quiet) QZ.cloud?.changed();
  return ok;
}

/** A host has the file when this answers true. A browser has only taken it: `written` waits for its disk. */
export function saveNow(): boolean {
  return attempt(true);
}

export function flush(): boolean {
  return owed ? saveNow() : true;
}

/** For whoever goes on without the write: a failure that was told already isn't told again. */
export function tryFlush(): boolean {
  return !owed || attempt(false);
}

/** Else a browser that runs short of room may delete the diary. Some ask the person, so not before there is one. */
function askToPersist(): void {
  if (askedToPersist || native.available) return;
  askedToPersist = true;
  globalThis.navigator?.storage?.persist?.().catch(() => {});
}

/**
 * Writes what is owed at once, and answers when the diary and the other portfolios would outlive a kill: true, or false
 * when they couldn't be written. The person is told of that every time.
 */
export async function written(): Promise<boolean> {
  askToPersist();
  toldAt = null;
  const ok = flush() && (await settled());
  if (!ok && toldAt === null) tellFailure();
  return ok;
}

/**
 * Deletes the open diary's file at once, with the damaged files that were put aside and every big record; in a browser
 * also every portfolio, as a damaged list may have lost some. What was still to be written goes with them.
 * Answers whether they are really gone.
 */
export async function clear(): Promise<boolean> {
  clearTimeout(timer);
  timer = undefined;
  owed = false;
  quietOnly = true;
  unread = null;
  for (const name of new Set([DIARY, ...shelvedNames()])) {
    deleteText(name);
    giveUp(name);
  }
  const gone = readText(DIARY) === null;
  return (await dropAllBig()) && (await settled()) && gone;
}
