/**
 * What this device saw on a day waits until the day is closed, and is then offered to it: also to one that another device
 * has closed, which may have been asleep that day.
 */
import { BITCOIN_PRICE_KEY } from '../document/assets';
import type { ComputedDiary } from '../document/computed-diary';
import { updateDayRecords } from '../document/update-day-records';
import { qtyForDay } from '../ledger/ledger';
import type { Amounts, Day, DayRecord, LiveRecord } from '../types';
import { missingDays } from './close-day';
import { applyQuotesToDays } from './apply-exchanger-quotes';
import {
  type KnownPrice,
  getKnownPrice,
  type AssetsByCurrency,
  withAdjustedPrice,
  withBetterPrices,
} from './merge-day-records';
import { groupAssetsByCurrency, getExchangeRate, type DayExchangeRates } from '../document/asset-currency';
import { adjustPriceForSplits } from './price-on-day';

/** Among a day's last prices: the units of a currency for a dollar that what is quoted in it was counted at. */
export const getLiveRateKey = (code: string): string => `__${code}`;
/** The price of bitcoin has a name of the same form. */
const RATE = /^__([A-Z]{3})$/;

/**
 * What shares were seen at, in dollars of the day's own rates: in their own currency it is the same. Without a rate it waits.
 */
export function convertPricesToDayRates(
  seen: Readonly<Amounts>,
  quotedIn: AssetsByCurrency,
  rates: DayExchangeRates,
): Amounts {
  const prices: Amounts = Object.assign(Object.create(null), seen);
  for (const [key, seenAt] of Object.entries(seen)) {
    const code = RATE.exec(key)?.[1];
    if (!code || key === BITCOIN_PRICE_KEY) continue;
    const rate = getExchangeRate(rates, code);
    for (const id of quotedIn(code)) {
      if (!rate) delete prices[id];
      else if (prices[id]) prices[id] *= seenAt / rate;
    }
  }
  return prices;
}

/** What was seen of one asset on one day. `p`: as the day's own rates have it. */
export function toKnownPrice(
  book: ComputedDiary,
  { heardAt }: Pick<LiveRecord, 'heardAt'>,
  day: Day,
  id: string,
  p: number,
): KnownPrice {
  return { p: adjustPriceForSplits(book, id, p, day), final: false, at: heardAt?.[day]?.[id] };
}

/** A split that was put in since tells in which units the share was seen around its day. Answers how many days have changed. */
function tellUnits(book: ComputedDiary): number {
  const counted = (day: DayRecord, id: string): DayRecord => {
    const known = getKnownPrice(day, id);
    return known && !known.final ? withAdjustedPrice(day, id, adjustPriceForSplits(book, id, known.p, day.d)) : day;
  };
  return updateDayRecords(book.doc.days, (day) => (day.awaits ?? []).reduce(counted, day));
}

/** Answers whether any closed day knows more now. The rebuild is the caller's then. */
export function applyLivePricesToDays(book: ComputedDiary, today: Day): boolean {
  const { doc, viewByDate } = book;
  const { live } = doc;
  const shares = groupAssetsByCurrency(doc);
  const told = applyQuotesToDays(doc, shares) + tellUnits(book);
  if (!live?.ended) return told > 0;
  const open = new Set(missingDays(book, today));
  const closed = new Map(doc.days.map((day) => [day.d, day]));
  const better = new Map<DayRecord, DayRecord>();
  const waits = Object.entries(live.ended).filter(([d, ended]) => {
    const day = viewByDate.has(d) ? closed.get(d) : null;
    if (!day) return d >= today || open.has(d);
    const prices = convertPricesToDayRates(ended, shares, day);
    const held = Object.entries(qtyForDay(book, d) ?? {}).filter(([id, q]) => q && !book.index.isCash(id));
    const known = held.map(([id]) => ({ id, ...toKnownPrice(book, live, d, id, prices[id] ?? 0) }));
    better.set(day, withBetterPrices(day, known, shares));
    return Object.keys(ended).some((id) => !id.startsWith('__') && !prices[id]);
  });
  const improved = updateDayRecords(doc.days, (day) => better.get(day) ?? day);
  delete live.ended;
  if (waits.length > 0) live.ended = Object.fromEntries(waits);
  return told + improved > 0;
}
