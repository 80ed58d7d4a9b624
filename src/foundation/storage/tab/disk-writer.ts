/** Writes changes of files to the disk. Each write stores either all of its changes or none. */
import { type RecordChange, isLargeWrite, WriteConflictError } from '../database';
import type { LeaderElection } from './leader-election';
import type { DiskPort } from './ports';
import type { ReconnectingDisk } from './reconnecting-disk';
import { listUndeletedNewChangeNotes, type PendingFileChanges } from './pending-file-changes';
import type { WriteNumberTracker } from './write-number-tracker';

interface Dependencies {
  port: DiskPort;
  disk: ReconnectingDisk;
  lead: LeaderElection;
  writeNumbers: WriteNumberTracker;
  pendingChanges: PendingFileChanges;
}

export class DiskWriter {
  /**
   * The running write if it is large and may take seconds, for example after a backup was restored; otherwise null.
   * Later writes wait until this one has ended.
   */
  longWrite: Promise<unknown> | null = null;
  private activeWrites = 0;

  constructor(private readonly dependencies: Dependencies) {}

  get isIdle(): boolean {
    return this.activeWrites === 0;
  }

  /** Returns the number for the next write of files. The number is unique even if two tabs write at the same time. */
  createWriteNumber(): number {
    const { writeNumbers: numbers, port, lead: leaderElection } = this.dependencies;
    return numbers.createNumber(port.getLastWriteNumber(), leaderElection.hasLocks());
  }

  /**
   * Writes the changes and returns whether the disk has accepted them. Returns null if nothing was written, because
   * another tab has written files that this tab doesn't know.
   */
  async write(changes: readonly RecordChange[], writeNumber: number | null): Promise<boolean | null> {
    const { disk, lead: leaderElection, writeNumbers: numbers, pendingChanges: waiting } = this.dependencies;
    const needed = waiting.selectNeededChanges(changes, this.isIdle);
    this.activeWrites++;
    try {
      await disk.current.write(
        needed,
        writeNumber,
        leaderElection.hasLocks() ? undefined : numbers.snapshotKnownNumbers(),
      );
      waiting.markWritten(changes);
      if (writeNumber !== null) numbers.recordWritten(writeNumber);
      return true;
    } catch (error) {
      if (error instanceof WriteConflictError) return null;
      console.warn('the storage is full or closed', error);
      return false;
    } finally {
      this.activeWrites--;
    }
  }

  /**
   * Writes the changes. New change notes are first written separately, so that they are safe even if the write of a
   * long file fails.
   */
  async writeAll(changes: RecordChange[], writeNumber: number | null): Promise<boolean | null> {
    // A long file may be refused, or remain unfinished when the page closes. The notes are written separately before
    // it, so that they are safe.
    const notes = listUndeletedNewChangeNotes(changes);
    if (notes.length > 0 && notes.length < changes.length) void this.write(notes, null);
    const writing = this.write(changes, writeNumber);
    if (!isLargeWrite(changes)) return writing;
    this.longWrite = writing;
    const ok = await writing;
    if (this.longWrite === writing) this.longWrite = null;
    return ok;
  }
}
