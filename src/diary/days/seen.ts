/**
 * What this device saw and heard on a day waits until the day is closed, and is then offered to it: also to one that
 * another device has closed, which may have been asleep that day.
 */
import { amounts, type Book } from '../document/book';
import { nothingSeen } from '../document/nothing-seen';
import { qtyForDay } from '../ledger/ledger';
import { isSum } from '../registry/filed-sum';
import { quotedIn } from './quote-money';
import { lastOffers } from '../rates/now';
import { dayNow, diffDays } from '../../foundation/time/days';
import type { Amounts, Day, Diary, LiveRecord, Offers } from '../types';
import { missingDays, MOST_DAYS } from './closing';
import { improve, improveRates, knownRate } from './known';

/** Among a day's last prices: the roubles for a dollar that its rouble shares were counted at. */
export const ROUBLE_RATE = '__RUB';

/** What rouble shares were seen at, in dollars of the day's own rate: in roubles it is the same. Without a rate it waits. */
export function atRateOfDay(
  seen: Readonly<Amounts>,
  shares: readonly string[],
  fx: number | null | undefined,
): Amounts {
  const prices: Amounts = Object.assign(Object.create(null), seen);
  const seenAt = seen[ROUBLE_RATE];
  for (const id of seenAt ? shares : []) {
    if (!fx) delete prices[id];
    else if (prices[id]) prices[id] *= (seenAt ?? fx) / fx;
  }
  return prices;
}

function without<Value>(days: Record<Day, Value> | undefined, gone: ReadonlySet<Day>): Record<Day, Value> | undefined {
  const left = Object.entries(days ?? {}).filter(([day]) => !gone.has(day));
  return left.length > 0 ? Object.fromEntries(left) : undefined;
}

function forget(live: LiveRecord, key: 'ended' | 'offered', gone: readonly Day[]): void {
  const left = without<never>(live[key] as Record<Day, never>, new Set(gone));
  if (left) live[key] = left;
  else delete live[key];
}

/** What a diary has heard of the exchangers: another one that takes its place can't hear it any more. */
export function handOnRates({ days, live }: Diary, to: Diary): void {
  const heard: Record<Day, Offers> = { ...live?.offered };
  const there = new Map(to.days.map((day) => [day.d, day]));
  for (const day of days) {
    const same = there.get(day.d);
    const codes = ['RUB', ...Object.keys(day.fxb ?? {})];
    const known = codes.flatMap((code) => {
      const { rate, buy } = knownRate(day, code) ?? {};
      return rate && buy && !(same && knownRate(same, code)?.buy) ? [[code, rate, buy] as const] : [];
    });
    if (known.length === 0) continue;
    const [sell, buy] = [amounts(), amounts()];
    for (const [code, rate, bought] of known) [sell[code], buy[code]] = [rate, bought];
    heard[day.d] = { sell, buy };
  }
  if (Object.keys(heard).length === 0) return;
  to.live ??= nothingSeen(dayNow());
  to.live.offered = { ...heard, ...to.live.offered };
}

/**
 * The exchangers' rates of a day: nobody can be asked for them afterwards. A diary without any price hears them too, as
 * its first entry may be dated back. The settings still tell of an earlier day what an app that was killed hadn't noted.
 */
export function keepOffers({ doc }: Book, today: Day): void {
  for (const [day, last] of lastOffers(doc)) {
    const closed = day < today && doc.days.findLast(({ d }) => d === day);
    if (closed && Object.keys(last.sell).every((code) => knownRate(closed, code)?.buy)) continue;
    doc.live ??= nothingSeen(today);
    const noted = doc.live.offered?.[day];
    // After a flight what was heard last may belong to a day that has its own.
    const [first, second] = day < today ? [last, noted] : [noted, last];
    const offers = {
      sell: amounts({ ...first?.sell, ...second?.sell }),
      buy: amounts({ ...first?.buy, ...second?.buy }),
    };
    doc.live.offered = { ...doc.live.offered, [day]: offers };
  }
}

/** The rebuild is the caller's, when anything got better. */
export function offerSeen(book: Book, today: Day): boolean {
  const { doc, viewByDate } = book;
  const { live } = doc;
  const over = [...new Set([...Object.keys(live?.ended ?? {}), ...Object.keys(live?.offered ?? {})])].filter(
    (day) => day < today,
  );
  if (!live || over.length === 0) return false;
  const shares = quotedIn(doc);
  const open = new Set(missingDays(book, today));
  let improved = false;
  const closed = new Map(doc.days.map((day) => [day.d, day]));
  const done = over.filter((d) => {
    const day = viewByDate.has(d) ? closed.get(d) : null;
    if (!day) return !open.has(d);
    const offers = live.offered?.[d];
    if (offers && improveRates(day, offers, shares)) improved = true;
    const fx = knownRate(day, 'RUB')?.rate;
    const ended = live.ended?.[d];
    const prices = atRateOfDay(ended ?? {}, shares('RUB'), fx);
    for (const [id, q] of Object.entries((ended && qtyForDay(book, d)) ?? {})) {
      if (q && !book.index.isCash(id) && improve(day, id, { p: prices[id] ?? 0, final: false })) improved = true;
    }
    return Boolean(fx) || shares('RUB').every((id) => !live.ended?.[d]?.[id]);
  });
  forget(live, 'ended', done);
  // An operation dated back may still bring a day into the diary, and a sum's days are made anew whenever it opens.
  const mayCome = (d: Day): boolean => (isSum(doc) || !viewByDate.has(d)) && diffDays(d, today) <= MOST_DAYS;
  forget(
    live,
    'offered',
    done.filter((d) => !mayCome(d)),
  );
  return improved;
}
