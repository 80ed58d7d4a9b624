/** The whole diary as one record. Backup files, the copy in the account and recovery copies have this form. */
import { DEFAULT_PORTFOLIO_ID } from '../../diary/registry/portfolio-registry';
import type { Diary } from '../../diary/types';
import { isRecord, arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';

export interface Portfolio {
  id: string;
  name: string;
  db: Diary;
}

export interface BackupData {
  /** The open portfolio. */
  db: Diary;
  /**
   * All portfolios except the open one, in their usual order. Portfolios whose files can't be read are left out.
   * Missing if there are no others.
   */
  portfolios?: Portfolio[];
}

export interface BackupObject extends BackupData {
  app: string;
  version?: string;
  exportedAt: string;
  /**
   * Set by versions of the app that distinguish closing prices from other prices of a day. If this field is missing,
   * the days that differ from those on this device are rechecked.
   */
  closes?: 'graded';
}

export interface DiaryCounts {
  days: number;
  /** The number of operations. Notes aren't counted. */
  ops: number;
  portfolios: number;
}

/**
 * A record from a backup. It may come from another version of the app, so the types of its fields aren't guaranteed.
 */
export type UnknownRecord = Record<string, unknown>;

export interface PortfolioRecord {
  id: string;
  name?: unknown;
  db: UnknownRecord;
}

/**
 * Returns the portfolio that an entry of a backup contains. The portfolio's document is in the entry's field `db`. In
 * older backups, the entry itself is the document.
 */
function toPortfolioRecord(value: UnknownRecord): PortfolioRecord {
  const db = recordOrEmpty(value['db'] ?? value);
  return { id: String(value['id'] ?? db['pfId'] ?? DEFAULT_PORTFOLIO_ID), name: value['name'], db };
}

/** Returns all portfolios of a backup, the open one first. */
export function listPortfolioRecords(backup: Partial<BackupData> | null | undefined): PortfolioRecord[] {
  const open = backup?.db ? [toPortfolioRecord({ db: backup.db })] : [];
  return [...open, ...arrayOrEmpty(backup?.portfolios).filter(isRecord).map(toPortfolioRecord)];
}

/** Adds up the days and operations of all portfolios in a backup. */
export function countBackupContents(backup: BackupData): DiaryCounts {
  const entries = listPortfolioRecords(backup);
  const total = { days: 0, ops: 0, portfolios: entries.length };
  for (const { db } of entries) {
    total.days += arrayOrEmpty(db['days']).length;
    total.ops += arrayOrEmpty(db['ops']).filter((op) => recordOrEmpty(op)['type'] !== 'note').length;
  }
  return total;
}

/** Whether a backup has no days and no operations. Notes don't count as operations. */
export function isBackupEmpty(backup: BackupData): boolean {
  const { days, ops } = countBackupContents(backup);
  return days + ops === 0;
}

/**
 * Whether a backup contains days, operations, assets, stakes, drawings or a second portfolio. Settings, alerts and
 * favourites alone don't count as a diary.
 */
export function hasDiaryContent(backup: BackupData): boolean {
  const entries = listPortfolioRecords(backup);
  const drawings = Object.values(recordOrEmpty(recordOrEmpty(backup.db.settings)['chartDraw']));
  return (
    entries.length > 1 ||
    drawings.some((list) => arrayOrEmpty(list).length > 0) ||
    entries.some(({ db }) => ['days', 'ops', 'assets', 'stakes'].some((key) => arrayOrEmpty(db[key]).length > 0))
  );
}

export function omitKeys(record: unknown, keys: readonly string[]): UnknownRecord {
  return Object.fromEntries(Object.entries(recordOrEmpty(record)).filter(([key]) => !keys.includes(key)));
}
