/**
 * What changes in the diary is put down as a note: "in portfolio main this operation was added". A note is small and on
 * the disk at once, so an entry that was confirmed rests on it; the diary's file, which may be long, takes the notes in
 * much later, and a start puts both together. So a portfolio is always its file with its notes, whoever reads it.
 *
 * Notes are also how several tabs of one browser keep one diary. Each reaches every other tab, which makes the same
 * change in its own open diary. Only the tab that leads writes the files, and takes away the notes that they then hold.
 * Only changes are passed on, never a whole diary in place of another one, so all tabs end with the union, in whatever
 * order and however late the notes come. For the same reason a note may be made twice: the second time says nothing new.
 */
import { uid } from '../../helpers';
import { MINUTE } from '../../time/durations';
import { isRecord, recordOrEmpty } from '../../type-guards';
import type { RecordChange } from '../database';
import { getPortfolioFileName, isChangeNote, CHANGE_NOTE_PREFIX } from '../keys';
import { parseJson } from '../parse-json';
import { applyPatch, createPatch, isPatch, type Patch } from '../patch';
import { type DiaryPort, type DiaryDocument, idOf, type DataOwner } from '../diary-port';
import { LatestDemoAccount, includeWholeDemoAccount } from './demo-account';
import { SharedSnapshot } from './shared-snapshot';
import { filterPatchByOwner } from './filter-patch-by-owner';
import type { FilesPort } from './ports';

interface Note {
  /** The portfolio, or `APP`. */
  pf: string;
  patch: Patch;
}

/** Whose notes the main file takes in, whichever portfolio it holds by then. No portfolio has such an id. */
const APP = '*';

/** What the notes need: the files among which they lie, the diary, and whether there can be only one tab that writes. */
export interface NotesPorts {
  files: FilesPort;
  diary(): Pick<DiaryPort, 'ownerOf' | 'filed'>;
  hasLocks(): boolean;
}

/** So much is kept in notes before the file takes them in: a start has to make each of them. */
const GATHERED = { notes: 30, letters: 300_000 } as const;
const TOO_MUCH = { notes: 200, letters: 3_000_000 } as const;

/** A list stays a list and the settings a record, whatever a note says. */
function fits(patch: Patch, doc: DiaryDocument): boolean {
  if (!('entries' in patch)) return false;
  return patch.entries.every(([key, change]) => {
    if (key === 'settings') return change !== null && 'entries' in change;
    if (!Array.isArray(Reflect.get(doc, key))) return true;
    return change !== null && ('to' in change ? Array.isArray(change.to) : 'by' in change);
  });
}

/** Null for whatever is no note: that is skipped, and taken away with the others. */
function noteOf(text: string | null, doc: DiaryDocument): Note | null {
  const note = parseJson<Partial<Note>>(text);
  const whole = isRecord(note) && typeof note.pf === 'string' && isPatch(note.patch) && fits(note.patch, doc);
  return whole ? (note as Note) : null;
}

const textOf = (note: Note): string => JSON.stringify(note);

const momentOf = (key: string): number => Number.parseInt(key.slice(CHANGE_NOTE_PREFIX.length), 36) || 0;

/** The forms of its lists and records, all of them empty. */
function blank(doc: DiaryDocument): DiaryDocument {
  const empty = Object.entries(doc).map(([key, value]) => [
    key,
    Array.isArray(value) ? [] : value && typeof value === 'object' ? {} : value,
  ]);
  return Object.fromEntries(empty) as DiaryDocument;
}

export class ChangeNotes {
  private known: SharedSnapshot | null = null;
  /** Notes whose change stands in the open diary. */
  private readonly made = new Set<string>();
  /** Whose each note is. */
  private readonly owners = new Map<string, { text: string | null; pf: string | null }>();
  private readonly account = new LatestDemoAccount();

  constructor(private readonly ports: NotesPorts) {}

  private keys(): string[] {
    return this.ports.files.names().filter(isChangeNote).toSorted();
  }

  /** Null for what is no note. */
  private ownerOf(key: string): string | null {
    const text = this.ports.files.read(key);
    const known = this.owners.get(key);
    if (known && known.text === text) return known.pf;
    const { pf } = recordOrEmpty(parseJson(text));
    const owner = typeof pf === 'string' ? pf : null;
    this.owners.set(key, { text, pf: owner });
    return owner;
  }

  /** Notes of this portfolio, and with null those that are none. */
  private keysOf(...owners: (string | null)[]): string[] {
    return this.keys().filter((key) => owners.includes(this.ownerOf(key)));
  }

  /** A new note stands behind those that are there, also when the clock was put back. */
  private nextKey(): string {
    return `${CHANGE_NOTE_PREFIX}${Math.max(Date.now(), momentOf(this.keys().at(-1) ?? '') + 1).toString(36)}-${uid()}`;
  }

  /** What the next change is measured by: the portfolio that was open at the last one. */
  private knownOf(doc: DiaryDocument): SharedSnapshot {
    return (this.known ??= new SharedSnapshot(blank(doc), this.ports.diary()));
  }

  /** What belongs to the app every tab has, whichever portfolio it shows. */
  private appWide(patch: Patch | null): Patch | null {
    return filterPatchByOwner(patch, this.ports.diary(), 'app', 'now');
  }

  /** What of a note concerns the portfolio. */
  private partFor(doc: DiaryDocument, text: string | null): Patch | null {
    const note = noteOf(text, doc);
    if (!note) return null;
    return note.pf === idOf(doc) ? note.patch : this.appWide(note.patch);
  }

  /** What a note that is made now changes in the open diary. */
  private take(key: string, text: string | null, doc: DiaryDocument): Patch | null {
    this.made.add(key);
    const patch = this.partFor(doc, text);
    if (patch) this.account.keep(key, patch);
    return patch;
  }

  /** Makes a noted change in the open diary. False when it says nothing new there. */
  applyNote(key: string, text: string | null, doc: DiaryDocument): boolean {
    const patch = this.made.has(key) ? null : this.take(key, text, doc);
    if (!patch) return false;
    // One that was told late takes nothing back that was noted after it.
    const later = this.keys().filter((other) => other > key && this.made.has(other));
    const patches = later.flatMap((other) => this.partFor(doc, this.ports.files.read(other)) ?? []);
    this.knownOf(doc).applyRemotePatch(doc, patch, patches);
    return true;
  }

  /** Makes the changes of every note that is still there. */
  applyAllNotes(doc: DiaryDocument): boolean {
    return this.keys()
      .map((key) => this.applyNote(key, this.ports.files.read(key), doc))
      .includes(true);
  }

  /** The diary as its file holds it takes on the notes; so the disk and the other tabs know it. */
  applyNotesOnLoad(doc: DiaryDocument): void {
    for (const key of this.keys()) {
      const patch = this.take(key, this.ports.files.read(key), doc);
      if (!patch) continue;
      applyPatch(doc, patch);
      doc.updatedAt = Math.max(doc.updatedAt || 0, momentOf(key));
    }
    this.known = new SharedSnapshot(doc, this.ports.diary());
  }

  /** A sum of portfolios is made anew from its members whenever it opens; its file holds their names only. */
  private isSum(doc: DiaryDocument): boolean {
    return this.ports.diary().filed(doc) !== doc;
  }

  /** A portfolio's file with all that was noted since it was written. */
  withNotes(file: DiaryDocument): DiaryDocument {
    for (const key of this.keys()) {
      const later = this.partFor(file, this.ports.files.read(key));
      if (later) applyPatch(file, later);
    }
    return file;
  }

  /**
   * Takes over what another tab changed in a file: of the portfolio that is open here, if it is its own, and of the app's
   * part, if it is the main one. A closed portfolio's holds that as it was when it closed.
   */
  mergeFile(theirs: DiaryDocument | null, doc: DiaryDocument, isMain = false): boolean {
    const before = this.knownOf(doc);
    const pf = idOf(doc);
    if (!theirs || before.pf !== pf) return false;
    const owners: DataOwner[] = isMain ? ['app'] : [];
    if (idOf(theirs) === pf && !this.isSum(doc)) owners.push('portfolio');
    const patch = filterPatchByOwner(before.createPatchTo(this.withNotes(theirs)), this.ports.diary(), ...owners);
    if (!patch) return false;
    includeWholeDemoAccount(patch, theirs.settings);
    before.applyRemotePatch(doc, patch);
    return true;
  }

  /**
   * A leader that closed just now may have written after this tab took over with the file as it found it:
   * what the late one says beyond that holds as well.
   */
  mergeLateFile(found: string | null, late: string, doc: DiaryDocument): boolean {
    const [before, theirs] = [parseJson<DiaryDocument>(found), parseJson<DiaryDocument>(late)];
    const pf = idOf(doc);
    if (!before || !theirs || idOf(before) !== pf || idOf(theirs) !== pf || this.isSum(doc)) return false;
    const patch = filterPatchByOwner(createPatch(before, theirs), this.ports.diary(), 'portfolio', 'app');
    if (patch) this.knownOf(doc).applyRemotePatch(doc, patch);
    return patch !== null;
  }

  /** Notes what changed in the open diary since the last time. False when a note can't say it: the file itself must. */
  tell(doc: DiaryDocument): boolean {
    const before = this.knownOf(doc);
    const pf = idOf(doc);
    const switched = before.pf !== pf;
    const difference = before.createPatchTo(doc);
    // The portfolio that was opened stands in its file already: only what belongs to the app may be new.
    const patch = switched ? this.appWide(difference) : difference;
    if (switched) this.known = new SharedSnapshot(doc, this.ports.diary());
    if (patch) {
      includeWholeDemoAccount(patch, doc.settings);
      this.write(pf, patch);
    }
    const sayable = !patch || fits(patch, before.form);
    if (!switched) before.updateSnapshot(doc, patch);
    return sayable;
  }

  /** What changed in the app's part is a note of its own. */
  private write(pf: string, patch: Patch): void {
    const diary = this.ports.diary();
    const isOfPortfolio = filterPatchByOwner(patch, diary, 'portfolio') !== null;
    const notes: [pf: string, patch: Patch | null][] = isOfPortfolio
      ? [
          [pf, filterPatchByOwner(patch, diary, 'portfolio', 'now')],
          [APP, filterPatchByOwner(patch, diary, 'app')],
        ]
      : [[APP, patch]];
    for (const [pf, patch] of notes) {
      if (!patch) continue;
      const key = this.nextKey();
      this.account.noted(key, patch);
      this.made.add(key);
      this.ports.files.write(key, textOf({ pf, patch }));
    }
  }

  /** Whether there are enough notes for the file to take them in when nobody waits, or so many that it must now. */
  getNoteBacklog(): 'few' | 'many' | 'too many' {
    const keys = this.keys();
    const letters = keys.reduce((sum, key) => sum + (this.ports.files.read(key)?.length ?? 0), 0);
    const over = (most: typeof GATHERED | typeof TOO_MUCH): boolean =>
      keys.length > most.notes || letters > most.letters;
    return over(TOO_MUCH) ? 'too many' : over(GATHERED) ? 'many' : 'few';
  }

  /**
   * Notes that the file of the open portfolio holds once it is written. What is no note goes with them. Without locks two
   * tabs may write the file one over the other. So each note stays until every tab has long made it: whichever file is
   * the last one, the notes beside it say what it lacks.
   */
  getNotesCoveredByFile(open: DiaryDocument): string[] {
    const isHeardByAll = (key: string): boolean => this.ports.hasLocks() || Date.now() - momentOf(key) > MINUTE;
    return this.keysOf(idOf(open), APP, null).filter((key) => this.made.has(key) && isHeardByAll(key));
  }

  /** Those of the main file's portfolio: all others have a file of their own. */
  private keysOfMain(): string[] {
    const { files } = this.ports;
    return this.keys().filter((key) => files.read(getPortfolioFileName(this.ownerOf(key) ?? '')) === null);
  }

  getMainFileNotes(): string[] {
    return this.keysOfMain().flatMap((key) => this.ports.files.read(key) ?? []);
  }

  /** The main file doesn't open: the diary that takes its place has nothing to do with its notes. */
  discardMainFileNotes(): void {
    this.keysOfMain().forEach((key) => this.ports.files.delete(key));
    this.known = null;
  }

  has(pf: string): boolean {
    return this.keysOf(pf).length > 0;
  }

  /** The portfolios besides the open one that have notes. */
  others(open: DiaryDocument): string[] {
    const owners = new Set(this.keys().map((key) => this.ownerOf(key)));
    return [...owners].filter((pf) => pf !== null && pf !== APP && pf !== idOf(open)) as string[];
  }

  /**
   * What becomes of this portfolio's notes when its file holds them all. Those of an earlier version also say what belongs
   * to the app: that stays a note.
   */
  getNotesCleanup(pf: string, open: DiaryDocument): RecordChange[] {
    return this.keysOf(pf).map((key) => {
      const note = pf === idOf(open) ? null : noteOf(this.ports.files.read(key), open);
      const shared = note && filterPatchByOwner(note.patch, this.ports.diary(), 'app');
      return [key, shared && textOf({ pf: APP, patch: shared })];
    });
  }
}
