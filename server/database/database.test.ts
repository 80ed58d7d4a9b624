import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openDatabase } from './index';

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
