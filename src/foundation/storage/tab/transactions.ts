/** How changes of the files are written to the disk: each time all of them or none. */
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
  /** One that takes seconds, as that of a restored copy. */
  long: Promise<unknown> | null = null;
  private underWay = 0;

  constructor(private readonly given: Given) {}

  get areDone(): boolean {
    return this.underWay === 0;
  }

  /** Each write of files has a number of its own, also when two tabs write at the same moment. */
  nextNumber(): number {
    const { numbers, port, lead } = this.given;
    return numbers.next(port.getLastWriteNumber(), lead.hasLocks());
  }

  /**
   * Whether the disk took them. Null when another tab has written files that this one hasn't heard of: nothing was written
   * over them.
   */
  async write(changes: readonly RecordChange[], number: number | null): Promise<boolean | null> {
    const { disk, lead, numbers, waiting } = this.given;
    const needed = waiting.needed(changes, this.areDone);
    this.underWay++;
    try {
      await disk.now.write(needed, number, lead.hasLocks() ? undefined : numbers.snapshotKnownNumbers());
      waiting.written(changes);
      if (number !== null) numbers.heard(number);
      return true;
    } catch (error) {
      if (error instanceof WriteConflict) return null;
      console.warn('the storage is full or closed', error);
      return false;
    } finally {
      this.underWay--;
    }
  }

  /** The same for all that waits. */
  async writeAll(changes: RecordChange[], number: number | null): Promise<boolean | null> {
    // A long text may be refused, or be left half-way by a page that closes: it mustn't take the notes with it. The disk
    // keeps the order.
    const notes = getUndeletedNotes(changes);
    if (notes.length > 0 && notes.length < changes.length) void this.write(notes, null);
    const writing = this.write(changes, number);
    if (!isLargeWrite(changes)) return writing;
    this.long = writing;
    const ok = await writing;
    if (this.long === writing) this.long = null;
    return ok;
  }
}
