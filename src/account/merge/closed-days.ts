/** A day that two devices have closed, each with what it knew: the better figures of both make one record. */
import { bestOf, knownPrice } from '../../diary/days/known';
import { assetsQuotedIn } from '../../diary/document/quote-money';
import type { Asset, DayRecord } from '../../diary/types';
import { isRecord, listOr, recordOr } from '../../foundation/untrusted';
import { same } from './canonical';
import type { Loose } from './copy';
import type { Rule } from './rules';
import { isImported } from './user-data';

function dayFrom(value: unknown): DayRecord {
  const { awaits, ...day } = recordOr(value);
  return { ...day, ...(Array.isArray(awaits) && { awaits }) } as DayRecord;
}

/** Without the prices that are as both had agreed, where the other side has corrected them since. */
function withoutOld(day: DayRecord, agreed: DayRecord, other: DayRecord): DayRecord {
  const isOld = (id: string): boolean => {
    const [before, there] = [knownPrice(agreed, id), knownPrice(other, id)];
    return before !== null && there !== null && same(before, knownPrice(day, id)) && !same(before, there);
  };
  if (!day.assets) return day;
  return { ...day, assets: Object.fromEntries(Object.entries(day.assets).filter(([id]) => !isOld(id))) };
}

/** The documents tell in which money shares are quoted. A report goes before any close, and the account before this device. */
export function bestDay(local: Loose, remote: Loose): Rule {
  const assets = [...listOr(local['assets']), ...listOr(remote['assets'])].filter(isRecord);
  const shares = assetsQuotedIn({
    assets: [...new Map(assets.map((one) => [one['id'], one as unknown as Asset])).values()],
  });
  return (base, ours, theirs) => {
    if (isImported(theirs) || isImported(ours)) return isImported(ours) ? ours : theirs;
    const [agreed, here, there] = [base, ours, theirs].map(dayFrom) as [DayRecord, DayRecord, DayRecord];
    return bestOf(withoutOld(there, agreed, here), withoutOld(here, agreed, there), shares);
  };
}
