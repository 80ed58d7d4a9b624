/**
 * A checkpoint writes a file again with its change notes merged into it. The notes stay until the disk has accepted the
 * file, so a failed write loses nothing.
 */
import type { RecordChange } from '../database';

export interface Checkpoint {
  name: string;
  /**
   * The new text of the file. It includes the changes that were stored separately as change notes. Null if the
   * portfolio was deleted and has no file any more, so that only its change notes must be removed.
   */
  text: string | null;
  /**
   * The changes that delete the file's change notes, which are no longer needed once `text` is written. A note that
   * also contains data shared by all portfolios is replaced by one with only this data. Written in the same transaction
   * as `text`.
   */
  notes: readonly RecordChange[];
  /** Called when the file is on the disk, unless the file was changed again in the meantime. */
  onWritten?(): void;
}

export const listCheckpointChanges = ({ name, text, notes }: Checkpoint): RecordChange[] => [[name, text], ...notes];

export class WriteAheadLogCheckpointQueue {
  /**
   * The checkpoints that aren't being written yet. `over` is the file's text when the checkpoint was scheduled. If the
   * file has another text later, the checkpoint is outdated.
   */
  private readonly pending = new Map<string, Checkpoint & { over: string | null }>();
  private running: readonly Checkpoint[] = [];

  get areDone(): boolean {
    return this.pending.size === 0 && this.running.length === 0;
  }

  /** Whether a checkpoint that is just being written to the disk includes the changes of this change note. */
  isNoteBeingMerged(note: string): boolean {
    return this.running.some(({ notes }) => notes.some(([name]) => name === note));
  }

  add(next: Checkpoint, basedOnText: string | null): void {
    this.pending.set(next.name, { ...next, over: basedOnText });
  }

  /**
   * Empties the queue and returns the checkpoints that can be written now. The others are dropped, because their file
   * has changed since they were added, or because this tab isn't the leader.
   */
  begin(isUnchanged: (name: string, text: string | null) => boolean): Checkpoint[] {
    const begun = [...this.pending.values()].filter(({ name, over }) => isUnchanged(name, over));
    this.pending.clear();
    this.running = [...this.running, ...begun];
    return begun;
  }

  end(begun: readonly Checkpoint[]): void {
    this.running = this.running.filter((one) => !begun.includes(one));
  }
}
