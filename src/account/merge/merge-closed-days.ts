/**
 * Merges a day that was closed on two devices. For each asset the more reliable price is kept: the market's closing
 * price, or else the later live price.
 */
import { mergeMostReliableDayFigures, getKnownPrice } from '../../diary/days/merge-day-records';
import { createAssetsByCurrencyLookup } from '../../diary/document/asset-currency';
import type { Asset, DayRecord } from '../../diary/types';
import { isRecord, recordOrEmpty } from '../../foundation/type-guards';
import { isEqualCanonicalJson } from './canonical-json';
import type { MergeRule } from './merge-rules';
import { isImportedDayRecord } from './user-data';

function parseDayRecord(value: unknown): DayRecord {
  const { awaits, ...day } = recordOrEmpty(value);
  return { ...day, ...(Array.isArray(awaits) && { awaits }) } as DayRecord;
}

/**
 * Returns `day` without its outdated prices. A price is outdated if it is still the one of `agreed`, the version at the
 * last synchronisation, while `other` has a changed price.
 */
function omitOutdatedPrices(day: DayRecord, agreed: DayRecord, other: DayRecord): DayRecord {
  const isOutdated = (id: string): boolean => {
    const [before, there] = [getKnownPrice(agreed, id), getKnownPrice(other, id)];
    return (
      before !== null &&
      there !== null &&
      isEqualCanonicalJson(before, getKnownPrice(day, id)) &&
      !isEqualCanonicalJson(before, there)
    );
  };
  if (!day.assets) return day;
  return { ...day, assets: Object.fromEntries(Object.entries(day.assets).filter(([id]) => !isOutdated(id))) };
}

/**
 * Creates the rule that merges two versions of a day. An imported report wins over closing prices. If both versions are
 * reports, this device's version wins. The portfolio's assets are needed to know in which currencies shares are quoted.
 * If several have the same id, the last one counts.
 */
export function createClosedDayMergeRule(assets: readonly unknown[]): MergeRule {
  const shares = createAssetsByCurrencyLookup({
    assets: [...new Map(assets.filter(isRecord).map((one) => [one['id'], one as unknown as Asset])).values()],
  });
  return (base, ours, theirs) => {
    if (isImportedDayRecord(theirs) || isImportedDayRecord(ours)) return isImportedDayRecord(ours) ? ours : theirs;
    const [agreed, here, there] = [base, ours, theirs].map(parseDayRecord) as [DayRecord, DayRecord, DayRecord];
    return mergeMostReliableDayFigures(
      omitOutdatedPrices(there, agreed, here),
      omitOutdatedPrices(here, agreed, there),
      shares,
    );
  };
}
