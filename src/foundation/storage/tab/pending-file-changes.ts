/** The changes of the diary's files that aren't on the disk yet, in their order. */
import type { RecordChange } from '../database';
import { isDiaryChangeNote } from '../keys';
import type { DiaryFilesPort } from './ports';

export const isAddedNote = ([name, text]: RecordChange): boolean => isDiaryChangeNote(name) && text !== null;

/**
 * Returns those of `changes` that add a change note, which is a record of an edit that the portfolios' files don't
 * contain yet. A note that a later change deletes again is left out.
 */
export function listUndeletedNewChangeNotes(changes: readonly RecordChange[]): RecordChange[] {
  const last = new Map(changes);
  return changes.filter((change) => isAddedNote(change) && last.get(change[0]) !== null);
}

export class PendingFileChanges {
  private changes: RecordChange[] = [];
  /** The changes that are part of a running transaction. */
  private readonly beingWritten = new Set<RecordChange>();
  /** The text that the disk has for each changed file. A file that returns to this text needn't be written. */
  private readonly textsOnDisk = new Map<string, string | null>();

  get isEmpty(): boolean {
    return this.changes.length === 0;
  }

  get hasFiles(): boolean {
    return this.changes.some(([name]) => !isDiaryChangeNote(name));
  }

  hasAny(changes: readonly RecordChange[]): boolean {
    return this.changes.some((change) => changes.includes(change));
  }

  get isAllBeingWritten(): boolean {
    return this.changes.every((change) => this.beingWritten.has(change));
  }

  get all(): readonly RecordChange[] {
    return this.changes;
  }

  has(name: string): boolean {
    return this.changes.some(([other]) => other === name);
  }

  /**
   * Adds a change that must be written to the disk. `textOnDisk` is what the disk contains for this file before the
   * change: null if the file doesn't exist there, undefined if the content isn't known.
   */
  add(change: RecordChange, textOnDisk?: string | null): void {
    const [name] = change;
    if (textOnDisk !== undefined && !this.has(name)) this.textsOnDisk.set(name, textOnDisk);
    // The other tabs need every note, but only the last text of a file.
    if (!isDiaryChangeNote(name))
      this.changes = this.changes.filter(([other, older]) => other !== name || older === null);
    this.changes.push(change);
  }

  /**
   * Returns the changes for the next transaction. Changes that a running transaction is already writing are left out.
   * With `withFiles`, only new change notes are left out: changed files and deletions are written again, because the
   * running transaction may fail. A note isn't written again, because it could reappear after it was merged into a file
   * and deleted.
   */
  listNextChanges(withFiles: boolean): RecordChange[] {
    return this.changes.filter((change) => !this.beingWritten.has(change) || (withFiles && !isAddedNote(change)));
  }

  /**
   * Returns the last change of each file, without files whose text on the disk is already the same. While another write
   * is running (`isOnlyWrite` is false), the text on the disk may still change, so no file is left out.
   */
  selectNeededChanges(changes: readonly RecordChange[], isOnlyWrite: boolean): RecordChange[] {
    return [...new Map(changes)].filter(([name, text]) => !isOnlyWrite || text !== this.textsOnDisk.get(name));
  }

  markStarted(changes: readonly RecordChange[]): void {
    for (const change of changes) this.beingWritten.add(change);
  }

  markEnded(changes: readonly RecordChange[]): void {
    for (const change of changes) this.beingWritten.delete(change);
  }

  markWritten(changes: readonly RecordChange[]): void {
    for (const [name] of changes) this.textsOnDisk.delete(name);
  }

  remove(isRemoved: (change: RecordChange) => boolean): void {
    this.changes = this.changes.filter((change) => !isRemoved(change));
  }

  /** A read-only view of the files as they are on the disk; null when that isn't known. */
  getFilesOnDisk(files: DiaryFilesPort): DiaryFilesPort | null {
    if (!this.changes.every(([name]) => this.textsOnDisk.has(name))) return null;
    const read = (name: string): string | null =>
      this.has(name) ? (this.textsOnDisk.get(name) ?? null) : files.read(name);
    const names = (): string[] =>
      [...new Set([...files.names(), ...this.textsOnDisk.keys()])].filter((name) => read(name) !== null);
    return { read, names, write: () => false, delete() {} };
  }

  forgetTextsOnDisk(): void {
    this.textsOnDisk.clear();
  }
}
