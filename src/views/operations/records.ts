/** What both pages list, and the grouping that was chosen for them. */
import type { JournalRecord } from '../../app/kit/operations/journal';
import { engine } from '../../diary/engine';
import { type JournalGrouping, sorted } from './groups';
import { dayNow } from '../../foundation/time/days';

let kept: { key: string; records: readonly JournalRecord[] } | null = null;

/** Everything that happened, newest first. Put in order once for every change of the diary, and for a day on which a stake may end. */
export function getJournal(): readonly JournalRecord[] {
  const key = `${engine.rev()} ${dayNow()}`;
  if (kept?.key !== key) kept = { key, records: sorted([...(engine.get()?.ops ?? []), ...engine.stakeJournal()]) };
  return kept.records;
}

export const GROUPINGS = [
  ['day', 'По дням'],
  ['type', 'По типу'],
  ['asset', 'По активу'],
] as const;

export function getJournalGrouping(): JournalGrouping {
  const chosen = engine.get()?.settings.opsGroup;
  return GROUPINGS.find(([by]) => by === chosen)?.[0] ?? 'day';
}
