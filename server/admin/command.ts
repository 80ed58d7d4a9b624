/** The type of the commands that `npm run admin` offers, and the error with which a command refuses to run. */
import type { DatabaseHandle } from '../database/handle';

export interface AdminCommand {
  /**
   * The command's arguments as the help text shows them: `<required> [optional]`. A call with fewer arguments than the
   * required ones is refused.
   */
  parameters?: string;
  description: string;
  /** Runs the command and returns the lines to print. */
  run(store: DatabaseHandle, args: readonly string[]): string[];
}

export type AdminCommands = Readonly<Record<string, AdminCommand>>;

/** An error whose message explains to the admin why a command can't be run. */
export class AdminCommandError extends Error {}
