/** The one file in which the server keeps everything. */
import { chmodSync, closeSync, mkdirSync, openSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import Sqlite from 'better-sqlite3';
import { Unusable } from '../unusable';
import { MIGRATIONS } from './migrations';

export type Database = Sqlite.Database;

/** For `npm run admin`, which writes now and then. */
export const PATIENCE_MS = 5000;

function migrate(db: Database, migrations: readonly string[]): void {
  const done = Number(db.pragma('user_version', { simple: true }));
  if (done > migrations.length)
    throw new Unusable(`${db.name} was written by a newer version of the server: install that one again`);
  for (const [place, steps] of migrations.entries()) {
    if (place < done) continue;
    db.transaction(() => {
      db.exec(steps);
      db.pragma(`user_version = ${place + 1}`);
    })();
  }
}

/** SQLite gives its journals the same rights. An owner who has let a group in may leave it so. */
function keepFromStrangers(file: string): void {
  closeSync(openSync(file, 'a', 0o600));
  for (const part of [file, `${file}-wal`, `${file}-shm`]) {
    const mode = statSync(part, { throwIfNoEntry: false })?.mode ?? 0;
    if (mode & 0o007) chmodSync(part, 0o600);
  }
}

/** Made when it is missing, brought up to date when it is old. ":memory:" lasts until it is closed. */
export function openDatabase(file: string, migrations = MIGRATIONS): Database {
  if (file !== ':memory:') {
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
    keepFromStrangers(file);
  }
  const db = new Sqlite(file, { timeout: PATIENCE_MS });
  try {
    db.pragma('journal_mode = WAL');
    // What a device was told has to outlive a power cut.
    db.pragma('synchronous = FULL');
    db.pragma('foreign_keys = ON');
    // A key or a diary that was deleted must not stay readable in the file.
    db.pragma('secure_delete = ON');
    migrate(db, migrations);
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}
