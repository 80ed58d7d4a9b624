/**
 * "What was a unit of this worth on that day?" Everybody who asks gets this answer: the day's close, else a price on the
 * way between those that are known. What operations paid is known too, but tells nothing to other operations: a change
 * of one would change what another one brought in.
 */
import type { ComputedDiary } from '../document/computed-diary';
import { countEntriesBefore, findLastIndexUpTo } from '../document/search-by-day';
import type { DayPrice } from '../document/interpolate-price';
import { SPLIT_TOLERANCE_DAYS, MIN_SPLIT_RATIO } from '../document/share-splits';
import { getOrCompute } from '../document/get-or-compute';
import { hasFinalPrice, getKnownPrice } from './merge-day-records';
import { addDays } from '../../foundation/time/days';
import type { Day, DayRecord, LedgerEntry, OperationType, PriceTable } from '../types';

/** Whether `price` says what the asset cost then. */
const PRICED: Record<OperationType, boolean> = {
  buy: true,
  sell: true,
  deposit: true,
  withdraw: true,
  transfer: false,
  realloc: false,
  income: true,
  loss: true,
  valuation: false,
  compose: false,
  adjust: true,
  note: false,
};

/** What came or went without a price was counted at some price, too. */
function priceIn({ op, flow }: LedgerEntry): number {
  const counted = op.type === 'deposit' || op.type === 'withdraw' ? Math.abs(flow / Number(op.qty)) : 0;
  return Number(op.price) || counted;
}

function paidPrices({ walk }: ComputedDiary): ReadonlyMap<string, DayPrice[]> {
  const paid = new Map<string, DayPrice[]>();
  for (const { d, entries } of walk.steps) {
    for (const entry of entries) {
      const { asset, type } = entry.op;
      const p = asset && PRICED[type] ? priceIn(entry) : 0;
      if (!asset || !(p > 0 && p < Infinity)) continue;
      const known = paid.get(asset);
      const last = known?.at(-1);
      if (last?.d === d) last.p = p;
      else if (known) known.push({ d, p });
      else paid.set(asset, [{ d, p }]);
    }
  }
  return paid;
}

const paidFor = (book: ComputedDiary, id: string): readonly DayPrice[] | undefined =>
  getOrCompute(book, 'paid', () => paidPrices(book)).get(id);

function knownPrices(book: ComputedDiary, id: string): readonly DayPrice[] {
  const closes = book.index.closes(id);
  const paid = paidFor(book, id);
  if (!paid) return closes;
  const closed = new Set(closes.map(({ d }) => d));
  return [...closes, ...paid.filter(({ d }) => !closed.has(d))].toSorted((a, b) => (a.d < b.d ? -1 : 1));
}

const pricesOf = (book: ComputedDiary, id: string): readonly DayPrice[] =>
  getOrCompute(book, `prices of ${id}`, () => knownPrices(book, id));

/** Dollars for a unit; 0 when nobody ever knew. */
export function getAssetPriceOnDay(book: ComputedDiary, id: string, day: Day): number {
  const { index } = book;
  if (index.isCash(id)) return 1;
  // The live value asks this after every entry, of all that has no quote: the newest close is enough, without the long lists.
  const last = index.findLastClose(id);
  const closes = last && last.d <= day ? [last] : index.closes(id);
  return index.interpolatePriceOn(id, closes, day, paidFor(book, id)) || index.getLastLivePrice(id, day);
}

/**
 * Of a price in the units of before or after the splits around its day the one that is nearest to what was known before. What trading
 * alone may have done is left as it was told: a tenth more shares, as some pay in place of a dividend, is no more than a good day.
 */
function likeBefore(p: number, before: number, times: number): number {
  const distance = (price: number): number => Math.abs(Math.log(price / before));
  if (distance(p) < Math.log(MIN_SPLIT_RATIO)) return p;
  // Three of two and a fall by a fifth look like an old price that has risen: what isn't clearly one in other units is none.
  return [p / times, p * times].find((other) => distance(other) < distance(p) / 2) ?? p;
}

/** What it cost last where nobody doubts the units: as it was paid, as its market closed, or as it was seen long before a split. */
function certainPrice(book: ComputedDiary, id: string, day: Day): DayPrice | null {
  const { units } = book.index;
  const isCertain = (one: DayRecord): boolean =>
    one.d <= day &&
    (hasFinalPrice(one, id) || (getKnownPrice(one, id) !== null && units.getRatioAround(id, one.d) === 1));
  const closed = book.doc.days.findLast(isCertain);
  const paid = paidFor(book, id) ?? [];
  const bought = paid[findLastIndexUpTo(paid, day)];
  if (!closed || (bought && bought.d > closed.d)) return bought ?? null;
  const { d } = closed;
  const p = getKnownPrice(closed, id)?.p ?? 0;
  // Its market may have closed in new units before the day of the split.
  const times = units.getRatioBetween(id, d, addDays(d, SPLIT_TOLERANCE_DAYS));
  const before = times === 1 ? null : certainPrice(book, id, addDays(d, -1));
  return { d, p: before ? likeBefore(p, units.adjustPrice(id, before, d), times) : p };
}

/**
 * What was heard on a day, in the units in which the diary counts at a moment. Nobody says in which a quote does: its market may change
 * them hours before the day of a split, or after. So it does in those in which the share cost about as much before.
 */
export function adjustPriceForSplits(book: ComputedDiary, id: string, p: number, heard: Day, day: Day = heard): number {
  const { units } = book.index;
  const times = units.getRatioAround(id, heard);
  const known = times === 1 ? null : certainPrice(book, id, heard);
  return known ? likeBefore(p, units.adjustPrice(id, known, day), times) : p;
}

/** Until then what came without a price counts for nothing: a coin that was entered a moment ago. */
export function hasNewlyPricedAsset(
  { doc, index, walk, unpricedHoldings: guessed }: ComputedDiary,
  prices: PriceTable,
): boolean {
  return Object.keys(prices).some((id) => {
    if (!prices[id]?.p || doc.live?.prices[id] || index.closes(id).length > 0) return false;
    return walk.open.has(id) || guessed.some((one) => one.id === id);
  });
}

/** The first day that a change of the journal values by other prices. `before`: the book as it was. */
export function findFirstRevaluedDay(before: ComputedDiary, now: ComputedDiary): Day | undefined {
  const changed = new Map<string, Day>();
  for (const id of new Set(before.unpricedHoldings.map((one) => one.id))) {
    const [old, fresh] = [pricesOf(before, id), pricesOf(now, id)];
    const same = old.findIndex(({ d, p }, place) => fresh[place]?.d !== d || fresh[place].p !== p);
    if (same < 0 && old.length > 0 && old.length === fresh.length) continue;
    changed.set(id, old[(same < 0 ? old.length : same) - 1]?.d ?? '');
  }
  return before.unpricedHoldings.find(({ d, id }) => d > (changed.get(id) ?? '~'))?.d;
}

/** Whether the prices of a day that joins the others tell what earlier ones were worth: until now nothing was known between. */
export function canRevalueEarlierDays(book: ComputedDiary, day: DayRecord): boolean {
  return book.unpricedHoldings.some(({ d, id }) => {
    const known = pricesOf(book, id);
    if (known.length === 0 && book.index.getLastLivePrice(id) > 0) return true;
    return book.index.hasPriceOn(id, day) && d > (known[countEntriesBefore(known, day.d) - 1]?.d ?? '');
  });
}
