/** A day that two devices have closed, each with what it knew: the better figures of both make one record. */
import { bestOf, knownPrice } from '../../diary/days/known';
import { quotedIn } from '../../diary/days/quote-money';
import { lastUpTo } from '../../diary/document/last-up-to';
import type { Asset, Day, DayRecord } from '../../diary/types';
import { diffDays } from '../../foundation/time/days';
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

/** How many days lie between a day and the nearest one on which a diary heard the exchangers. */
function awayFromHeard({ days, live }: Loose): (day: Day) => number {
  const closed = listOr(days).map(dayFrom);
  const waiting = Object.keys(recordOr(recordOr(live)['offered'])).map((d) => ({ d }));
  const heard = [...closed.filter(({ fxBuy, fxb }) => fxBuy || fxb), ...waiting].toSorted((a, b) =>
    a.d < b.d ? -1 : 1,
  );
  return (day) => {
    const place = lastUpTo(heard, day);
    return Math.min(...heard.slice(Math.max(place, 0), place + 2).map(({ d }) => Math.abs(diffDays(d, day))));
  };
}

/**
 * The documents tell in which money shares are quoted. A report goes before any close, and the account
 * before this device, unless this one had the exchangers' word from nearer by: what it reckoned by that is better.
 */
export function bestDay(local: Loose, remote: Loose): Rule {
  const assets = [...listOr(local['assets']), ...listOr(remote['assets'])].filter(isRecord);
  const shares = quotedIn({ assets: [...new Map(assets.map((one) => [one['id'], one as unknown as Asset])).values()] });
  const away = { here: awayFromHeard(local), there: awayFromHeard(remote) };
  return (base, ours, theirs) => {
    if (isImported(theirs) || isImported(ours)) return isImported(ours) ? ours : theirs;
    const [agreed, here, there] = [base, ours, theirs].map(dayFrom) as [DayRecord, DayRecord, DayRecord];
    const [ofHere, ofThere] = [withoutOld(here, agreed, there), withoutOld(there, agreed, here)];
    const isNearer = away.here(here.d) < away.there(here.d);
    return isNearer ? bestOf(ofHere, ofThere, shares) : bestOf(ofThere, ofHere, shares);
  };
}
