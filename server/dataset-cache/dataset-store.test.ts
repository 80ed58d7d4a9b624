import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openDatabase } from '../database';
import { MIGRATIONS } from '../database/migrations';
import { loadCachedDatasetAndFetchStatus, saveCachedDatasetAndFetchStatus } from './dataset-store';

const days = (count: number) => Array.from({ length: count }, (_, day) => [`day ${day}`, day / 3]);
const document = { now: { cap: 1 }, history: days(4500), dom: [], source: null };

test('only the changed parts of a long dataset are written, and it is read back completely', () => {
  const db = openDatabase(':memory:');
  const written = (kept: object): number => {
    const before = db.prepare('SELECT total_changes()').pluck().get() as number;
    saveCachedDatasetAndFetchStatus(db, 'mcap', kept);
    expect(loadCachedDatasetAndFetchStatus(db, 'mcap')).toEqual(kept);
    return (db.prepare('SELECT total_changes()').pluck().get() as number) - before;
  };
  const [first, failed] = [
    { data: document, okAt: 1, changedAt: 1 },
    { okAt: 1, changedAt: 1, failAt: 2, error: 'x' },
  ];
  expect(written(first)).toBeGreaterThan(20);
  expect(written({ ...failed, data: document })).toBe(1);
  const nextDay = { ...document, now: { cap: 2 }, history: days(4501) };
  expect(written({ ...first, data: nextDay })).toBe(3);
  written({ ...first, data: { ...document, history: days(3) } });
  db.close();
});

test('a dataset that an older server has stored in one piece can still be read', () => {
  const folder = mkdtempSync(join(tmpdir(), 'jovimar-store-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'old.sqlite');
  const old = openDatabase(file, MIGRATIONS.slice(0, 12));
  const insert = old.prepare('INSERT INTO documents (id, data, ok_at) VALUES (?, ?, 5)');
  insert.run('mcap', JSON.stringify(document));
  insert.run('etf', null);
  old.close();
  const db = openDatabase(file);
  expect([loadCachedDatasetAndFetchStatus(db, 'mcap'), loadCachedDatasetAndFetchStatus(db, 'etf')]).toEqual([
    { okAt: 5, data: document },
    { okAt: 5 },
  ]);
  db.close();
});
