/** The whole diary as one record. A backup file, the account's copy and a recovery copy all hold this. */
import { DEFAULT_PORTFOLIO_ID } from '../../diary/registry/portfolio-registry';
import type { Diary } from '../../diary/types';
import { isRecord, arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';

export interface Portfolio {
  id: string;
  name: string;
  db: Diary;
}

export interface BackupData {
  /** The portfolio that is open. */
  db: Diary;
  /** The others, in the registry's order; missing when there are none. */
  portfolios?: Portfolio[];
}

export interface BackupObject extends BackupData {
  app: string;
  version?: string;
  exportedAt: string;
  /** The version that wrote it tells the market's closes from what was merely seen. */
  closes?: 'graded';
}

export interface DiaryCounts {
  days: number;
  /** Without notes. */
  ops: number;
  portfolios: number;
}

/** A record of a copy: it may come from another version of the app, so nothing in it is taken for granted. */
export type UnknownRecord = Record<string, unknown>;

export interface PortfolioRecord {
  id: string;
  name?: unknown;
  db: UnknownRecord;
}

/** An entry without a document of its own is the document itself. */
function entryOf(given: UnknownRecord): PortfolioRecord {
  const db = recordOrEmpty(given['db'] ?? given);
  return { id: String(given['id'] ?? db['pfId'] ?? DEFAULT_PORTFOLIO_ID), name: given['name'], db };
}

/** Every portfolio of a copy, the open one first. */
export function listPortfolioRecords(copy: Partial<BackupData> | null | undefined): PortfolioRecord[] {
  const open = copy?.db ? [entryOf({ db: copy.db })] : [];
  return [...open, ...arrayOrEmpty(copy?.portfolios).filter(isRecord).map(entryOf)];
}

export function counts(copy: BackupData): DiaryCounts {
  const entries = listPortfolioRecords(copy);
  const total = { days: 0, ops: 0, portfolios: entries.length };
  for (const { db } of entries) {
    total.days += arrayOrEmpty(db['days']).length;
    total.ops += arrayOrEmpty(db['ops']).filter((op) => recordOrEmpty(op)['type'] !== 'note').length;
  }
  return total;
}

export function isEmpty(copy: BackupData): boolean {
  const { days, ops } = counts(copy);
  return days + ops === 0;
}

/** Entries, assets, drawings, or a second portfolio. What was chosen and set alone is nothing that another copy would destroy. */
export function hasDiaryContent(copy: BackupData): boolean {
  const entries = listPortfolioRecords(copy);
  const drawings = Object.values(recordOrEmpty(recordOrEmpty(copy.db.settings)['chartDraw']));
  return (
    entries.length > 1 ||
    drawings.some((list) => arrayOrEmpty(list).length > 0) ||
    entries.some(({ db }) => ['days', 'ops', 'assets', 'stakes'].some((key) => arrayOrEmpty(db[key]).length > 0))
  );
}

export function omitKeys(record: unknown, keys: readonly string[]): UnknownRecord {
  return Object.fromEntries(Object.entries(recordOrEmpty(record)).filter(([key]) => !keys.includes(key)));
}
