import { chmodSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { expect, onTestFinished, test, vi } from 'vitest';
import { type Database, openDatabaseWithoutMigrating, openDatabase, BUSY_TIMEOUT_MS } from './index';
import { truncateWriteAheadLog, retryWriteAheadLogTruncation } from './statement-cache';

test('a file gets each migration once and whole, and one from a newer server is left alone', () => {
  const folder = mkdtempSync(join(tmpdir(), 'jovimar-database-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'new', 'test.sqlite');
  const [first, second] = ['CREATE TABLE notes (n); INSERT INTO notes VALUES (1)', 'INSERT INTO notes VALUES (2)'];
  openDatabase(file, [first]).close();
  expect(() => openDatabase(file, [first, `${second}; NONSENSE`])).toThrow(/syntax/);

  const db = openDatabase(file, [first, second]);
  expect(db.prepare('SELECT n FROM notes').pluck().all()).toEqual([1, 2]);
  db.close();
  expect(() => openDatabase(file, [first])).toThrow(/newer/);
});

// Windows has no such file permissions.
test.skipIf(process.platform === 'win32').each([
  ['is new', null, '600'],
  ['was open to all', 0o644, '600'],
  ['is shared with a group by its owner', 0o640, '640'],
])('even in a folder that they can read, other users of the machine can’t read a database that %s', (_, mode, now) => {
  const folder = mkdtempSync(join(tmpdir(), 'jovimar-database-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  chmodSync(folder, 0o755);
  const file = join(folder, 'test.sqlite');
  if (mode) writeFileSync(file, '');
  if (mode) chmodSync(file, mode);
  const db = openDatabase(file, ['CREATE TABLE notes (n)']);
  const modes = readdirSync(folder).map((name) => (statSync(join(folder, name)).mode & 0o777).toString(8));
  db.close();
  expect(modes).toEqual([now, now, now]);
});

test('a deletion doesn’t wait while a backup reads the database, and its traces are removed afterwards', () => {
  const folder = mkdtempSync(join(tmpdir(), 'jovimar-database-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'test.sqlite');
  const tables = ['CREATE TABLE notes (text)'];
  const [db, backup] = [openDatabase(file, tables), openDatabaseWithoutMigrating(file, tables)];
  const secretIn = () => readdirSync(folder).some((name) => readFileSync(join(folder, name)).includes('a secret'));
  db.exec("INSERT INTO notes VALUES ('a secret')");
  backup.exec('BEGIN; SELECT * FROM notes');

  db.exec('DELETE FROM notes');
  const began = performance.now();
  truncateWriteAheadLog(db);
  expect(performance.now() - began).toBeLessThan(BUSY_TIMEOUT_MS / 2);
  expect(secretIn()).toBe(true);
  backup.close();
  retryWriteAheadLogTruncation(db);
  expect(secretIn()).toBe(false);
  db.close();
});

test('a deletion doesn’t fail when its traces can’t be removed, and they are removed later', () => {
  const db = openDatabase(':memory:');
  const pragma = vi.spyOn(db, 'pragma').mockImplementation((text) => {
    if (text.startsWith('wal_checkpoint')) throw new Error('database or disk is full');
  });
  truncateWriteAheadLog(db);
  pragma.mockReset().mockReturnValue([{ busy: 0 }]);
  retryWriteAheadLogTruncation(db);
  expect(pragma).toHaveBeenCalledWith('wal_checkpoint(TRUNCATE)');
});

test('a migration that rewrites everything frees the space, at the latest at the next start, and the admin’s command doesn’t migrate', () => {
  const folder = mkdtempSync(join(tmpdir(), 'jovimar-database-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'test.sqlite');
  const first = 'CREATE TABLE notes (text); INSERT INTO notes VALUES (randomblob(1000000));';
  const second = 'CREATE TABLE others AS SELECT * FROM notes; DROP TABLE notes;';
  openDatabase(file, [first]).close();
  const { size } = statSync(file);
  expect(() => openDatabaseWithoutMigrating(file, [first, second])).toThrow(/start the new server first/);
  openDatabaseWithoutMigrating(file, [first]).close();

  const { exec } = Sqlite.prototype;
  const stopped = vi.spyOn(Sqlite.prototype, 'exec').mockImplementation(function (this: Database, text: string) {
    if (text === 'VACUUM') throw new Error('The disk is full');
    return exec.call(this, text);
  });
  const told = vi.spyOn(console, 'error').mockReturnValue();
  openDatabase(file, [first, second]).close();
  expect(told).toHaveBeenCalledTimes(1);
  expect(statSync(file).size / size).toBeGreaterThan(1.9);
  stopped.mockRestore();
  told.mockRestore();
  openDatabase(file, [first, second]).close();
  expect(statSync(file).size / size).toBeCloseTo(1, 1);
});
