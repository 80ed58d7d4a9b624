/** The one file in which the server keeps everything. */
import { chmodSync, closeSync, mkdirSync, openSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import Sqlite from 'better-sqlite3';
import { StartupError } from '../startup-errors';
import { MIGRATIONS } from './migrations';

export type Database = Sqlite.Database;

/** For `npm run admin`, which writes now and then. */
export const BUSY_TIMEOUT_MS = 5000;

const GIGABYTE = 1024 ** 3;
/** A smaller one is done before anybody wonders. */
const LARGE = GIGABYTE / 10;
/** Of a gigabyte that is written anew, on a busy machine. */
const MINUTES = 2;
/** The new form, the journal of all that changes, and the old form until the end. */
const TIMES_THE_ROOM = 3;

function tellOfUpdate(db: Database): void {
  const { size } = statSync(db.name);
  if (size < LARGE) return;
  const gigabytes = size / GIGABYTE;
  console.log(
    `The database is brought up to date before the server answers. This may take ${Math.ceil(MINUTES * gigabytes)} min, ` +
      `and for as long ${(TIMES_THE_ROOM * gigabytes).toFixed(1)} GB more on the disk. Broken off, it begins anew.`,
  );
}

/** A number that SQLite keeps for whoever writes the file. Here, 1 says that an update's room is still to be given back. */
const OWES_ROOM = 'application_id';

/** What was written anew leaves the file at twice its size. A server that is stopped meanwhile does it at its next start. */
function giveRoomBack(db: Database): void {
  const pages = (name: string) => Number(db.pragma(name, { simple: true }));
  try {
    if (4 * pages('freelist_count') >= pages('page_count')) db.exec('VACUUM');
    db.pragma(`${OWES_ROOM} = 0`);
    db.pragma('wal_checkpoint(TRUNCATE)');
  } catch (error) {
    console.error(`The database keeps its free room until the next start: ${(error as Error).message}`);
  }
}

function versionOf(db: Database, migrations: readonly string[]): number {
  const done = Number(db.pragma('user_version', { simple: true }));
  if (done <= migrations.length) return done;
  throw new StartupError(`${db.name} was written by a newer version of the server: install that one again`);
}

function migrate(db: Database, migrations: readonly string[]): void {
  const done = versionOf(db, migrations);
  const owesRoom = () => Boolean(db.pragma(OWES_ROOM, { simple: true }));
  if (done === migrations.length && !owesRoom()) return;
  if (done > 0) tellOfUpdate(db);
  for (const [place, steps] of migrations.entries()) {
    if (place < done) continue;
    db.transaction(() => {
      db.exec(steps);
      db.pragma(`user_version = ${place + 1}`);
      if (done > 0) db.pragma(`${OWES_ROOM} = 1`);
    })();
  }
  if (owesRoom()) giveRoomBack(db);
}

/** SQLite gives its journals the same rights. An owner who has let a group in may leave it so. */
function keepFromStrangers(file: string): void {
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
    // What a device was told has to outlive a power cut.
    db.pragma('synchronous = FULL');
    db.pragma('foreign_keys = ON');
    // A key or a diary that was deleted must not stay readable in the file.
    db.pragma('secure_delete = ON');
    prepare(db);
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}

/** Made when it is missing, brought up to date when it is old. ":memory:" lasts until it is closed. */
export function openDatabase(file: string, migrations = MIGRATIONS): Database {
  if (file !== ':memory:') {
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
    keepFromStrangers(file);
  }
  return connect(file, (db) => migrate(db, migrations));
}

/** Beside a running server, which may still be of the version before. */
export function openSharedDatabase(file: string, migrations = MIGRATIONS): Database {
  return connect(file, (db) => {
    if (versionOf(db, migrations) === migrations.length) return;
    throw new StartupError(`${file} is of an older version: start the new server first, which brings it up to date`);
  });
}
