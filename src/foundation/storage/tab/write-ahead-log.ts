/**
 * The write-ahead log of the diary. Its entries are called change notes. Each records what one save has changed, for
 * example: "in portfolio main this operation was added". A note is usually small and on the disk at once, so a
 * confirmed entry is safe although the diary's file, which may be long, is written much later. When a portfolio is
 * read, its notes are applied to its file.
 * Notes also keep several browser tabs in sync. Each note is sent to all tabs, which apply it to their open diary. Only
 * the leader tab writes the files, and deletes the notes that are merged in them. Because the tabs apply only changes
 * and never replace a whole diary, all tabs end with the same data in whatever order the notes arrive. Applying a note
 * twice changes nothing.
 */
import { createUniqueId } from '../../helpers';
import { MINUTE } from '../../time/durations';
import { isRecord, recordOrEmpty } from '../../type-guards';
import type { RecordChange } from '../database';
import { getClosedPortfolioFileName, isDiaryChangeNote, CHANGE_NOTE_PREFIX } from '../keys';
import { parseJson } from '../parse-json';
import { applyPatch, createPatch, isDocumentPatch, type DocumentPatch } from '../patch';
import { type DiaryPort, type DiaryDocument, getPortfolioId, type DataOwner } from '../diary-port';
import { OutdatedDemoAccountFilter, includeWholeDemoAccountIfChanged } from './demo-account';
import { keepOnlyDaysPatch, removeDaysPatch, SavedDiarySnapshot } from './diary-snapshot';
import { filterPatchByOwner } from './filter-patch-by-owner';
import type { DiaryFilesPort } from './ports';

interface Note {
  /** The id of the portfolio that the note changes, or `APP_OWNER` for data that belongs to all portfolios. */
  pf: string;
  patch: DocumentPatch;
}

/**
 * Takes the place of the portfolio's id in a change note about data that belongs to all portfolios. Such notes are
 * merged into the main file, whichever portfolio it holds. No portfolio has this id.
 */
const APP_OWNER = '*';

export interface WriteAheadLogPorts {
  files: DiaryFilesPort;
  diary(): Pick<DiaryPort, 'ownerOf' | 'filed'>;
  hasLocks(): boolean;
}

/**
 * If there are more change notes than this, or more characters in them, they are merged into the main file when the
 * user is idle. Otherwise the app would start slowly, because it applies all notes at each start.
 */
const MERGE_THRESHOLD = { notes: 30, letters: 300_000 } as const;
const FORCED_MERGE_THRESHOLD = { notes: 200, letters: 3_000_000 } as const;

/** Whether a patch keeps the types of the diary's fields: lists stay lists, and the settings stay a record. */
function keepsFieldTypes(patch: DocumentPatch, doc: DiaryDocument): boolean {
  if (!('entries' in patch)) return false;
  return patch.entries.every(([key, change]) => {
    if (key === 'settings') return change !== null && 'entries' in change;
    if (!Array.isArray(Reflect.get(doc, key))) return true;
    return change !== null && ('to' in change ? Array.isArray(change.to) : 'by' in change);
  });
}

/**
 * Parses the text of a change note, in which a tab stores changes of the diary. Returns null if the note is invalid.
 */
function parseNote(text: string | null, doc: DiaryDocument): Note | null {
  const note = parseJson<Partial<Note>>(text);
  const isValid =
    isRecord(note) && typeof note.pf === 'string' && isDocumentPatch(note.patch) && keepsFieldTypes(note.patch, doc);
  return isValid ? (note as Note) : null;
}

const serializeNote = (note: Note): string => JSON.stringify(note);

const getNoteTime = (key: string): number => Number.parseInt(key.slice(CHANGE_NOTE_PREFIX.length), 36) || 0;

/** Copies the structure of a diary, with all lists and records empty. */
function createEmptyCopy(doc: DiaryDocument): DiaryDocument {
  const empty = Object.entries(doc).map(([key, value]) => [
    key,
    Array.isArray(value) ? [] : value && typeof value === 'object' ? {} : value,
  ]);
  return Object.fromEntries(empty) as DiaryDocument;
}

export class WriteAheadLog {
  private snapshot: SavedDiarySnapshot | null = null;
  /** The keys of change notes that the open diary already contains or that don't concern it. */
  private readonly appliedKeys = new Set<string>();
  /**
   * The cached portfolio id (`pf`) of each change note, by the note's key. The id is read again if the note's text is
   * no longer `text`.
   */
  private readonly ownerCache = new Map<string, { text: string | null; pf: string | null }>();
  private readonly latestDemoAccount = new OutdatedDemoAccountFilter();

  constructor(private readonly ports: WriteAheadLogPorts) {}

  private listKeys(): string[] {
    return this.ports.files.names().filter(isDiaryChangeNote).toSorted();
  }

  /**
   * Returns the id of the portfolio to which a change note belongs, or `APP_OWNER` if the note changes data that all
   * portfolios share. Returns null for an invalid note that contains no such id.
   */
  private getNoteOwner(key: string): string | null {
    const text = this.ports.files.read(key);
    const known = this.ownerCache.get(key);
    if (known && known.text === text) return known.pf;
    const { pf: portfolioId } = recordOrEmpty(parseJson(text));
    const owner = typeof portfolioId === 'string' ? portfolioId : null;
    this.ownerCache.set(key, { text, pf: owner });
    return owner;
  }

  /**
   * Returns the keys of the change notes that belong to the given owners. An owner is the id of a portfolio, or
   * `APP_OWNER` for data shared by all portfolios. Null selects the invalid notes.
   */
  private listKeysOfOwners(...owners: (string | null)[]): string[] {
    return this.listKeys().filter((key) => owners.includes(this.getNoteOwner(key)));
  }

  /** Creates a key that sorts behind all existing notes, even when the clock was set back. */
  private createKey(): string {
    return `${CHANGE_NOTE_PREFIX}${Math.max(Date.now(), getNoteTime(this.listKeys().at(-1) ?? '') + 1).toString(36)}-${createUniqueId()}`;
  }

  /**
   * Returns the snapshot of the diary as it was last saved. New changes are found by comparing the open diary with this
   * snapshot. If there is none yet, an empty one is created, so that everything counts as changed.
   */
  private getSnapshot(doc: DiaryDocument): SavedDiarySnapshot {
    return (this.snapshot ??= new SavedDiarySnapshot(createEmptyCopy(doc), this.ports.diary()));
  }

  /**
   * Returns the part of a patch that changes data shared by all portfolios; null if there is none. Every tab needs
   * these changes, whichever portfolio it shows.
   */
  private selectSharedChanges(patch: DocumentPatch | null): DocumentPatch | null {
    return filterPatchByOwner(patch, this.ports.diary(), 'app', 'now');
  }

  /**
   * Returns the changes of a change note that concern this diary, or null if there are none. `text` is the stored note.
   */
  private selectChangesFor(doc: DiaryDocument, text: string | null): DocumentPatch | null {
    const note = parseNote(text, doc);
    if (!note) return null;
    return note.pf === getPortfolioId(doc) ? note.patch : this.selectSharedChanges(note.patch);
  }

  /**
   * Reads a change note and marks it as applied. Returns the changes that concern the open diary, or null if there are
   * none or the note is invalid. The demo account is left out if this tab already has a newer version of it.
   */
  private readNewNote(key: string, text: string | null, doc: DiaryDocument): DocumentPatch | null {
    this.appliedKeys.add(key);
    const patch = this.selectChangesFor(doc, text);
    if (patch) this.latestDemoAccount.removeOutdatedAccount(key, patch);
    return patch;
  }

  /** Applies a note to the open diary. Returns false if the note was applied before or doesn't concern this diary. */
  applyNote(key: string, text: string | null, doc: DiaryDocument): boolean {
    const patch = this.appliedKeys.has(key) ? null : this.readNewNote(key, text, doc);
    if (!patch) return false;
    // A note that arrives late must not undo the changes of newer notes.
    const later = this.listKeys().filter((other) => other > key && this.appliedKeys.has(other));
    const patches = later.flatMap((other) => this.selectChangesFor(doc, this.ports.files.read(other)) ?? []);
    this.getSnapshot(doc).applyRemotePatch(doc, patch, patches);
    return true;
  }

  /**
   * Applies the change notes that haven't been applied to the open diary yet. Returns whether at least one of them
   * concerned this diary.
   */
  applyAllNotes(doc: DiaryDocument): boolean {
    return this.listKeys()
      .map((key) => this.applyNote(key, this.ports.files.read(key), doc))
      .includes(true);
  }

  /**
   * Applies the change notes to a diary that was just read from its file, because the file may lack their changes.
   * Changes that don't concern this diary are skipped. The result is recorded as the state that the disk and the other
   * tabs know.
   */
  applyNotesOnLoad(doc: DiaryDocument): void {
    for (const key of this.listKeys()) {
      const patch = this.readNewNote(key, this.ports.files.read(key), doc);
      if (!patch) continue;
      applyPatch(doc, patch);
      doc.updatedAt = Math.max(doc.updatedAt || 0, getNoteTime(key));
    }
    this.snapshot = new SavedDiarySnapshot(doc, this.ports.diary());
  }

  /**
   * Whether this is a combined portfolio. Such a portfolio takes its data from its members whenever it is opened, so
   * its file doesn't contain that data.
   */
  private isCombinedPortfolio(doc: DiaryDocument): boolean {
    return this.ports.diary().filed(doc) !== doc;
  }

  /**
   * Applies the portfolio's notes to the content of its file. From the notes of other portfolios, only changes of data
   * that all portfolios share are applied. Changes `file` and returns it.
   */
  applyNotesToFile(file: DiaryDocument): DiaryDocument {
    for (const key of this.listKeys()) {
      const later = this.selectChangesFor(file, this.ports.files.read(key));
      if (later) applyPatch(file, later);
    }
    return file;
  }

  /**
   * Merges the changes that another tab has written to a file into the open diary. The portfolio's data is merged only
   * if the file belongs to the open portfolio. Data shared by all portfolios is merged only from the main file, because
   * it may be outdated in other files.
   */
  mergeFile(otherDoc: DiaryDocument | null, doc: DiaryDocument, isMain = false): boolean {
    const before = this.getSnapshot(doc);
    const portfolioId = getPortfolioId(doc);
    if (!otherDoc || before.portfolioId !== portfolioId) return false;
    const owners: DataOwner[] = isMain ? ['app'] : [];
    if (getPortfolioId(otherDoc) === portfolioId && !this.isCombinedPortfolio(doc)) owners.push('portfolio');
    const patch = filterPatchByOwner(
      before.createPatchTo(this.applyNotesToFile(otherDoc)),
      this.ports.diary(),
      ...owners,
    );
    if (!patch) return false;
    includeWholeDemoAccountIfChanged(patch, otherDoc.settings);
    before.applyRemotePatch(doc, patch);
    return true;
  }

  /**
   * Merges changes that the previous leader tab wrote to the main file while it was closing, when this tab was already
   * the leader. `previousText` is the file's text before that write. Returns false if nothing was merged.
   */
  mergeLateFile(previousText: string | null, lateText: string, doc: DiaryDocument): boolean {
    const [before, theirs] = [parseJson<DiaryDocument>(previousText), parseJson<DiaryDocument>(lateText)];
    const portfolioId = getPortfolioId(doc);
    if (
      !before ||
      !theirs ||
      getPortfolioId(before) !== portfolioId ||
      getPortfolioId(theirs) !== portfolioId ||
      this.isCombinedPortfolio(doc)
    )
      return false;
    const patch = filterPatchByOwner(createPatch(before, theirs), this.ports.diary(), 'portfolio', 'app');
    if (patch) this.getSnapshot(doc).applyRemotePatch(doc, patch);
    return patch !== null;
  }

  /**
   * Writes notes of everything that has changed in the open diary since the last call. Returns false when a note can't
   * express the change, so that the whole file must be written.
   */
  recordChanges(doc: DiaryDocument): boolean {
    const before = this.getSnapshot(doc);
    const portfolioId = getPortfolioId(doc);
    const switched = before.portfolioId !== portfolioId;
    const difference = before.createPatchTo(doc);
    // The newly opened portfolio is already in its file, so only data shared by all portfolios can be new.
    const patch = switched ? this.selectSharedChanges(difference) : difference;
    if (switched) this.snapshot = new SavedDiarySnapshot(doc, this.ports.diary());
    if (patch) {
      includeWholeDemoAccountIfChanged(patch, doc.settings);
      this.writeNotes(portfolioId, patch);
    }
    const canBeRecorded = !patch || keepsFieldTypes(patch, before.emptyDiary);
    if (!switched) before.updateSnapshot(doc, patch);
    return canBeRecorded;
  }

  /**
   * Writes the changes as separate change notes: one for the days, one for the portfolio's other data, and one for data
   * shared by all portfolios. A note with many days may be too long for the copy that is saved when the page closes. A
   * new operation isn't lost then, because it is in another, short note.
   */
  private writeNotes(portfolioId: string, patch: DocumentPatch): void {
    const diary = this.ports.diary();
    const isOfPortfolio = filterPatchByOwner(patch, diary, 'portfolio') !== null;
    const notes: [pf: string, patch: DocumentPatch | null][] = isOfPortfolio
      ? [
          [portfolioId, filterPatchByOwner(removeDaysPatch(patch), diary, 'portfolio', 'now')],
          [portfolioId, filterPatchByOwner(keepOnlyDaysPatch(patch), diary, 'portfolio')],
          [APP_OWNER, filterPatchByOwner(patch, diary, 'app')],
        ]
      : [[APP_OWNER, patch]];
    for (const [portfolioId, patch] of notes) {
      if (!patch) continue;
      const key = this.createKey();
      this.latestDemoAccount.recordOwnChange(key, patch);
      this.appliedKeys.add(key);
      this.ports.files.write(key, serializeNote({ pf: portfolioId, patch }));
    }
  }

  /**
   * Returns how urgently the change notes must be merged into the main file: "many" means when the user is idle, and
   * "too many" means with the next save.
   */
  getNoteBacklog(): 'few' | 'many' | 'too many' {
    const keys = this.listKeys();
    const length = keys.reduce((sum, key) => sum + (this.ports.files.read(key)?.length ?? 0), 0);
    const over = (most: typeof MERGE_THRESHOLD | typeof FORCED_MERGE_THRESHOLD): boolean =>
      keys.length > most.notes || length > most.letters;
    return over(FORCED_MERGE_THRESHOLD) ? 'too many' : over(MERGE_THRESHOLD) ? 'many' : 'few';
  }

  /**
   * Returns the keys of the change notes that are no longer needed once the open portfolio's file is written. Invalid
   * notes are included. On a page without HTTPS, each note is kept for at least a minute, because two tabs may
   * overwrite each other's file there.
   */
  getNotesCoveredByFile(open: DiaryDocument): string[] {
    const isAppliedByAllTabs = (key: string): boolean =>
      this.ports.hasLocks() || Date.now() - getNoteTime(key) > MINUTE;
    return this.listKeysOfOwners(getPortfolioId(open), APP_OWNER, null).filter(
      (key) => this.appliedKeys.has(key) && isAppliedByAllTabs(key),
    );
  }

  /**
   * The keys of the main file's change notes: those of the portfolio that the file holds, those of data shared by all
   * portfolios, and invalid ones.
   */
  private listMainFileKeys(): string[] {
    const { files } = this.ports;
    return this.listKeys().filter(
      (key) => files.read(getClosedPortfolioFileName(this.getNoteOwner(key) ?? '')) === null,
    );
  }

  getMainFileNotes(): string[] {
    return this.listMainFileKeys().flatMap((key) => this.ports.files.read(key) ?? []);
  }

  /**
   * Deletes the change notes that belong to the main file. Called when this file can't be opened, after the file and
   * its notes were copied. The notes must not be applied to the new diary that replaces the file.
   */
  discardMainFileNotes(): void {
    this.listMainFileKeys().forEach((key) => this.ports.files.delete(key));
    this.snapshot = null;
  }

  hasNotes(portfolioId: string): boolean {
    return this.listKeysOfOwners(portfolioId).length > 0;
  }

  /** The ids of all portfolios with change notes, except the open one. A deleted portfolio may be among them. */
  listOtherPortfoliosWithNotes(open: DiaryDocument): string[] {
    const owners = new Set(this.listKeys().map((key) => this.getNoteOwner(key)));
    return [...owners].filter(
      (portfolioId) => portfolioId !== null && portfolioId !== APP_OWNER && portfolioId !== getPortfolioId(open),
    ) as string[];
  }

  /**
   * Returns the changes that remove a portfolio's change notes from the disk. This is done when the portfolio's file is
   * written, or when the portfolio was deleted. A note from an earlier version of the app may also contain data shared
   * by all portfolios. If the portfolio isn't the open one, such a note is replaced by a note with only the shared
   * data.
   */
  getNotesCleanup(portfolioId: string, open: DiaryDocument): RecordChange[] {
    return this.listKeysOfOwners(portfolioId).map((key) => {
      const note = portfolioId === getPortfolioId(open) ? null : parseNote(this.ports.files.read(key), open);
      const shared = note && filterPatchByOwner(note.patch, this.ports.diary(), 'app');
      return [key, shared && serializeNote({ pf: APP_OWNER, patch: shared })];
    });
  }
}
