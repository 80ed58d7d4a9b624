import type { Book } from '../document/book';
import { countBefore } from '../document/last-up-to';
import { memoized } from '../document/memoized';
import { isReport } from './day-views';
import { firstOpDay } from '../ledger/ledger';
import { lastClosed } from './periods';
import { BITCOIN, isTv } from '../document/assets';
import { isExchangePriced } from './exchange-holdings';
import {
  bestOf,
  isUpToDate,
  type KnownPrice,
  type KnownClose,
  knownPrice,
  knownRate,
  storedPrice,
  upToDate,
  withDoubt,
  withDoubtedRate,
  withoutMoments,
  withPrices,
} from './known';
import { changeDays } from '../document/change-days';
import { countsInBitcoin, fiatCfg } from '../document/currencies';
import type { MarketNow } from '../rates/market-now';
import { allFiatCodes, heldFiatCode, assetsQuotedIn } from '../document/quote-money';
import { fxNow, rateBuy, ratesBuyNow, ratesNow } from '../rates/now';
import type { Amounts, Closes, Day, DayRecord, DayView, Diary } from '../types';
import { appendDay, rebuildBook } from './rebuild';
import { addDays, dayNow, diffDays } from '../../foundation/time/days';

/** So many days are closed after a long absence. */
const MOST_DAYS = 400;

export type CloseExtra = Partial<Pick<DayRecord, 'src' | 'fx' | 'fxBuy' | 'fxAway' | 'ohlc'>> & {
  /** Of bitcoin itself, for who holds none. */
  btcPx?: KnownPrice | number | null;
  fxs?: Amounts | null;
  fxb?: Amounts | null;
};

function daysUpTo(list: Day[], from: Day, end: Day): void {
  for (let day = from; day < end && list.length < MOST_DAYS; day = addDays(day, 1)) list.push(day);
}

/** The days between two that are closed: their prices couldn't be had when the later one was. */
function passedOver(closed: readonly DayView[]): Day[] {
  const [first, last] = [closed[0], closed.at(-1)];
  const days: Day[] = [];
  if (!first || !last || diffDays(first.d, last.d) < closed.length) return days;
  for (const [place, { d }] of closed.entries()) daysUpTo(days, addDays(d, 1), closed[place + 1]?.d ?? '');
  return days;
}

/**
 * The finished days that are still open, oldest first. A portfolio without reports also gets
 * the days from its first operation up to the first that was closed.
 */
export function missingDays(book: Book, today: Day): Day[] {
  const { doc, views } = book;
  const last = lastClosed(book);
  const since = addDays(today, -MOST_DAYS);
  const closed = views.slice(Math.max(views.findLastIndex(isReport) + 1, countBefore(views, since)));
  const missing: Day[] = [];
  // Coins that earn bring rewards also where no operation is left.
  const start = firstOpDay(book, today) ?? book.walk.steps[0]?.d;
  if (start && views[0] && !doc.baseline && !views.some(isReport)) daysUpTo(missing, start, views[0].d);
  missing.push(...memoized(book, `passed over ${since}`, () => passedOver(closed)));
  const open = last ? addDays(last.d, 1) : start;
  if (open) daysUpTo(missing, open, today);
  return missing;
}

/** By asset. A plain number is the market's close. */
export type ToldCloses = Readonly<Record<string, KnownPrice | number | null | undefined>>;

const knownOf = (told: ToldCloses[string]): KnownPrice | null =>
  typeof told === 'number' ? { p: told, final: true } : (told ?? null);

/** The prices of that very day alone: what nobody knows of it is worked out by whoever looks. */
function closePrices(
  { doc, index }: Book,
  closes: ToldCloses,
  btcPx: CloseExtra['btcPx'],
): Pick<DayRecord, 'assets' | 'btcPx' | 'awaits'> {
  const assets: Closes = Object.create(null);
  const awaits: string[] = [];
  for (const { id, kind } of doc.assets) {
    const known = kind === 'cash' ? null : knownOf(closes[id]);
    if (!known || !(known.p > 0)) continue;
    assets[id] = storedPrice(known);
    if (!known.final) awaits.push(id);
  }
  const bitcoin = knownOf(index.bitcoinOf(assets)?.p || btcPx);
  if (bitcoin && !bitcoin.final) awaits.push(BITCOIN);
  return { assets, btcPx: bitcoin?.p || null, ...(awaits.length > 0 && { awaits }) };
}

/**
 * Writes a closed day: the closes and the rates, never the holdings, which the ledger knows better.
 * Answers the diary's book with it, null when the day is there already.
 */
export function closeDay(
  book: Book,
  day: Day,
  closes: ToldCloses,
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
  const record = upToDate({
    d: day,
    src: extra.src || 'close',
    ...closePrices(book, closes, extra.btcPx),
    fx,
    ...(fxBuy != null && { fxBuy }),
    ...(fxs && { fxs }),
    ...(fxb && { fxb }),
    ...(extra.fxAway && { fxAway: extra.fxAway }),
    ...(extra.ohlc && { ohlc: extra.ohlc }),
  });
  // It was closed before: by a clock that ran ahead, further east, or before the first operation.
  const earlier = doc.days.find((one) => one.d === day);
  if (!earlier) return appendDay(book, record, market, today);
  doc.days = doc.days.map((one) =>
    one === earlier ? bestOf(record, withoutMoments(earlier), assetsQuotedIn(doc)) : one,
  );
  return rebuildBook(doc, market, today);
}

export interface MissingClose {
  d: Day;
  id: string;
  /** The day has a price that was seen: only the market's close is better. */
  seen?: true;
}

/** What was held on closed days without a price, and what was merely seen there: the market may tell its close. */
export function missingCloses(book: Book): readonly MissingClose[] {
  return memoized(book, 'missing closes', () => closesMissingIn(book));
}

/** Nobody tells a share's close better after so long. */
const TOLD_FOR = 5 * 366;

const oldestTold = ({ days }: Diary): Day => addDays(days.at(-1)?.d ?? dayNow(), -TOLD_FOR);

/** Who counts in bitcoin needs its price also of days on which he held none. */
function withoutBitcoin({ doc, guessed, index, viewByDate }: Book): MissingClose[] {
  if (!countsInBitcoin(doc.settings)) return [];
  const held = new Set(guessed.flatMap(({ d, id }) => (index.isBitcoin(id) ? [d] : [])));
  const lacking = doc.days.filter((day) => !day.btcPx && !isReport(day) && viewByDate.has(day.d) && !held.has(day.d));
  return lacking.map(({ d }) => ({ d, id: BITCOIN }));
}

function closesMissingIn(book: Book): MissingClose[] {
  const { doc, guessed, index } = book;
  const oldest = oldestTold(doc);
  const seen = doc.days.flatMap((day) =>
    (day.awaits ?? []).flatMap((id): MissingClose[] => (knownPrice(day, id) ? [{ d: day.d, id, seen: true }] : [])),
  );
  return [...guessed, ...withoutBitcoin(book), ...seen].filter(({ id, d, seen: isSeen }: MissingClose) => {
    const asset = index.asset(id);
    return (
      id === BITCOIN || isExchangePriced(asset) || (isTv(asset) && !heldFiatCode(asset) && !(isSeen && d < oldest))
    );
  });
}

/** Answers how many days know better now. The rebuild is the caller's. */
export function improveCloses({ doc }: Book, closes: readonly KnownClose[]): number {
  const told = new Map<Day, KnownClose[]>();
  for (const close of closes) told.set(close.d, [...(told.get(close.d) ?? []), close]);
  const shares = assetsQuotedIn(doc);
  return changeDays(doc.days, (day) => withPrices(day, told.get(day.d) ?? [], shares));
}

/** Something shows that the stored closes may be wrong: the asset was another instrument until now, or had other units. */
export function doubtCloses({ days }: Diary, isWrong: (id: string, day: Day) => boolean): void {
  changeDays(days, (day) => {
    const wrong = isReport(day) ? [] : Object.keys(day.assets ?? {}).filter((id) => isWrong(id, day.d));
    return wrong.reduce(withDoubt, day);
  });
}

/** Earlier versions took a listed fund with the ticker BTC for bitcoin itself, of which its share is but a small part. */
function doubtBitcoin(doc: Diary): number {
  if (assetsQuotedIn(doc)('BTC').length > 0) return 0;
  return changeDays(doc.days, (day) => {
    const share = isReport(day) ? null : knownPrice(day, 'BTC');
    return share && day.btcPx && day.btcPx < 10 * share.p ? { ...day, btcPx: null } : day;
  });
}

const isOld = (day: DayRecord): boolean => !isReport(day) && !isUpToDate(day);

/**
 * Days that were closed by the rules of an earlier version. The person's own rate stays. Answers how many there were.
 * `lookedThrough`: a page of that version which is still open somewhere brings them back by its own rules, and the two would correct
 * each other without end. What nobody has closed by any rules is looked through whenever it comes, as out of a backup.
 */
export function doubtOldDays(doc: Diary, lookedThrough = new Set<Day>()): number {
  const shares = doc.assets.filter(isTv).map(({ id }) => id);
  const rates = allFiatCodes(doc).map((code) => [code, fiatCfg(doc.settings, code).manual] as const);
  const oldest = oldestTold(doc);
  const old = changeDays(doc.days, (day) => {
    const isBack = lookedThrough.has(day.d) && day.rules !== undefined;
    lookedThrough.add(day.d);
    if (!isOld(day) || isBack) return day;
    const doubted = rates.filter(([code, own]) => knownRate(day, code)?.rate !== own).map(([code]) => code);
    return upToDate(doubted.reduce(withDoubtedRate, day.d < oldest ? day : shares.reduce(withDoubt, day)));
  });
  return old + doubtBitcoin(doc);
}
