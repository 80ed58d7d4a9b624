/**
 * Files that are to be written anew with all that their notes say. Until the disk has one of them nothing changes here:
 * when it is refused, all rests on the notes as before, and nobody has lost anything.
 */
import type { RecordChange } from '../database';

export interface Checkpoint {
  name: string;
  /** Null for a portfolio that is gone. */
  text: string | null;
  /** What becomes of the notes. */
  notes: readonly RecordChange[];
  /** The disk has it. */
  done?(): void;
}

export const changesOf = ({ name, text, notes }: Checkpoint): RecordChange[] => [[name, text], ...notes];

export class Checkpoints {
  /** With the text that each of them was made from. */
  private readonly pending = new Map<string, Checkpoint & { over: string | null }>();
  private underWay: readonly Checkpoint[] = [];

  get areDone(): boolean {
    return this.pending.size === 0 && this.underWay.length === 0;
  }

  /** A file that is being written holds what this note says. */
  isNoteBeingMerged(note: string): boolean {
    return this.underWay.some(({ notes }) => notes.some(([name]) => name === note));
  }

  add(next: Checkpoint, over: string | null): void {
    this.pending.set(next.name, { ...next, over });
  }

  /** Of a file that has changed meanwhile another one will be made. */
  begin(isStill: (name: string, text: string | null) => boolean): Checkpoint[] {
    const begun = [...this.pending.values()].filter(({ name, over }) => isStill(name, over));
    this.pending.clear();
    this.underWay = [...this.underWay, ...begun];
    return begun;
  }

  end(begun: readonly Checkpoint[]): void {
    this.underWay = this.underWay.filter((one) => !begun.includes(one));
  }
}
