/**
 * What this device saw on a day waits until the day is closed, and is then offered to it: also to one that another device
 * has closed, which may have been asleep that day.
 */
import { BITCOIN } from '../document/assets';
import type { Book } from '../document/book';
import { changeDays } from '../document/change-days';
import { qtyForDay } from '../ledger/ledger';
import type { Amounts, Day, DayRecord, LiveRecord } from '../types';
import { missingDays } from './closing';
import { applyQuotesToDays } from './apply-exchanger-quotes';
import { type KnownPrice, knownPrice, type QuotedIn, withOtherUnits, withPrices } from './known';
import { assetsQuotedIn, rateIn, type Rates } from '../document/quote-money';
import { adjustPriceForSplits } from './worth';

/** Among a day's last prices: the units of a currency for a dollar that what is quoted in it was counted at. */
export const rateKey = (code: string): string => `__${code}`;
/** The price of bitcoin has a name of the same form. */
const RATE = /^__([A-Z]{3})$/;

/**
 * What shares were seen at, in dollars of the day's own rates: in their own currency it is the same. Without a rate it waits.
 */
export function atRatesOfDay(seen: Readonly<Amounts>, quotedIn: QuotedIn, rates: Rates): Amounts {
  const prices: Amounts = Object.assign(Object.create(null), seen);
  for (const [key, seenAt] of Object.entries(seen)) {
    const code = RATE.exec(key)?.[1];
    if (!code || key === BITCOIN) continue;
    const rate = rateIn(rates, code);
    for (const id of quotedIn(code)) {
      if (!rate) delete prices[id];
      else if (prices[id]) prices[id] *= seenAt / rate;
    }
  }
  return prices;
}

/** What was seen of one asset on one day. `p`: as the day's own rates have it. */
export function seenPrice(
  book: Book,
  { heardAt }: Pick<LiveRecord, 'heardAt'>,
  day: Day,
  id: string,
  p: number,
): KnownPrice {
  return { p: adjustPriceForSplits(book, id, p, day), final: false, at: heardAt?.[day]?.[id] };
}

/** A split that was put in since tells in which units the share was seen around its day. Answers how many days have changed. */
function tellUnits(book: Book): number {
  const counted = (day: DayRecord, id: string): DayRecord => {
    const known = knownPrice(day, id);
    return known && !known.final ? withOtherUnits(day, id, adjustPriceForSplits(book, id, known.p, day.d)) : day;
  };
  return changeDays(book.doc.days, (day) => (day.awaits ?? []).reduce(counted, day));
}

/** Answers whether any closed day knows more now. The rebuild is the caller's then. */
export function offerSeen(book: Book, today: Day): boolean {
  const { doc, viewByDate } = book;
  const { live } = doc;
  const shares = assetsQuotedIn(doc);
  const told = applyQuotesToDays(doc, shares) + tellUnits(book);
  if (!live?.ended) return told > 0;
  const open = new Set(missingDays(book, today));
  const closed = new Map(doc.days.map((day) => [day.d, day]));
  const better = new Map<DayRecord, DayRecord>();
  const waits = Object.entries(live.ended).filter(([d, ended]) => {
    const day = viewByDate.has(d) ? closed.get(d) : null;
    if (!day) return d >= today || open.has(d);
    const prices = atRatesOfDay(ended, shares, day);
    const held = Object.entries(qtyForDay(book, d) ?? {}).filter(([id, q]) => q && !book.index.isCash(id));
    const known = held.map(([id]) => ({ id, ...seenPrice(book, live, d, id, prices[id] ?? 0) }));
    better.set(day, withPrices(day, known, shares));
    return Object.keys(ended).some((id) => !id.startsWith('__') && !prices[id]);
  });
  const improved = changeDays(doc.days, (day) => better.get(day) ?? day);
  delete live.ended;
  if (waits.length > 0) live.ended = Object.fromEntries(waits);
  return told + improved > 0;
}
