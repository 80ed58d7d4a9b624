/** Small diaries for the tests of the merge and the synchroniser. */
import { newDb } from '../../diary/document/document';
import { category } from '../../diary/document/categories';
import { DiaryIndex } from '../../diary/document/diary-index';
import { replayLedger } from '../../diary/ledger/ledger';
import type { Diary, Operation } from '../../diary/types';
import type { BackupObject } from './backup-data';

export function op(id: string, more: Partial<Operation> = {}): Operation {
  return { id, d: '2026-03-02', t: 1, type: 'deposit', asset: 'USDT', qty: 1, ...more };
}

export function doc(pfId: string, { settings, ...more }: Record<string, unknown> = {}): Diary {
  const fresh = newDb();
  return {
    ...fresh,
    createdAt: 1,
    updatedAt: 1,
    pfId,
    ...more,
    settings: { ...fresh.settings, ...(settings as object) },
  };
}

/** The first one is open. */
export function createTestBackup(db: Diary, ...others: Diary[]): BackupObject {
  const portfolios = others.map((one) => ({ id: one.pfId ?? '', name: one.settings.portfolioName, db: one }));
  return { app: 'Jovimar', exportedAt: '', db, ...(portfolios.length > 0 && { portfolios }) };
}

/** The names under which units lie that no category of the list bears. */
export function findUnlistedCategories(diary: Diary, day = '2026-03-06'): string[] {
  const { alloc } = replayLedger(new DiaryIndex(diary), day).final;
  const held = Object.keys(alloc).filter((name) => Object.values(alloc[name]?.a ?? {}).some((q) => q > 1e-9));
  return held.filter((name) => !category(diary, name));
}
