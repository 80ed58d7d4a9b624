import type { Book } from '../document/book';
import { ClosedView } from './closed-view';
import { curCodes } from '../document/currencies';
import { dayReturn } from '../ledger/day-return';
import { isReport, reportView } from './day-views';
import { DocIndex } from '../document/doc-index';
import { stateAt, walkLedger } from '../ledger/ledger';
import type { MarketNow } from '../rates/market-now';
import { backFill, curSteps } from '../rates/rates';
import { rate } from '../rates/now';
import { Sweep } from '../ledger/sweep';
import type { Day, DayRecord, DayView, Diary } from '../types';
import { dayNow } from '../../foundation/time/days';

/** A view joins the others: its return and its currencies are counted against the one before it. */
function addView(book: Book, view: DayView, prev: DayView | null): void {
  const income = view.pnl ?? 0;
  view.ret = view.gap ? 0 : dayReturn(income, prev ? prev.usd : view.usd - income, view.flow, view.passed);
  curSteps(view, prev, book.codes);
  book.views.push(view);
  book.viewByDate.set(view.d, view);
}

/** Without reports, days before the first operation have nothing to show (a purchase dated wrongly may have left them). */
function firstDay({ doc, walk }: Book): Day {
  return doc.baseline || doc.days.some(isReport) ? '' : (walk.steps[0]?.d ?? '~');
}

/** A day that the app closed too early isn't over: the clock was ahead, or the device has travelled west. It will be closed anew. */
function isStillOpen({ d, src }: DayRecord, today: Day): boolean {
  return src === 'auto' && d >= today;
}

/** Whether a day counts as closed that isn't over by now. */
export function closedTooEarly({ views }: Book, today: Day = dayNow()): boolean {
  const last = views.at(-1);
  return last !== undefined && isStillOpen({ d: last.d, src: last.src }, today);
}

/** Derives everything from a diary. Sorts its days; changes nothing else. */
export function rebuildBook(doc: Diary, market: MarketNow, today: Day = dayNow()): Book {
  doc.days.sort((a, b) => (a.d < b.d ? -1 : a.d > b.d ? 1 : 0));
  const index = new DocIndex(doc);
  const book: Book = {
    doc,
    index,
    walk: walkLedger(index, today),
    views: [],
    viewByDate: new Map(),
    guessed: [],
    codes: curCodes(doc.settings),
    stakeDay: today,
    memo: new Map(),
  };
  const first = firstDay(book);
  const sweep = new Sweep(index, book.walk.base, book.walk.steps);
  let prev: DayView | null = null;
  for (const day of doc.days) {
    if (day.d < first || isStillOpen(day, today)) continue;
    sweep.moveTo(day.d);
    const view: DayView = isReport(day) ? reportView(day, prev) : new ClosedView(book, day, prev, sweep);
    addView(book, view, prev);
    prev = view;
  }
  backFill(book.views, book.codes, (code) => rate(book, code, market));
  return book;
}

/** Whether a currency gets its first rate with a day: the days before would take it over. */
function bringsFirstRate(book: Book, day: DayRecord, market: MarketNow): boolean {
  const known = book.views.at(-1)?.fxs;
  return book.codes.some(
    (code) =>
      code !== 'RUB' && code !== 'BTC' && !known?.[code] && Boolean(day.fxs?.[code] || rate(book, code, market)),
  );
}

/** Whether a day closed after all others leaves every figure before it as it is. */
function standsAlone(book: Book, day: DayRecord, market: MarketNow, today: Day): boolean {
  const { doc, walk, views, codes, stakeDay } = book;
  const prev = views.at(-1);
  return (
    prev !== undefined &&
    !prev.fxGuess &&
    (doc.days.at(-1)?.d ?? '') < day.d &&
    walk.pricedTo < day.d &&
    stakeDay === today &&
    String(codes) === String(curCodes(doc.settings)) &&
    !bringsFirstRate(book, day, market)
  );
}

/** Adds a closed day to a diary. The answer is what a rebuild would give, mostly without making one. */
export function appendDay(book: Book, day: DayRecord, market: MarketNow, today: Day = dayNow()): Book {
  const alone = standsAlone(book, day, market, today);
  book.doc.days.push(day);
  if (!alone) return rebuildBook(book.doc, market, today);
  book.index.addDay(day);
  const prev = book.views.at(-1) ?? null;
  addView(book, new ClosedView(book, day, prev, new Sweep(book.index, stateAt(book.walk, day.d))), prev);
  book.memo = new Map();
  return book;
}
