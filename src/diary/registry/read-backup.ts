/**
 * Reads the portfolios of a backup. The backup is untrusted, and portfolio ids become file names, so the ids are
 * checked.
 */
import { T } from '../../foundation/i18n';
import { findPortfolioEntry, DEFAULT_PORTFOLIO_ID, createPortfolioId } from './portfolio-registry';
import type { Diary } from '../types';
import type { SliceableWork } from '../../foundation/time/time-slicing';
import { isRecord } from '../../foundation/type-guards';
import { deepCopy } from '../../foundation/helpers';

/** The content of a backup: the document that was open, and the other portfolios. */
export interface DiaryBackup {
  db?: unknown;
  portfolios?: unknown;
}

export interface IncomingPortfolio {
  id: string;
  name?: string;
  db: Diary;
  /** The text for the portfolio's new file, if `db` was already converted to text. */
  text?: string;
}

interface BackupEntry {
  id?: unknown;
  name?: unknown;
  db?: unknown;
  pfId?: unknown;
}

const SAFE_ID = /^[\w-]{1,64}$/;

function isDiary(value: unknown): value is Diary {
  return isRecord(value) && 'days' in value && Array.isArray(value.days);
}

/** Returns the document of a backup entry. An entry either contains its document or is the document itself. */
function getDocument(backupEntry: BackupEntry): unknown {
  return backupEntry.db ?? backupEntry;
}

function getPortfolioId(backupEntry: BackupEntry): string {
  const doc = getDocument(backupEntry) as BackupEntry;
  return String(backupEntry.id ?? (isRecord(doc) ? doc.pfId : null) ?? DEFAULT_PORTFOLIO_ID);
}

/**
 * Returns copies of a backup's portfolios, beginning with the one that was open when the backup was made. `unusable`
 * contains the ids of portfolios without a diary. If two portfolios have the same id, only the first one is returned.
 * Throws an error if the portfolio that was open has no diary.
 */
export function* readBackup(
  backup: DiaryBackup,
): SliceableWork<{ incoming: [IncomingPortfolio, ...IncomingPortfolio[]]; unusable: string[] }> {
  const opened = getDocument(backup);
  if (!isDiary(opened)) throw new Error(T('Неверный формат резервной копии'));
  const others = Array.isArray(backup.portfolios) ? (backup.portfolios.filter(isRecord) as BackupEntry[]) : [];
  const found = new Map<string, IncomingPortfolio>([[getPortfolioId({ db: opened }), { id: '', db: opened }]]);
  const unusable: string[] = [];
  for (const one of others) {
    const id = getPortfolioId(one);
    const db = getDocument(one);
    if (!isDiary(db)) unusable.push(id);
    else if (!found.has(id)) found.set(id, { id: '', db, ...(typeof one.name === 'string' && { name: one.name }) });
  }

  for (const one of found.values()) {
    one.db = deepCopy(one.db);
    yield;
  }

  const taken = new Set(found.keys());
  const renamed = new Map<string, string>();
  for (const [wanted, one] of found) {
    one.id = SAFE_ID.test(wanted)
      ? wanted
      : createPortfolioId((id) => taken.has(id) || findPortfolioEntry(id) !== null);
    one.db.settings = isRecord(one.db.settings) ? one.db.settings : ({} as Diary['settings']);
    taken.add(one.id);
    renamed.set(wanted, one.id);
  }
  for (const { db } of found.values()) {
    if (Array.isArray(db.sum?.members)) db.sum.members = db.sum.members.map((id) => renamed.get(id) ?? id);
  }
  return { incoming: [...found.values()] as [IncomingPortfolio, ...IncomingPortfolio[]], unusable };
}
