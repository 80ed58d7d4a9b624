/** Creates small diaries, operations and backups for tests of the merge and the synchronisation. */
import { createEmptyDiary } from '../../diary/document/document';
import { findCategory } from '../../diary/document/categories';
import { DiaryIndex } from '../../diary/document/diary-index';
import { replayLedger } from '../../diary/ledger/ledger';
import type { Diary, Operation } from '../../diary/types';
import type { BackupObject } from './backup-data';

export function op(id: string, more: Partial<Operation> = {}): Operation {
  return { id, d: '2026-03-02', t: 1, type: 'deposit', asset: 'USDT', qty: 1, ...more };
}

export function doc(pfId: string, { settings, ...more }: Record<string, unknown> = {}): Diary {
  const fresh = createEmptyDiary();
  return {
    ...fresh,
    createdAt: 1,
    updatedAt: 1,
    pfId,
    ...more,
    settings: { ...fresh.settings, ...(settings as object) },
  };
}

/** Creates a backup of these portfolios. `db` is the open one. */
export function createTestBackup(db: Diary, ...others: Diary[]): BackupObject {
  const portfolios = others.map((one) => ({ id: one.pfId ?? '', name: one.settings.portfolioName, db: one }));
  return { app: 'Jovimar', exportedAt: '', db, ...(portfolios.length > 0 && { portfolios }) };
}

/** Returns the names of categories that hold units but aren't in the list of categories. */
export function findUnlistedCategories(diary: Diary, day = '2026-03-06'): string[] {
  const { alloc } = replayLedger(new DiaryIndex(diary), day).finalState;
  const held = Object.keys(alloc).filter((name) => Object.values(alloc[name]?.a ?? {}).some((q) => q > 1e-9));
  return held.filter((name) => !findCategory(diary, name));
}
