/**
 * The entry point of `npm run admin`. Its commands need no login, because only the owner of the server's machine can
 * run them.
 */
import { parseSettings } from '../settings';
import { explainStartupError } from '../startup-errors';
import { AdminCommandError } from './command';
import { runAdminCommand } from './commands';

try {
  console.log(runAdminCommand(parseSettings(process.env), process.argv.slice(2)));
} catch (error) {
  console.error(error instanceof AdminCommandError ? error.message : (explainStartupError(error) ?? error));
  process.exitCode = 1;
}
