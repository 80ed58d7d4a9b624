/**
 * The open diary on the disk. Its file may hold ten years, so it is written whole only when it must be or when nobody
 * waits for it. In between a change rests on a note, and what the market does to the figures on a small record. A host
 * has no notes: there every change but the market's writes the file.
 */
import { T } from '../i18n';
import { native } from '../native';
import { reload } from '../reload';
import { pause } from '../time/waiting';
import { toast } from '../ui/toasts';
import { isRecord } from '../untrusted';
import { dropAllBig } from './big';
import { isWhole } from './copy';
import { putAside } from './damaged';
import { deleteText, parsed, readText, writeText } from './device';
import { takeMain } from './first-read';
import { DIARY, MARKET } from './keys';
import { leads } from './lead';
import { forgetMain, isMain, knowMain } from './main-file';
import { fileOthers, gathered, notesOf, notesOfOthers, remember, tell } from './notes';
import { diary, type Doc, idOf } from './ports';
import { giveUp, settled, shelvedNames } from './shelf';

const SAVE_MS = 600;
/** Whoever asks for a write themselves hears of its failure again after this while. */
const AGAIN_MS = 5000;
/** The person has entered nothing for so long: the file may take in the notes. */
const CALM_MS = 10_000;

/** What is to be written: the market's values, the person's changes, or the whole file. */
type Extent = 'market' | 'changes' | 'whole';

let owed = false;
/** Every save asked for since the last write changed live values only. */
let quietOnly = true;
let timer: ReturnType<typeof setTimeout> | undefined;
let calmTimer: ReturnType<typeof setTimeout> | undefined;
/** When the person was told of a run of failures; null while writing works. */
let toldAt: number | null = null;
/** What the file held at the start, until it is written over. */
let found: string | null = null;
/** A damaged file that has no copy yet. Nothing is written over it. */
let unread: { text: string; partly: boolean } | null = null;
/** The host has given no whole file yet. It may only have failed to read it. */
let doubted = false;
/** A host has the market's record beside the file: by it a start knows that there is a diary to wait for. */
let marked = false;
let askedToPersist = false;

function keepAside(text: string | null, partly: boolean): void {
  unread = text === null || putAside(text, partly) ? null : { text, partly };
  forgetMain();
}

/** The main file is damaged: it is kept under another name and the person is told. `partly`: the rest of it opens. */
export function keepDamaged(partly = false): void {
  keepAside(found ?? readText(DIARY), partly);
}

interface MarketRecord {
  pf: string;
  at: number;
  market: object;
}

/** What the market did since the file was written. */
export function takeMarket(doc: Doc): void {
  const record = parsed<Partial<MarketRecord>>(readText(MARKET));
  if (record?.pf === idOf(doc) && isRecord(record.market)) diary().takeMarket(doc, record.market, Number(record.at));
}

export function load(): Doc | null {
  const { text, doc } = takeMain();
  found = text;
  doubted = doc === null && native.available;
  if (text === null) return null;
  if (doc === null) {
    console.error('The file holds no diary');
    if (!doubted) keepDamaged();
    return null;
  }
  knowMain(idOf(doc), text);
  if (!native.available) remember(doc);
  takeMarket(doc);
  // A note of another portfolio must reach that one's file before it is opened, copied or added up.
  if (!native.available && notesOfOthers(doc).length > 0) save(0, true);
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
    diary().changed();
  }
  clearTimeout(timer);
  timer = setTimeout(() => attempt(false), delayMs);
}

function writeWhole(doc: Doc): boolean {
  const text = JSON.stringify(doc);
  if (!writeText(DIARY, text)) return false;
  found = null;
  if (!native.available) notesOf(doc).forEach(deleteText);
  knowMain(idOf(doc), text);
  return true;
}

function writeMarket(doc: Doc): boolean {
  const record: MarketRecord = { pf: idOf(doc), at: Date.now(), market: diary().market(doc) };
  return writeText(MARKET, JSON.stringify(record));
}

function writeInHost(doc: Doc): boolean {
  const written = writeWhole(doc);
  if (written && !marked) marked = writeMarket(doc);
  return written;
}

/** Notes that have gathered wait until the person does nothing. */
function takeInWhenCalm(): void {
  clearTimeout(calmTimer);
  if (gathered() !== 'few') calmTimer = setTimeout(takeIn, CALM_MS);
}

/** The last look before anything is written over the file: a whole one opens with a new start. */
function isThereAfterAll(): boolean {
  const text = readText(DIARY);
  if (isWhole(text)) {
    // By this record the next start knows that there is a file to wait for.
    if (readText(MARKET) === null) writeText(MARKET, '{}');
    reload.now();
    return true;
  }
  keepAside(text, false);
  doubted = unread !== null;
  return false;
}

function write(doc: Doc, wanted: Extent): boolean {
  if (doubted) {
    if (isThereAfterAll()) return false;
  } else if (unread && putAside(unread.text, unread.partly)) unread = null;
  if (unread) return false;
  const extent = isMain(idOf(doc)) ? wanted : 'whole';
  if (native.available) return extent === 'market' ? writeMarket(doc) : writeInHost(doc);

  const noted = wanted === 'market' || tell(doc);
  if (!leads()) return true;
  fileOthers(doc);
  if (extent === 'whole' || !noted || gathered() === 'too many') return writeWhole(doc);
  takeInWhenCalm();
  return extent === 'changes' || writeMarket(doc);
}

/** The file takes in the notes, if there are any. Afterwards it is all that the disk has of the open portfolio. */
export function takeIn(): boolean {
  const doc = diary().get();
  if (!doc || native.available || !leads() || notesOf(doc).length === 0) return true;
  return attempt(false, 'whole', !owed || quietOnly);
}

function tellFailure(): void {
  if (reload.wanted) return;
  toldAt = performance.now();
  toast(T('Не удалось сохранить портфель'), 'err');
}

/** One message for a run of failures. Nobody would see it behind the splash: the next failure tells then. */
function report(ok: boolean, asked: boolean): void {
  if (ok) toldAt = null;
  else if (globalThis.document?.getElementById('splash')) return;
  else if (toldAt === null || (asked && performance.now() - toldAt > AGAIN_MS)) tellFailure();
}

function attempt(asked: boolean, extent?: Extent, quiet = owed && quietOnly): boolean {
  const doc = diary().get();
  if (!doc) return false;
  clearTimeout(timer);
  timer = undefined;
  doc.updatedAt = Date.now();
  diary().stamp(doc);
  const ok = write(diary().filed(doc), extent ?? (quiet ? 'market' : 'changes'));
  owed = !ok;
  quietOnly = ok || quiet;
  if (ok && !native.available) void settled().then((there) => report(there, asked));
  else report(ok, asked);
  if (ok && !quiet) diary().changed();
  return ok;
}

/** Writes the whole file. A host has it when this answers true; a browser has only taken it: `written` waits for its disk. */
export function saveNow(): boolean {
  return attempt(true, 'whole');
}

/** Writes what is owed: in a browser mostly a note. */
export function flush(): boolean {
  return owed ? attempt(true) : true;
}

/** For whoever goes on without the write: a failure that was told already isn't told again. */
export function tryFlush(): boolean {
  return !owed || attempt(false);
}

/**
 * Whether the diary as it is now would outlive a kill, also with what the app changed without asking for a write. The
 * cloud copy asks, so it isn't told.
 */
export async function isKept(): Promise<boolean> {
  return attempt(false, 'changes', !owed || quietOnly) && settled();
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
  // In a long diary it takes a moment to find what changed: the screen shows the change first.
  if (!native.available) await pause();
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
  clearTimeout(calmTimer);
  timer = undefined;
  owed = false;
  quietOnly = true;
  unread = null;
  marked = false;
  forgetMain();
  for (const name of new Set([DIARY, MARKET, ...shelvedNames()])) {
    deleteText(name);
    giveUp(name);
  }
  const gone = readText(DIARY) === null;
  return (await dropAllBig()) && (await settled()) && gone;
}
