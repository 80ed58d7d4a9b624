/** Writes changes of files to the disk. Each write stores either all of its changes or none. */
import { type RecordChange, isLargeWrite, WriteConflict } from '../database';
import type { LeaderElection } from './leader-election';
import type { DiskPort } from './ports';
import type { ReconnectingDisk } from './reconnecting-disk';
import { getUndeletedNotes, type PendingChanges } from './pending-changes';
import type { WriteNumbers } from './write-numbers';

interface Given {
  port: DiskPort;
  disk: ReconnectingDisk;
  lead: LeaderElection;
  numbers: WriteNumbers;
  waiting: PendingChanges;
}

export class Transactions {
  /** A write that takes seconds, such as that of a restored backup. */
  long: Promise<unknown> | null = null;
  private underWay = 0;

  constructor(private readonly given: Given) {}

  get areDone(): boolean {
    return this.underWay === 0;
  }

  /** Each write of files has a unique number, even if two tabs write at the same time. */
  nextNumber(): number {
    const { numbers, port, lead: leaderElection } = this.given;
    return numbers.next(port.getLastWriteNumber(), leaderElection.hasLocks());
  }

  /**
   * Returns whether the disk has accepted the changes. Null means that another tab has written files that this one
   * doesn't know, so nothing was written.
   */
  async write(changes: readonly RecordChange[], writeNumber: number | null): Promise<boolean | null> {
    const { disk, lead: leaderElection, numbers, waiting } = this.given;
    const needed = waiting.needed(changes, this.areDone);
    this.underWay++;
    try {
      await disk.now.write(needed, writeNumber, leaderElection.hasLocks() ? undefined : numbers.snapshotKnownNumbers());
      waiting.written(changes);
      if (writeNumber !== null) numbers.heard(writeNumber);
      return true;
    } catch (error) {
      if (error instanceof WriteConflict) return null;
      console.warn('the storage is full or closed', error);
      return false;
    } finally {
      this.underWay--;
    }
  }

  /** Writes all pending changes, the notes first. */
  async writeAll(changes: RecordChange[], writeNumber: number | null): Promise<boolean | null> {
    // A long file may be refused, or remain unfinished when the page closes. The notes are written separately before
    // it, so that they are safe.
    const notes = getUndeletedNotes(changes);
    if (notes.length > 0 && notes.length < changes.length) void this.write(notes, null);
    const writing = this.write(changes, writeNumber);
    if (!isLargeWrite(changes)) return writing;
    this.long = writing;
    const ok = await writing;
    if (this.long === writing) this.long = null;
    return ok;
  }
}
