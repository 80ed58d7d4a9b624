/**
 * What this device saw on a day waits until the day is closed, and is then offered to it: also to one that another device
 * has closed, which may have been asleep that day.
 */
import type { Book } from '../document/book';
import { qtyForDay } from '../ledger/ledger';
import type { Amounts, Day } from '../types';
import { missingDays } from './closing';
import { tellDays, untoldDays } from './heard-days';
import { improve, knownRate } from './known';
import { quotedIn } from '../document/quote-money';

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

/** The rebuild is the caller's, when anything got better. */
export function offerSeen(book: Book, today: Day): boolean {
  const { doc, viewByDate } = book;
  const { live } = doc;
  const shares = quotedIn(doc);
  const untold = untoldDays(doc);
  tellDays(untold, shares);
  let improved = untold.length > 0;
  const open = new Set(missingDays(book, today));
  const closed = new Map(doc.days.map((day) => [day.d, day]));
  const waits = Object.entries(live?.ended ?? {}).filter(([d, ended]) => {
    const day = viewByDate.has(d) ? closed.get(d) : null;
    if (!day) return d >= today || open.has(d);
    const fx = knownRate(day, 'RUB')?.rate;
    const prices = atRateOfDay(ended, shares('RUB'), fx);
    for (const [id, q] of Object.entries(qtyForDay(book, d) ?? {})) {
      if (q && !book.index.isCash(id) && improve(day, id, { p: prices[id] ?? 0, final: false })) improved = true;
    }
    return !fx && shares('RUB').some((id) => ended[id]);
  });
  if (live) delete live.ended;
  if (live && waits.length > 0) live.ended = Object.fromEntries(waits);
  return improved;
}
