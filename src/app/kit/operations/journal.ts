/** The journal that users see: their operations, and the records of finished or changed stakes. */
import { engine } from '../../../diary/engine';
import type { StakeChangeRecord, StakeEndRecord } from '../../../diary/staking/journal';
import type { Operation } from '../../../diary/types';

export type JournalRecord = Operation | StakeEndRecord | StakeChangeRecord;
export type JournalRecordType = JournalRecord['type'];

export function isStakeRecord(record: JournalRecord): record is StakeEndRecord | StakeChangeRecord {
  return record.type === 'stake-end' || record.type === 'stake-change';
}

/**
 * Sorts the records from newest to oldest. Of several with the same time, the one that was added last comes first.
 * Equal times are common, because operations that are entered for an earlier day get the last minute of that day.
 */
export function sortNewestFirst(records: readonly JournalRecord[]): JournalRecord[] {
  return records.toReversed().toSorted((a, b) => (a.d === b.d ? (b.t || 0) - (a.t || 0) : a.d < b.d ? 1 : -1));
}

let cachedRecords: { rev: number; records: JournalRecord[] } | null = null;

/** The latest records of the journal, the newest first. Notes that were imported from a report are left out. */
export function listRecentOperations(count: number): JournalRecord[] {
  const rev = engine.rev();
  if (cachedRecords?.rev !== rev) {
    const own = (engine.get()?.ops ?? []).filter((op) => !op.imported);
    cachedRecords = { rev, records: sortNewestFirst([...own, ...engine.stakeJournal()]) };
  }
  return cachedRecords.records.slice(0, count);
}
