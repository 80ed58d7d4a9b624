/** The whole diary as one record. A backup file, the account's copy and a recovery copy all hold this. */
import { FIRST_PORTFOLIO } from '../../diary/registry/registry';
import type { Diary } from '../../diary/types';
import { isRecord, listOr, recordOr } from '../../foundation/untrusted';

export interface Portfolio {
  id: string;
  name: string;
  db: Diary;
}

export interface Copy {
  /** The portfolio that is open. */
  db: Diary;
  /** The others, in the registry's order; missing when there are none. */
  portfolios?: Portfolio[];
}

export interface BackupObject extends Copy {
  app: string;
  version?: string;
  exportedAt: string;
  /** The version that wrote it tells the market's closes from what was merely seen. */
  closes?: 'graded';
}

export interface Counts {
  days: number;
  /** Without notes. */
  ops: number;
  portfolios: number;
}

/** A record of a copy: it may come from another version of the app, so nothing in it is taken for granted. */
export type Loose = Record<string, unknown>;

export interface Entry {
  id: string;
  name?: unknown;
  db: Loose;
}

/** An entry without a document of its own is the document itself. */
function entryOf(given: Loose): Entry {
  const db = recordOr(given['db'] ?? given);
  return { id: String(given['id'] ?? db['pfId'] ?? FIRST_PORTFOLIO), name: given['name'], db };
}

/** Every portfolio of a copy, the open one first. */
export function entriesOf(copy: Partial<Copy> | null | undefined): Entry[] {
  const open = copy?.db ? [entryOf({ db: copy.db })] : [];
  return [...open, ...listOr(copy?.portfolios).filter(isRecord).map(entryOf)];
}

export function counts(copy: Copy): Counts {
  const entries = entriesOf(copy);
  const total = { days: 0, ops: 0, portfolios: entries.length };
  for (const { db } of entries) {
    total.days += listOr(db['days']).length;
    total.ops += listOr(db['ops']).filter((op) => recordOr(op)['type'] !== 'note').length;
  }
  return total;
}

export function isEmpty(copy: Copy): boolean {
  const { days, ops } = counts(copy);
  return days + ops === 0;
}

/** Entries, assets, drawings, or a second portfolio. What was chosen and set alone is nothing that another copy would destroy. */
export function hasDiary(copy: Copy): boolean {
  const entries = entriesOf(copy);
  const drawings = Object.values(recordOr(recordOr(copy.db.settings)['chartDraw']));
  return (
    entries.length > 1 ||
    drawings.some((list) => listOr(list).length > 0) ||
    entries.some(({ db }) => ['days', 'ops', 'assets', 'stakes'].some((key) => listOr(db[key]).length > 0))
  );
}

export function without(record: unknown, keys: readonly string[]): Loose {
  return Object.fromEntries(Object.entries(recordOr(record)).filter(([key]) => !keys.includes(key)));
}
