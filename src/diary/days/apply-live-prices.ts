/**
 * Live prices that this device received on a day are stored until the day is closed, and then improve the closed day.
 * This also applies to a day that another device has closed, since that device may have been offline during the day.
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

/**
 * The key under which a day's live prices also contain an exchange rate: the units of a currency for one dollar at
 * which prices in that currency were converted.
 */
export const getLiveRateKey = (code: string): string => `__${code}`;
/** Matches the keys of exchange rates. The key of bitcoin's price has the same form. */
const RATE = /^__([A-Z]{3})$/;

/**
 * Converts live prices to dollars at the day's own exchange rates, so that a share keeps its price in its own currency.
 * A price whose currency has no rate on that day is left out.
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

/**
 * A live price as a closed day compares it with its own, in the units that the asset had on that day. `price` is in
 * dollars at the day's own exchange rates.
 */
export function toKnownPrice(
  book: ComputedDiary,
  { heardAt }: Pick<LiveRecord, 'heardAt'>,
  day: Day,
  id: string,
  p: number,
): KnownPrice {
  return { p: adjustPriceForSplits(book, id, p, day), final: false, at: heardAt?.[day]?.[id] };
}

/**
 * A split that was entered later shows in which units a share's live price was quoted. Converts such prices in closed
 * days and returns how many days changed.
 */
function tellUnits(book: ComputedDiary): number {
  const counted = (day: DayRecord, id: string): DayRecord => {
    const known = getKnownPrice(day, id);
    return known && !known.final ? withAdjustedPrice(day, id, adjustPriceForSplits(book, id, known.p, day.d)) : day;
  };
  return updateDayRecords(book.doc.days, (day) => (day.awaits ?? []).reduce(counted, day));
}

/**
 * Improves closed days with exchanger quotes and the live prices that this device received. Returns whether any day
 * changed; the caller must rebuild the diary then.
 */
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
