/** Small diaries for the tests of the merge and the synchroniser. */
import { newDb } from '../../diary/document/document';
import type { Diary, Op } from '../../diary/types';
import type { BackupObject } from './copy';

export function op(id: string, more: Partial<Op> = {}): Op {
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
export function copyOf(db: Diary, ...others: Diary[]): BackupObject {
  const portfolios = others.map((one) => ({ id: one.pfId ?? '', name: one.settings.portfolioName, db: one }));
  return { app: 'Jovimar', exportedAt: '', db, ...(portfolios.length > 0 && { portfolios }) };
}
