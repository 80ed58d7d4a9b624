/**
 * What changes in the diary is put down as a note: "in portfolio main this operation was added". A note is small and on
 * the disk at once, so an entry that was confirmed rests on it; the diary's file, which may be long, takes the notes in
 * much later, and a start puts both together.
 *
 * Notes are also how several tabs of one browser keep one diary. Each reaches every other tab, which makes the same
 * change in its own open diary. Only the tab that leads writes the files, and takes away the notes that they then hold.
 * Only changes are passed on, never a whole diary in place of another one, so all tabs end with the union, in whatever
 * order and however late the notes come. For the same reason a note may be made twice: the second time says nothing new.
 */
import { uid } from '../helpers';
import { isRecord } from '../untrusted';
import { keepLaterAccount, noteOwnAccount, takeAccountWhole } from './demo-account';
import { deleteText, parsed, readText, writeText } from './device';
import { isNote, NOTE } from './keys';
import { Known } from './known';
import { applied, changesBetween, isPatch, type Patch } from './patch';
import { diary, type Doc, idOf } from './ports';
import { shelvedNames } from './shelf';
import { hasLocks } from './lead';
import { MINUTE } from '../time/durations';

interface Note {
  /** The portfolio. */
  pf: string;
  patch: Patch;
}

/** So much is kept in notes before the file takes them in: a start has to make each of them. */
const GATHERED = { notes: 30, letters: 300_000 } as const;
const TOO_MUCH = { notes: 200, letters: 3_000_000 } as const;

let known: Known | null = null;
/** Notes whose change stands in the diary open here, and the portfolio of each; null for what is no note. */
const made = new Map<string, string | null>();

function noteKeys(): string[] {
  return shelvedNames().filter(isNote).toSorted();
}

/** A list stays a list and the settings a record, whatever a note says. */
function fits(patch: Patch, doc: Doc): boolean {
  if (!('entries' in patch)) return false;
  return patch.entries.every(([key, change]) => {
    if (key === 'settings') return change !== null && 'entries' in change;
    if (!Array.isArray(Reflect.get(doc, key))) return true;
    return change !== null && ('to' in change ? Array.isArray(change.to) : 'by' in change);
  });
}

/** Null for whatever is no note: that is skipped, and taken away with the others. */
function noteOf(text: string | null, doc: Doc): Note | null {
  const note = parsed<Partial<Note>>(text);
  const whole = isRecord(note) && typeof note.pf === 'string' && isPatch(note.patch) && fits(note.patch, doc);
  return whole ? (note as Note) : null;
}

const momentOf = (key: string): number => Number.parseInt(key.slice(NOTE.length), 36) || 0;

/** A new note stands behind those that are there, also when the clock was put back. */
function nextKey(): string {
  return `${NOTE}${Math.max(Date.now(), momentOf(noteKeys().at(-1) ?? '') + 1).toString(36)}-${uid()}`;
}

/** The forms of its lists and records, all of them empty. */
function blank(doc: Doc): Doc {
  const empty = Object.entries(doc).map(([key, value]) => [
    key,
    Array.isArray(value) ? [] : value && typeof value === 'object' ? {} : value,
  ]);
  return Object.fromEntries(empty) as Doc;
}

/** What the next change is measured by: the portfolio that was open at the last one. */
function knownOf(doc: Doc): Known {
  return (known ??= new Known(blank(doc)));
}

/** The settings, alerts and their history belong to the app: every tab has them, whichever portfolio it shows. */
function appWide(patch: Patch | null): Patch | null {
  if (patch === null || !('entries' in patch)) return null;
  const ofPortfolio = new Set<string>(diary().ownSettings);
  const entries = patch.entries.flatMap(([key, change]): typeof patch.entries => {
    if (key === 'alerts' || key === 'alertLog') return [[key, change]];
    if (key !== 'settings' || !change || !('entries' in change)) return [];
    const kept = change.entries.filter(([name]) => !ofPortfolio.has(name));
    return kept.length > 0 ? [[key, { entries: kept }]] : [];
  });
  return entries.length > 0 ? { entries } : null;
}

/** What of a note concerns the portfolio. */
function partFor(pf: string, note: Note | null): Patch | null {
  if (!note) return null;
  return note.pf === pf ? note.patch : appWide(note.patch);
}

/** What a note that is made now changes in the open diary. */
function take(key: string, text: string | null, doc: Doc): Patch | null {
  const note = noteOf(text, doc);
  made.set(key, note?.pf ?? null);
  const patch = partFor(idOf(doc), note);
  if (patch) keepLaterAccount(key, patch);
  return patch;
}

/** Makes a noted change in the open diary. False when it says nothing new there. */
export function hear(key: string, text: string, doc: Doc): boolean {
  const patch = made.has(key) ? null : take(key, text, doc);
  if (!patch) return false;
  knownOf(doc).takeOn(doc, patch);
  return true;
}

/** Makes the changes of every note that is still there. */
export function hearAll(doc: Doc): boolean {
  return noteKeys()
    .map((key) => hear(key, readText(key) ?? '', doc))
    .includes(true);
}

/** The diary as its file holds it takes on the notes; so the disk and the other tabs know it. */
export function remember(doc: Doc): void {
  for (const key of noteKeys()) {
    const patch = take(key, readText(key), doc);
    if (!patch) continue;
    applied(doc, patch);
    doc.updatedAt = Math.max(doc.updatedAt || 0, momentOf(key));
  }
  known = new Known(doc, true);
}

/**
 * Closed days of the open diary are about to be changed in place. Right after a start the disk's days may not all be
 * known yet, and a changed one would pass for what the disk has: it would never be written.
 */
export function knowDays(): void {
  known?.knowDays();
}

/** A sum of portfolios is made anew from its members whenever it opens; its file holds their names only. */
function isSum(doc: Doc): boolean {
  return diary().filed(doc) !== doc;
}

/** A portfolio's file with all that was noted since it was written. */
export function withNotes(file: Doc): Doc {
  for (const key of noteKeys()) {
    const later = partFor(idOf(file), noteOf(readText(key), file));
    if (later) applied(file, later);
  }
  return file;
}

/** Takes over what another tab changed in the file of the portfolio that is open here. */
export function hearFile(theirs: Doc | null, doc: Doc, except: readonly string[] = []): boolean {
  const before = knownOf(doc);
  const pf = idOf(doc);
  if (!theirs || idOf(theirs) !== pf || before.pf !== pf || isSum(doc)) return false;
  const patch = before.changesIn(withNotes(theirs), except);
  if (!patch) return false;
  takeAccountWhole(patch, theirs.settings);
  before.takeOn(doc, patch);
  return true;
}

/**
 * A leader that closed just now may have written after this tab took over with the file as it found it:
 * what the late one says beyond that holds as well.
 */
export function hearLate(found: string | null, late: string, doc: Doc): boolean {
  const [before, theirs] = [parsed<Doc>(found), parsed<Doc>(late)];
  const pf = idOf(doc);
  if (!before || !theirs || idOf(before) !== pf || idOf(theirs) !== pf || isSum(doc)) return false;
  for (const field of ['updatedAt', 'live', 'settings']) Reflect.set(theirs, field, Reflect.get(before, field));
  const patch = changesBetween(before, theirs);
  if (patch) knownOf(doc).takeOn(doc, patch);
  return patch !== null;
}

function put(key: string, pf: string, patch: Patch): void {
  made.set(key, pf);
  writeText(key, JSON.stringify({ pf, patch } satisfies Note));
}

/** Notes what changed in the open diary since the last time. False when a note can't say it: the file itself must. */
export function tell(doc: Doc): boolean {
  const before = knownOf(doc);
  const pf = idOf(doc);
  const switched = before.pf !== pf;
  const difference = before.changesIn(doc);
  // The portfolio that was opened stands in its file already: only what belongs to the app may be new.
  const patch = switched ? appWide(difference) : difference;
  if (switched) known = new Known(doc);
  if (!patch) return true;
  takeAccountWhole(patch, doc.settings);
  const key = nextKey();
  noteOwnAccount(key, patch);
  put(key, pf, patch);
  const sayable = fits(patch, before.form);
  if (!switched) before.learn(patch);
  return sayable;
}

function amount(): { notes: number; letters: number } {
  const keys = noteKeys();
  return { notes: keys.length, letters: keys.reduce((sum, key) => sum + (readText(key)?.length ?? 0), 0) };
}

/** Whether there are enough notes for the file to take them in when nobody waits, or so many that it must now. */
export function gathered(): 'few' | 'many' | 'too many' {
  const { notes, letters } = amount();
  const over = (most: typeof GATHERED | typeof TOO_MUCH): boolean => notes > most.notes || letters > most.letters;
  return over(TOO_MUCH) ? 'too many' : over(GATHERED) ? 'many' : 'few';
}

function madeOf(belongs: (pf: string | null) => boolean): string[] {
  return noteKeys().filter((key) => made.has(key) && belongs(made.get(key) ?? null));
}

/**
 * Without locks two tabs may write the file one over the other. So each note stays until every tab has long made it:
 * whichever file is the last one, the notes beside it say what it lacks.
 */
const isHeardByAll = (key: string): boolean => hasLocks() || Date.now() - momentOf(key) > MINUTE;

/** Notes that the file of the open portfolio is to take in. What is no note goes with them. */
export function notesOf(doc: Doc): string[] {
  return madeOf((pf) => pf === null || pf === idOf(doc)).filter(isHeardByAll);
}

/** Notes for portfolios that aren't open here. */
export function notesOfOthers(doc: Doc): string[] {
  return madeOf((pf) => pf !== null && pf !== idOf(doc));
}

/**
 * They go into those portfolios' own files. What of them belongs to the app stays a note, now of the open portfolio:
 * its file hasn't got it yet. The other tabs know the note by its name and don't make it again.
 */
export function fileOthers(doc: Doc): void {
  const files = new Map<string, Doc | null>();
  for (const key of notesOfOthers(doc)) {
    const note = noteOf(readText(key), doc);
    const text = note && readText(`pf-${note.pf}`);
    if (note && !files.has(note.pf)) files.set(note.pf, parsed<Doc>(text));
    const file = note && files.get(note.pf);
    // Of a damaged file a copy may come back, and this is the only place that has the entry.
    if (text && !file) continue;
    const shared = note && appWide(note.patch);
    if (file) applied(file, note.patch);
    if (shared) put(key, idOf(doc), shared);
    else deleteText(key);
  }
  for (const [pf, file] of files) if (file) writeText(`pf-${pf}`, JSON.stringify(file));
}
