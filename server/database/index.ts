/** The SQLite database in which the server stores its data. */
import { chmodSync, closeSync, mkdirSync, openSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import Sqlite from 'better-sqlite3';
import { StartupError } from '../startup-errors';
import { MIGRATIONS } from './migrations';

export type Database = Sqlite.Database;

/** How long a write waits for the lock of another process, such as `npm run admin`. */
export const BUSY_TIMEOUT_MS = 5000;

const GIGABYTE = 1024 ** 3;
/**
 * A migration is announced on the console if the database file is at least this large, because the migration may then
 * take long.
 */
const LARGE_FILE_BYTES = GIGABYTE / 10;
/** How long a migration takes per gigabyte on a busy machine. */
const MINUTES_PER_GIGABYTE = 2;
/** How much additional disk space a migration may need, as a multiple of the size of the database file. */
const DISK_SPACE_FACTOR = 3;

function logLongMigration(db: Database): void {
  const { size } = statSync(db.name);
  if (size < LARGE_FILE_BYTES) return;
  const gigabytes = size / GIGABYTE;
  console.log(
    `The database is brought up to date before the server answers. This may take ${Math.ceil(MINUTES_PER_GIGABYTE * gigabytes)} min, ` +
      `and for as long ${(DISK_SPACE_FACTOR * gigabytes).toFixed(1)} GB more on the disk. Broken off, it begins anew.`,
  );
}

/**
 * The name of a number that SQLite keeps in the database file for the application's own use. Here 1 means that the file
 * still has to be compacted after a migration.
 */
const VACUUM_PENDING = 'application_id';

/**
 * Compacts the file after a migration if at least a quarter of the file is free. If this fails or the server is stopped
 * meanwhile, the next start tries again.
 */
function reclaimFreeSpace(db: Database): void {
  const pages = (name: string) => Number(db.pragma(name, { simple: true }));
  try {
    if (4 * pages('freelist_count') >= pages('page_count')) db.exec('VACUUM');
    db.pragma(`${VACUUM_PENDING} = 0`);
    db.pragma('wal_checkpoint(TRUNCATE)');
  } catch (error) {
    console.error(`The database keeps its free room until the next start: ${(error as Error).message}`);
  }
}

function readSchemaVersion(db: Database, migrations: readonly string[]): number {
  const version = Number(db.pragma('user_version', { simple: true }));
  if (version <= migrations.length) return version;
  throw new StartupError(`${db.name} was written by a newer version of the server: install that one again`);
}

function migrate(db: Database, migrations: readonly string[]): void {
  const version = readSchemaVersion(db, migrations);
  const isVacuumPending = () => Boolean(db.pragma(VACUUM_PENDING, { simple: true }));
  if (version === migrations.length && !isVacuumPending()) return;
  if (version > 0) logLongMigration(db);
  for (const [index, migration] of migrations.entries()) {
    if (index < version) continue;
    db.transaction(() => {
      db.exec(migration);
      db.pragma(`user_version = ${index + 1}`);
      if (version > 0) db.pragma(`${VACUUM_PENDING} = 1`);
    })();
  }
  if (isVacuumPending()) reclaimFreeSpace(db);
}

/**
 * Creates the file if it is missing, and restricts it to its owner if all users of the machine could access it.
 * Permissions for a group alone stay, because the server's owner may have set them. SQLite gives new journal files the
 * same permissions.
 */
function restrictFileAccess(file: string): void {
  closeSync(openSync(file, 'a', 0o600));
  for (const part of [file, `${file}-wal`, `${file}-shm`]) {
    const mode = statSync(part, { throwIfNoEntry: false })?.mode ?? 0;
    if (mode & 0o007) chmodSync(part, 0o600);
  }
}

function connect(file: string, prepare: (db: Database) => void): Database {
  const db = new Sqlite(file, { timeout: BUSY_TIMEOUT_MS });
  try {
    db.pragma('journal_mode = WAL');
    // A change that was confirmed to a device must survive a power failure.
    db.pragma('synchronous = FULL');
    db.pragma('foreign_keys = ON');
    // Deleted keys and diaries must not remain readable in the file.
    db.pragma('secure_delete = ON');
    prepare(db);
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}

/**
 * Opens the database, creates it if it is missing and migrates it if it is of an older version. ":memory:" creates a
 * temporary one.
 */
export function openDatabase(file: string, migrations = MIGRATIONS): Database {
  if (file !== ':memory:') {
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
    restrictFileAccess(file);
  }
  return connect(file, (db) => migrate(db, migrations));
}

/**
 * Opens the database while a server may be using it. Throws if the file needs a migration, because the running server
 * may be an older version that can't read the new format.
 */
export function openDatabaseWithoutMigrating(file: string, migrations = MIGRATIONS): Database {
  return connect(file, (db) => {
    if (readSchemaVersion(db, migrations) === migrations.length) return;
    throw new StartupError(`${file} is of an older version: start the new server first, which brings it up to date`);
  });
}
