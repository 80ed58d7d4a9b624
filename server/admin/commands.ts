/** All that `npm run admin` can do. A room adds its table here. */
import { accessSync, constants, statSync } from 'node:fs';
import { API_LINKS } from '../api-links/commands';
import { MODERATION } from '../community/moderation/commands';
import { openBeside } from '../database';
import { prepared } from '../database/prepared';
import { LIBRARY } from '../library/commands';
import { databaseFile, type Settings } from '../settings';
import { type Command, Mistake } from './command';

const COMMANDS = new Map<string, Command>(Object.entries({ ...MODERATION, ...LIBRARY, ...API_LINKS }));

const usage = (name: string, { takes = '' }: Command): string => `${name} ${takes}`;

function help(): string {
  const lines = [...COMMANDS].map(([name, command]) => `  ${usage(name, command).padEnd(40)}${command.does}`);
  return ['npm run admin <command>', ...lines].join('\n');
}

/** A folder that another user closed looks as if there were no file in it. */
function refuseUnreachable(file: string, dataDir: string): void {
  try {
    accessSync(file, constants.R_OK | constants.W_OK);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT')
      throw new Mistake(`There is no ${file}. Set DATA_DIR and MARKET as for the server.`);
    const owner = statSync(dataDir, { throwIfNoEntry: false })?.uid ?? 'user';
    throw new Mistake(`${file} belongs to another user. Ask as the server does: sudo -u '#${owner}' npm run admin …`);
  }
}

/** Works beside a running server. Gives what to print, or fails with a `Mistake`. */
export function admin(settings: Pick<Settings, 'dataDir' | 'simulated'>, [name, ...words]: readonly string[]): string {
  if (!name) return help();
  const command = COMMANDS.get(name);
  if (!command) throw new Mistake(`There is no command "${name}".\n${help()}`);
  if (words.length < (command.takes?.match(/</g)?.length ?? 0))
    throw new Mistake(`npm run admin ${usage(name, command)}`);
  const file = databaseFile(settings);
  refuseUnreachable(file, settings.dataDir);
  const db = openBeside(file);
  try {
    return command.run({ db, sql: prepared(db) }, words).join('\n') || 'None.';
  } finally {
    db.close();
  }
}
