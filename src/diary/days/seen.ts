/**
 * What this device saw on a day waits until the day is closed, and is then offered to it: also to one that another device
 * has closed, which may have been asleep that day.
 */
import type { Book } from '../document/book';
import { qtyForDay } from '../ledger/ledger';
import type { Amounts, Day } from '../types';
import { missingDays } from './closing';
import { tellDays, untoldDays } from './heard-days';
import { improve, type QuotedIn } from './known';
import { quotedIn, rateIn, type Rates } from '../document/quote-money';

/** Among a day's last prices: the units of a currency for a dollar that what is quoted in it was counted at. */
export const rateKey = (code: string): string => `__${code}`;
const RATE = /^__([A-Z]{3})$/;
/** The price of bitcoin has a name of the same form. */
const BITCOIN = 'BTC';

/**
 * What shares were seen at, in dollars of the day's own rates: in their own currency it is the same. Without a rate it waits.
 */
export function atRatesOfDay(seen: Readonly<Amounts>, quotedIn: QuotedIn, rates: Rates): Amounts {
  const prices: Amounts = Object.assign(Object.create(null), seen);
  for (const [key, seenAt] of Object.entries(seen)) {
    const code = RATE.exec(key)?.[1];
    if (!code || code === BITCOIN) continue;
    const rate = rateIn(rates, code);
    for (const id of quotedIn(code)) {
      if (!rate) delete prices[id];
      else if (prices[id]) prices[id] *= seenAt / rate;
    }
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
    const prices = atRatesOfDay(ended, shares, day);
    for (const [id, q] of Object.entries(qtyForDay(book, d) ?? {})) {
      if (q && !book.index.isCash(id) && improve(day, id, { p: prices[id] ?? 0, final: false })) improved = true;
    }
    return Object.keys(ended).some((id) => !id.startsWith('__') && !prices[id]);
  });
  if (live) delete live.ended;
  if (live && waits.length > 0) live.ended = Object.fromEntries(waits);
  return improved;
}
