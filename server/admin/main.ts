/** `npm run admin`: whoever may run it on the server's machine moderates. It has no page and no path. */
import { parseSettings } from '../settings';
import { explainStartupError } from '../startup-errors';
import { AdminCommandError } from './command';
import { admin } from './commands';

try {
  console.log(admin(parseSettings(process.env), process.argv.slice(2)));
} catch (error) {
  console.error(error instanceof AdminCommandError ? error.message : (explainStartupError(error) ?? error));
  process.exitCode = 1;
}
