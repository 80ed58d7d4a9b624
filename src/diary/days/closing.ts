import type { Book } from '../document/book';
import { isReport } from './day-views';
import { firstOpDay } from '../ledger/ledger';
import { lastClosed } from './periods';
import { isTv, onExchange } from './exchange-holdings';
import type { MarketNow } from '../rates/market-now';
import { fxNow, rateBuy, ratesBuyNow, ratesNow } from '../rates/now';
import type { Amounts, Day, DayRecord } from '../types';
import { appendDay, rebuildBook } from './rebuild';
import { addDays } from '../../foundation/time/days';

/** So many days are closed after a long absence. */
const MOST_DAYS = 400;
/** Closes that differ less are the same. */
const SAME_PRICE = 1e-6;

/** The close of an asset on a day; nothing when unknown. */
export type CloseOf = (id: string, day: Day) => number | null | undefined;

export type CloseExtra = Partial<Pick<DayRecord, 'src' | 'fx' | 'fxBuy' | 'btcPx' | 'ohlc' | 'awaits'>> & {
  fxs?: Amounts | null;
  fxb?: Amounts | null;
};

function daysUpTo(list: Day[], from: Day, end: Day): void {
  for (let day = from; day < end && list.length < MOST_DAYS; day = addDays(day, 1)) list.push(day);
}

/**
 * The finished days that are still open, oldest first. A portfolio without reports also gets
 * the days from its first operation up to the first that was closed.
 */
export function missingDays(book: Book, today: Day): Day[] {
  const { doc, views } = book;
  const first = views[0];
  const last = lastClosed(book);
  const missing: Day[] = [];
  const start = firstOpDay(book, today);
  if (start && first && !doc.baseline && !views.some(isReport)) daysUpTo(missing, start, first.d);
  const open = last ? addDays(last.d, 1) : start;
  if (open) daysUpTo(missing, open, today);
  return missing;
}

/** The close of every asset that isn't cash; one that is missing today stays at the latest before that day. */
function closePrices(
  { doc, index }: Book,
  day: Day,
  closes: Readonly<Record<string, number | null | undefined>>,
): DayRecord['assets'] {
  const before = addDays(day, -1);
  const assets: DayRecord['assets'] = Object.create(null);
  for (const { id, kind } of doc.assets) {
    const p = kind === 'cash' ? 0 : Number(closes[id]) || index.dayPrice(id, before);
    if (p > 0 && assets) assets[id] = { p };
  }
  return assets;
}

/**
 * Writes a closed day: the closes and the rates, never the holdings, which the ledger knows better.
 * Answers the diary's book with it, null when the day is there already.
 */
export function closeDay(
  book: Book,
  day: Day,
  closes: Readonly<Record<string, number | null | undefined>>,
  extra: CloseExtra,
  market: MarketNow,
  today: Day,
): Book | null {
  const { doc } = book;
  if (book.viewByDate.has(day)) return null;
  // Null says that a rate isn't known: that of the moment belongs to another day.
  const {
    fx = fxNow(book, market),
    fxBuy = rateBuy(book, 'RUB'),
    fxs = ratesNow(book, market),
    fxb = ratesBuyNow(book),
  } = extra;
  const record: DayRecord = {
    d: day,
    src: extra.src || 'close',
    assets: closePrices(book, day, closes),
    fx,
    btcPx: closes['BTC'] || extra.btcPx || null,
    ...(fxBuy != null && { fxBuy }),
    ...(fxs && { fxs }),
    ...(fxb && { fxb }),
    ...(extra.ohlc && { ohlc: extra.ohlc }),
    ...(extra.awaits?.length && { awaits: extra.awaits }),
  };
  // A day that was closed before the first operation has a record without a view.
  const others = doc.days.filter((one) => one.d !== day);
  if (others.length === doc.days.length) return appendDay(book, record, market, today);
  doc.days = [...others, record];
  return rebuildBook(doc, market, today);
}

/** An asset on a day. */
export interface MissingClose {
  d: Day;
  id: string;
}

/** Closed days that hold a quoted asset without its close: an operation was dated back into them. */
export function pricelessDays({ guessed, index }: Book): MissingClose[] {
  return guessed.filter(({ id }) => onExchange(index.asset(id)));
}

/** The same of shares, and the days that only carried a share's earlier price on. */
export function pricelessShares({ doc, guessed, index }: Book): MissingClose[] {
  const carried = doc.days.flatMap(({ d, awaits = [], assets }) =>
    awaits.flatMap((id) => (assets?.[id] ? { d, id } : [])),
  );
  return [...guessed, ...carried].filter(({ id }) => isTv(index.asset(id)));
}

function stopWaiting(day: DayRecord, id: string): void {
  day.awaits = day.awaits?.filter((other) => other !== id) ?? [];
  if (day.awaits.length === 0) delete day.awaits;
}

/** Fills those closes; answers how many. The rebuild is the caller's. */
export function fillPrices(
  book: Book,
  closeOf: CloseOf,
  missing: readonly MissingClose[] = pricelessDays(book),
): number {
  const days = new Map(book.doc.days.map((day) => [day.d, day]));
  let filled = 0;
  for (const { d, id } of missing) {
    const p = closeOf(id, d);
    const day = days.get(d);
    if (!p || !(p > 0) || !day) continue;
    (day.assets ??= Object.create(null) as NonNullable<DayRecord['assets']>)[id] = { p };
    if (id === 'BTC') day.btcPx ||= p;
    if (isTv(book.index.asset(id))) stopWaiting(day, id);
    filled++;
  }
  return filled;
}

/** Corrects the closes of the days that the loop closed; answers how many. The rebuild is the caller's. */
export function reprice(book: Book, closeOf: CloseOf): number {
  let changed = 0;
  for (const day of book.doc.days) {
    if (day.src !== 'auto') continue;
    for (const [id, asset] of Object.entries(day.assets ?? {})) {
      const p = closeOf(id, day.d);
      if (!p || !(p > 0) || (asset.p && Math.abs(p / asset.p - 1) <= SAME_PRICE)) continue;
      asset.p = p;
      if (id === 'BTC') day.btcPx = p;
      changed++;
    }
  }
  return changed;
}
