import type { Store } from '../database/store';

export interface Command {
  /** Its arguments, for the help: `<needed> [optional]`. */
  takes?: string;
  does: string;
  /** Gives the lines to print. */
  run(store: Store, words: readonly string[]): string[];
}

export type Commands = Readonly<Record<string, Command>>;

/** What was typed can't be done; the message says why. */
export class Mistake extends Error {}
