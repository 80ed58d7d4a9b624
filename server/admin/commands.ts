/** All commands of `npm run admin`. Each folder with commands exports a table of them, which is listed here. */
import { accessSync, constants, statSync } from 'node:fs';
import { EXCHANGE_KEY_COMMANDS } from '../exchange-key-reports/commands';
import { MODERATION_COMMANDS } from '../community/moderation/commands';
import { openDatabaseWithoutMigrating } from '../database';
import { createStatementCache } from '../database/statement-cache';
import { LIBRARY_COMMANDS } from '../library/commands';
import { getDatabasePath, type Settings } from '../settings';
import { type AdminCommand, AdminCommandError } from './command';

const COMMANDS = new Map<string, AdminCommand>(
  Object.entries({ ...MODERATION_COMMANDS, ...LIBRARY_COMMANDS, ...EXCHANGE_KEY_COMMANDS }),
);

const formatUsage = (name: string, { parameters = '' }: AdminCommand): string => `${name} ${parameters}`;

function formatHelp(): string {
  const lines = [...COMMANDS].map(
    ([name, command]) => `  ${formatUsage(name, command).padEnd(40)}${command.description}`,
  );
  return ['npm run admin <command>', ...lines].join('\n');
}

/** Fails with an understandable message when the database is missing or belongs to another user of the machine. */
function checkDatabaseAccess(file: string, dataDir: string): void {
  try {
    accessSync(file, constants.R_OK | constants.W_OK);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT')
      throw new AdminCommandError(`There is no ${file}. Set DATA_DIR and MARKET as for the server.`);
    const owner = statSync(dataDir, { throwIfNoEntry: false })?.uid ?? 'user';
    throw new AdminCommandError(
      `${file} belongs to another user. Ask as the server does: sudo -u '#${owner}' npm run admin …`,
    );
  }
}

/**
 * Runs a command of `npm run admin`, also while the server is running. Returns the text to print, or throws an
 * `AdminCommandError`.
 */
export function runAdminCommand(
  settings: Pick<Settings, 'dataDir' | 'simulated'>,
  [name, ...args]: readonly string[],
): string {
  if (!name) return formatHelp();
  const command = COMMANDS.get(name);
  if (!command) throw new AdminCommandError(`There is no command "${name}".\n${formatHelp()}`);
  if (args.length < (command.parameters?.match(/</g)?.length ?? 0))
    throw new AdminCommandError(`npm run admin ${formatUsage(name, command)}`);
  const file = getDatabasePath(settings);
  checkDatabaseAccess(file, settings.dataDir);
  const db = openDatabaseWithoutMigrating(file);
  try {
    return command.run({ db, sql: createStatementCache(db) }, args).join('\n') || 'None.';
  } finally {
    db.close();
  }
}
