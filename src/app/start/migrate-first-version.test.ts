/*
 * Checks that migrated balances survive a restart through the recorded notes alone, because the
 * diary's file is never written again.
 */
import { expect, test } from 'vitest';
import { engine } from '../../diary/engine';
import { diaryForStorage } from '../../diary/portfolios/for-storage';
import type { Diary } from '../../diary/types';
import { createTestNotes } from '../../foundation/storage/tab/notes-fixture';
import { migrateOpenDiaryFromFirstVersion } from './migrate-first-version';

test('migrated days of the oldest format are still there if the app is killed right after its start', () => {
  const files = new Map<string, string>();
  const doc = engine.newDb();
  doc.days.push({
    d: '2025-11-30',
    src: 'excel',
    usd: 150,
    pnl: 0,
    assets: { USDT: { q: 60, p: 1 }, 'M:Bots': { q: 40, p: null } },
  });
  // Both starts parse this text from before the migration. Only `files` carries anything from the
  // first start to the second.
  const file = JSON.stringify(doc);
  const start = (): [Diary, ReturnType<typeof createTestNotes>] => {
    const [notes, read] = [createTestNotes(files, diaryForStorage), JSON.parse(file) as Diary];
    notes.applyNotesOnLoad(read);
    return [engine.set(read), notes];
  };

  const [open, notes] = start();
  migrateOpenDiaryFromFirstVersion(open);
  notes.recordChanges(open);
  const [again] = start();
  // The category's 40, whose missing price counts as 1, returns to the stablecoin: 60 × (60 + 40)
  // / 60 = 100.
  expect(again.days[0]?.assets).toEqual({ USDT: { q: 100, p: 1 } });
});
