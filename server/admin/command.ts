import type { DatabaseHandle } from '../database/handle';

export interface AdminCommand {
  /** Its arguments, for the help: `<needed> [optional]`. */
  parameters?: string;
  description: string;
  /** Gives the lines to print. */
  run(store: DatabaseHandle, words: readonly string[]): string[];
}

export type AdminCommands = Readonly<Record<string, AdminCommand>>;

/** What was typed can't be done; the message says why. */
export class AdminCommandError extends Error {}
