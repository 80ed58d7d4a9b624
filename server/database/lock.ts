/** Only one server may work on a database: two would write every liquidation twice. */
import { closeSync, mkdirSync, openSync } from 'node:fs';
import { dirname } from 'node:path';
import Sqlite from 'better-sqlite3';
import { StartupError } from '../startup-errors';

/**
 * Holds a lock beside the file until the answer is called. The system frees it when the process ends, however it does.
 * `npm run admin` takes none, and works beside the server.
 */
export function lockDatabase(file: string): () => void {
  const name = `${file}.lock`;
  mkdirSync(dirname(name), { recursive: true, mode: 0o700 });
  closeSync(openSync(name, 'a', 0o600));
  const lock = new Sqlite(name, { timeout: 0 });
  try {
    lock.exec('BEGIN EXCLUSIVE');
  } catch (error) {
    lock.close();
    if ((error as { code?: string }).code !== 'SQLITE_BUSY') throw error;
    throw new StartupError(`Another server works on ${file}. Stop it, or give this one a DATA_DIR of its own`);
  }
  return () => void lock.close();
}
