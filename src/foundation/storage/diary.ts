/** The open diary's file: written whole, a moment after the last change. */
import { T } from '../i18n';
import { native } from '../native';
import { QZ } from '../qz';
import { keepCopy } from './copy';
import { deleteText, DIARY, readText, writeText } from './device';
import { leads } from './lead';
import { idOf, remembered, tell, withNotes, type Doc } from './notes';

const SAVE_MS = 600;
/** Whoever asks for a write themselves hears of its failure again after this while. */
const AGAIN_MS = 5000;

let owed = false;
/** Every save asked for since the last write changed live values only. */
let quietOnly = true;
let timer: ReturnType<typeof setTimeout> | undefined;
/** When the person was told of a run of failures; null while writing works. */
let toldAt: number | null = null;
/** A file that couldn't be read and has no copy yet. Nothing is written over it. */
let unread: string | null = null;
/** The host had no file at the start. It may only have failed to read it. */
let missing = false;

/** The copy has a name of its own, so a later one never takes its place. */
function putAside(text: string): string | null {
  const name = `${DIARY}-unread-${new Date().toISOString().replace(/\W/g, '')}`;
  if (writeText(name, text)) return name;
  if (native.available) return null;
  // A full browser has no room for both at a time.
  deleteText(DIARY);
  if (writeText(name, text)) return name;
  writeText(DIARY, text);
  return null;
}

function keepUnread(text: string): void {
  const name = putAside(text);
  unread = name === null ? text : null;
  if (name === null) return;
  void QZ.ui?.alert(
    T('Портфель не читается'),
    T(
      'Его файл повреждён и не открылся. Он сохранён отдельно под именем «{name}», из него ничего не удалено. Если есть резервная копия, восстановите портфель из неё.',
      { name },
    ),
  );
}

export function load(): Doc | null {
  const text = readText(DIARY);
  missing = text === null && native.available;
  if (text === null) return null;
  try {
    return native.available ? (JSON.parse(text) as Doc) : remembered(text);
  } catch (error) {
    console.error('db parse', error);
    keepUnread(text);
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
  timer = setTimeout(() => attempt(false), delayMs);
}

function write(doc: Doc, quiet: boolean): boolean {
  if (missing) unread = readText(DIARY);
  missing = false;
  if (unread !== null) keepUnread(unread);
  if (unread !== null) return false;
  const toFile = () => writeText(DIARY, JSON.stringify(doc));
  if (native.available) return toFile();
  if (!leads()) return quiet || tell(doc, false);
  if (quiet) return withNotes(idOf(doc), toFile);
  tell(doc, true);
  keepCopy();
  return withNotes(idOf(doc), toFile);
}

/** One message for a run of failures. Nobody would see it behind the splash: the next failure tells then. */
function report(ok: boolean, asked: boolean): void {
  if (!ok && globalThis.document?.getElementById('splash')) return;
  const now = performance.now();
  if (ok) toldAt = null;
  else if (toldAt === null || (asked && now - toldAt > AGAIN_MS)) {
    toldAt = now;
    QZ.ui?.toast(T('Не удалось сохранить портфель'), 'err');
  }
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
  report(ok, asked);
  if (ok && !quiet) QZ.cloud?.changed();
  return ok;
}

export function saveNow(): boolean {
  return attempt(true);
}

export function flush(): boolean {
  return owed ? saveNow() : true;
}

/**
 * Writes what is owed at once, and answers when the diary would outlive a kill: true, or false when it couldn't be
 * written. The person is told of that every time.
 */
export function written(): Promise<boolean> {
  toldAt = null;
  return Promise.resolve(flush());
}

/** What was still to be written belongs to the diary that goes. */
export function clear(): void {
  clearTimeout(timer);
  timer = undefined;
  owed = false;
  quietOnly = true;
  unread = null;
  deleteText(DIARY);
  keepCopy();
}
