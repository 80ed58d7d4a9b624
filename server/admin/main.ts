/** `npm run admin`: whoever may run it on the server's machine moderates. It has no page and no path. */
import { settingsFrom } from '../settings';
import { explainStartupError } from '../startup-errors';
import { Mistake } from './command';
import { admin } from './commands';

try {
  console.log(admin(settingsFrom(process.env), process.argv.slice(2)));
} catch (error) {
  console.error(error instanceof Mistake ? error.message : (explainStartupError(error) ?? error));
  process.exitCode = 1;
}
