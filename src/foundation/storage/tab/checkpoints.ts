/**
 * Checkpoints: files that will be written again with their change notes merged. Until the disk has accepted the file,
 * its notes stay. So a refused write loses nothing.
 */
import type { RecordChange } from '../database';

export interface Checkpoint {
  name: string;
  /**
   * The new text of the file, with its change notes merged. Null deletes the file, because the portfolio was deleted.
   */
  text: string | null;
  /** The changes that delete or replace the change notes that `text` already contains. */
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

  /** Whether a file that is being written already includes the change from this change note. */
  isNoteBeingMerged(note: string): boolean {
    return this.running.some(({ notes }) => notes.some(([name]) => name === note));
  }

  add(next: Checkpoint, basedOnText: string | null): void {
    this.pending.set(next.name, { ...next, over: basedOnText });
  }

  /** Starts the checkpoints whose file is unchanged; the others are outdated and dropped. */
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
