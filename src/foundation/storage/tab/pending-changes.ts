/** Changes of the diary's files in their order, until the disk has them. */
import type { RecordChange } from '../database';
import { isChangeNote } from '../keys';
import type { FilesPort } from './ports';

export const isAddedNote = ([name, text]: RecordChange): boolean => isChangeNote(name) && text !== null;

/** New notes that aren't taken away again. */
export function getUndeletedNotes(changes: readonly RecordChange[]): RecordChange[] {
  const last = new Map(changes);
  return changes.filter((change) => isAddedNote(change) && last.get(change[0]) !== null);
}

export class PendingChanges {
  private changes: RecordChange[] = [];
  /** Those of them that a transaction holds now. */
  private readonly underWay = new Set<RecordChange>();
  /** What the disk still holds of these files: one that is put back as it was needs no room. */
  private readonly onDisk = new Map<string, string | null>();

  get isEmpty(): boolean {
    return this.changes.length === 0;
  }

  get hasFiles(): boolean {
    return this.changes.some(([name]) => !isChangeNote(name));
  }

  hasAny(changes: readonly RecordChange[]): boolean {
    return this.changes.some((change) => changes.includes(change));
  }

  get isUnderWay(): boolean {
    return this.changes.every((change) => this.underWay.has(change));
  }

  get all(): readonly RecordChange[] {
    return this.changes;
  }

  has(name: string): boolean {
    return this.changes.some(([other]) => other === name);
  }

  /** `before`: what the disk holds, when that is known. */
  add(change: RecordChange, before?: string | null): void {
    const [name] = change;
    if (before !== undefined && !this.has(name)) this.onDisk.set(name, before);
    // The other tabs need every note, and of a file its last text.
    if (!isChangeNote(name)) this.changes = this.changes.filter(([other, older]) => other !== name || older === null);
    this.changes.push(change);
  }

  /**
   * The transaction before this one may still fail, so its files are written again. A new note stands for itself, and may
   * be in a file that is being written: it mustn't come back.
   */
  next(withFiles: boolean): RecordChange[] {
    return this.changes.filter((change) => !this.underWay.has(change) || (withFiles && !isAddedNote(change)));
  }

  /** Without what the disk holds anyway. `alone`: nothing else is being written. */
  needed(changes: readonly RecordChange[], alone: boolean): RecordChange[] {
    return [...new Map(changes)].filter(([name, text]) => !alone || text !== this.onDisk.get(name));
  }

  begun(changes: readonly RecordChange[]): void {
    for (const change of changes) this.underWay.add(change);
  }

  ended(changes: readonly RecordChange[]): void {
    for (const change of changes) this.underWay.delete(change);
  }

  written(changes: readonly RecordChange[]): void {
    for (const [name] of changes) this.onDisk.delete(name);
  }

  drop(dropped: (change: RecordChange) => boolean): void {
    this.changes = this.changes.filter((change) => !dropped(change));
  }

  /** The files as the disk has them, to be read only; null when that isn't known. */
  getFilesOnDisk(files: FilesPort): FilesPort | null {
    if (!this.changes.every(([name]) => this.onDisk.has(name))) return null;
    const read = (name: string): string | null => (this.has(name) ? (this.onDisk.get(name) ?? null) : files.read(name));
    const names = (): string[] =>
      [...new Set([...files.names(), ...this.onDisk.keys()])].filter((name) => read(name) !== null);
    return { read, names, write: () => false, delete() {} };
  }

  /** Nothing is known of the disk any more. */
  forgetDisk(): void {
    this.onDisk.clear();
  }
}
