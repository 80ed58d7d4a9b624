/** A day that two devices have closed, each with what it knew: the better figures of both make one record. */
import { mergeDayRecords, getKnownPrice } from '../../diary/days/merge-day-records';
import { groupAssetsByCurrency } from '../../diary/document/asset-currency';
import type { Asset, DayRecord } from '../../diary/types';
import { isRecord, arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { same } from './canonical-json';
import type { UnknownRecord } from './backup-data';
import type { MergeRule } from './merge-rules';
import { isImportedDayRecord } from './user-data';

function dayFrom(value: unknown): DayRecord {
  const { awaits, ...day } = recordOrEmpty(value);
  return { ...day, ...(Array.isArray(awaits) && { awaits }) } as DayRecord;
}

/** Without the prices that are as both had agreed, where the other side has corrected them since. */
function withoutOld(day: DayRecord, agreed: DayRecord, other: DayRecord): DayRecord {
  const isOld = (id: string): boolean => {
    const [before, there] = [getKnownPrice(agreed, id), getKnownPrice(other, id)];
    return before !== null && there !== null && same(before, getKnownPrice(day, id)) && !same(before, there);
  };
  if (!day.assets) return day;
  return { ...day, assets: Object.fromEntries(Object.entries(day.assets).filter(([id]) => !isOld(id))) };
}

/** The documents tell in which money shares are quoted. A report goes before any close, and the account before this device. */
export function createDayMergeRule(local: UnknownRecord, remote: UnknownRecord): MergeRule {
  const assets = [...arrayOrEmpty(local['assets']), ...arrayOrEmpty(remote['assets'])].filter(isRecord);
  const shares = groupAssetsByCurrency({
    assets: [...new Map(assets.map((one) => [one['id'], one as unknown as Asset])).values()],
  });
  return (base, ours, theirs) => {
    if (isImportedDayRecord(theirs) || isImportedDayRecord(ours)) return isImportedDayRecord(ours) ? ours : theirs;
    const [agreed, here, there] = [base, ours, theirs].map(dayFrom) as [DayRecord, DayRecord, DayRecord];
    return mergeDayRecords(withoutOld(there, agreed, here), withoutOld(here, agreed, there), shares);
  };
}
