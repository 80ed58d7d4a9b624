/**
 * How several tabs of one browser keep one diary.
 *
 * What changes in a tab is put down as a note: "in portfolio main this operation was added". The
 * note lies among the diary's files and reaches every other tab, which makes the same change in its own open diary. The
 * tab that leads writes the files and takes away the notes that they now hold; a note whose writer
 * or leader closed stays until the next leader has written it. Only changes are passed on, never a
 * whole diary in place of another one, so all tabs end with the union, in whatever order and
 * however late the notes come.
 */
import { deepCopy, uid } from '../helpers';
import { isRecord } from '../untrusted';
import { keepLaterAccount, noteOwnAccount, takeAccountWhole } from './demo-account';
import { applied, changesBetween, isPatch, type Patch } from './patch';
import { QZ, type Namespace } from '../qz';
import { deleteText, parsed, readText, writeText } from './device';
import { isNote, NOTE } from './keys';
import { shelvedNames } from './shelf';

export type Doc = NonNullable<ReturnType<NonNullable<Namespace['engine']>['get']>>;

interface Note {
  /** The portfolio. */
  pf: string;
  patch: Patch;
}

/** Every tab keeps these by itself. */
const OWN_FIELDS = ['updatedAt', 'live'];

/** What the other tabs know of the open diary: its text as it was read, or a copy of its own. */
let known: string | Doc | null = null;
/** Notes whose change stands in the diary open here. */
const done = new Set<string>();

export function idOf(doc: Doc): string {
  return doc.pfId ?? 'main';
}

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

/** A new note stands behind those that are there, also when the clock was put back. */
function nextKey(): string {
  const last = Number.parseInt(noteKeys().at(-1)?.slice(NOTE.length) ?? '', 36) || 0;
  return `${NOTE}${Math.max(Date.now(), last + 1).toString(36)}-${uid()}`;
}

/** The forms of its lists and records, all of them empty. */
function blank(doc: Doc): Doc {
  const empty = Object.entries(doc).map(([key, value]) => [
    key,
    Array.isArray(value) ? [] : value && typeof value === 'object' ? {} : value,
  ]);
  return Object.fromEntries(empty) as Doc;
}

/** The copy that the next change is measured by: of the portfolio that was open at the last one. */
function knownOf(doc: Doc): Doc {
  const copy = (typeof known === 'string' ? parsed<Doc>(known) : known) ?? blank(doc);
  known = copy;
  return copy;
}

/** The settings, alerts and their history belong to the app: every tab has them, whichever portfolio it shows. */
function appWide(patch: Patch): Patch | null {
  if (!('entries' in patch)) return null;
  const ofPortfolio = new Set<string>(QZ.pf?.OWN);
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

function differenceOf(before: Doc, now: Doc): Patch | null {
  const patch = changesBetween(before, now);
  takeAccountWhole(patch, now.settings);
  return patch;
}

function change(doc: Doc, patch: Patch): void {
  applied(knownOf(doc), deepCopy(patch));
  applied(doc, deepCopy(patch));
}

/** Makes a noted change in the open diary. False when it says nothing new there. */
export function hear(key: string, text: string, doc: Doc): boolean {
  if (done.has(key)) return false;
  done.add(key);
  const patch = partFor(idOf(doc), noteOf(text, doc));
  if (!patch) return false;
  keepLaterAccount(key, patch);
  change(doc, patch);
  return true;
}

/** Makes the changes of every note that is still there. */
export function hearAll(doc: Doc): boolean {
  return noteKeys()
    .map((key) => hear(key, readText(key) ?? '', doc))
    .includes(true);
}

export function notesLeft(): boolean {
  return noteKeys().length > 0;
}

/** The diary that was read from this text takes on the notes; so the other tabs know it. */
export function remember(doc: Doc, text: string): void {
  known = text;
  hearAll(doc);
}

/** Makes in the open diary what changed between two versions of it. */
function takeOn(doc: Doc, before: Doc, theirs: Doc, except: readonly string[]): boolean {
  for (const field of [...OWN_FIELDS, ...except]) Object.assign(theirs, { [field]: Reflect.get(before, field) });
  const difference = differenceOf(before, theirs);
  if (difference) change(doc, difference);
  return difference !== null;
}

/**
 * Takes over what another tab changed in the file of the portfolio that is open here. A sum portfolio's
 * own file holds its members' names only; it is put together anew from them.
 */
export function hearFile(name: string, doc: Doc, except: readonly string[] = []): boolean {
  const theirs = parsed<Doc>(readText(name));
  const before = knownOf(doc);
  const pf = idOf(doc);
  if (!theirs || idOf(theirs) !== pf || idOf(before) !== pf || doc.settings.pfKind === 'sum') return false;
  for (const key of noteKeys()) {
    const later = partFor(pf, noteOf(readText(key), doc));
    if (later) applied(theirs, later);
  }
  return takeOn(doc, before, theirs, except);
}

/**
 * A leader that closed just now may have written after this tab took over with the file as it found it:
 * what the late one says beyond that holds as well.
 */
export function hearLate(found: string | null, late: string, doc: Doc): boolean {
  const [before, theirs] = [parsed<Doc>(found), parsed<Doc>(late)];
  const pf = idOf(doc);
  if (!before || !theirs || idOf(before) !== pf || idOf(theirs) !== pf || doc.settings.pfKind === 'sum') return false;
  return takeOn(doc, before, theirs, ['settings']);
}

/** Notes what changed in the open diary since the last time. */
export function tell(doc: Doc): void {
  const before = knownOf(doc);
  const pf = idOf(doc);
  const switched = idOf(before) !== pf;
  for (const field of OWN_FIELDS) Object.assign(before, { [field]: Reflect.get(doc, field) });
  const difference = differenceOf(before, doc);
  // The portfolio that was opened stands in its file already: only what belongs to the app may be new.
  const patch = switched && difference ? appWide(difference) : difference;
  if (switched) known = deepCopy(doc);
  if (!patch) return;
  const key = nextKey();
  done.add(key);
  noteOwnAccount(key, patch);
  writeText(key, JSON.stringify({ pf, patch } satisfies Note));
  if (!switched) applied(before, deepCopy(patch));
}

/** A change in a portfolio that isn't open here goes into that portfolio's own file. */
function fileAway({ pf, patch }: Note): void {
  const file = parsed<Doc>(readText(`pf-${pf}`));
  if (file) writeText(`pf-${pf}`, JSON.stringify(applied(file, patch)));
}

/** Goes with a write of the open diary: the notes that the files hold then are taken away. */
export function takeNotes(doc: Doc): void {
  for (const key of noteKeys().filter((one) => done.has(one))) {
    const note = noteOf(readText(key), doc);
    if (note && note.pf !== idOf(doc)) fileAway(note);
    deleteText(key);
  }
}
