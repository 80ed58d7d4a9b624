/**
 * Prevents two servers from using the same database. Otherwise both would record the same liquidations from the
 * exchanges, and each would be stored twice.
 */
import { closeSync, mkdirSync, openSync } from 'node:fs';
import { dirname } from 'node:path';
import Sqlite from 'better-sqlite3';
import { StartupError } from '../startup-errors';

/**
 * Locks the database with a lock file beside it. Throws if another server has locked it. Returns a function that
 * releases the lock; the system also releases it when the process ends.
 * `npm run admin` takes no lock, because it may run beside the server.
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
