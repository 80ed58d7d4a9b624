/**
 * The records of the journal and the selected grouping. They are used by the screen for adding operations, which also
 * lists the latest ones, and by the page that lists all operations.
 */
import { type JournalRecord, sortNewestFirst } from '../../app/kit/operations/journal';
import { engine } from '../../diary/engine';
import type { JournalGrouping } from './group-records';
import { getToday } from '../../foundation/time/days';

let cachedJournal: { key: string; records: readonly JournalRecord[] } | null = null;

/**
 * Returns all operations and staking records from newest to oldest. The list is cached until the diary changes or a new
 * day begins, on which a stake may end.
 */
export function listJournalRecords(): readonly JournalRecord[] {
  const key = `${engine.rev()} ${getToday()}`;
  if (cachedJournal?.key !== key)
    cachedJournal = { key, records: sortNewestFirst([...(engine.get()?.ops ?? []), ...engine.stakeJournal()]) };
  return cachedJournal.records;
}

export const JOURNAL_GROUPINGS = [
  ['day', 'По дням'],
  ['type', 'По типу'],
  ['asset', 'По активу'],
] as const;

export function getJournalGrouping(): JournalGrouping {
  const stored = engine.get()?.settings.opsGroup;
  return JOURNAL_GROUPINGS.find(([grouping]) => grouping === stored)?.[0] ?? 'day';
}
