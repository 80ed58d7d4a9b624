import type { ComputedDiary } from '../document/computed-diary';
import { ClosedDayView } from './closed-day-view';
import { curCodes } from '../document/currencies';
import { calculateDayReturn } from '../ledger/day-return';
import { isReportedDay, createImportedDayView } from './day-views';
import { DiaryIndex } from '../document/diary-index';
import { countEntriesBefore, findLastIndexUpTo } from '../document/search-by-day';
import { getOrCompute } from '../document/get-or-compute';
import { replayLedger } from '../ledger/ledger';
import { findFirstRevaluedDay, canRevalueEarlierDays } from './price-on-day';
import type { MarketSnapshot } from '../rates/market-snapshot';
import { backFill, curSteps } from '../rates/day-in-currency';
import { rate } from '../rates/current-rates';
import { HoldingsCursor } from '../ledger/holdings-cursor';
import type { Day, DayRecord, DayView, Diary, LedgerReplay } from '../types';
import { dayNow } from '../../foundation/time/days';

/** A view joins the others: its return and its currencies are counted against the one before it. */
function addView(book: ComputedDiary, view: DayView, prev: DayView | null): void {
  const income = view.pnl ?? 0;
  view.ret = view.gap ? 0 : calculateDayReturn(income, prev ? prev.usd : view.usd - income, view.flow, view.passed);
  curSteps(view, prev, book.currencyCodes);
  book.views.push(view);
  book.viewByDate.set(view.d, view);
}

/** Without reports, days before the first operation have nothing to show (a purchase dated wrongly may have left them). */
function firstDay({ doc, walk }: ComputedDiary): Day {
  return doc.baseline || doc.days.some(isReportedDay) ? '' : (walk.steps[0]?.d ?? '~');
}

/** A day that the app closed too early isn't over: the clock was ahead, or the device has travelled west. It will be closed anew. */
function isStillOpen({ d, src }: DayRecord, today: Day): boolean {
  return src === 'auto' && d >= today;
}

/** Whether a day counts as closed that isn't over by now. */
export function isLastDayClosedEarly({ views }: ComputedDiary, today: Day = dayNow()): boolean {
  const last = views.at(-1);
  return last !== undefined && isStillOpen({ d: last.d, src: last.src }, today);
}

/**
 * An asset that the figures were made without changes them once it exists, so the walk remembers what was looked for in
 * vain. Whoever asks the book's index from now on leaves no trace there.
 */
function noteUnknown(book: ComputedDiary): void {
  for (const id of book.index.unknown) book.walk.source.unknown.add(id);
  book.index = new DiaryIndex(book.doc, book.index);
}

/** The views of all days that are closed after the last one that is there. */
function addViews(book: ComputedDiary, today: Day): void {
  const { doc, index, walk } = book;
  const first = firstDay(book);
  const sweep = new HoldingsCursor(index, walk.base, walk.steps);
  let prev = book.views.at(-1) ?? null;
  for (const day of doc.days.slice(prev ? findLastIndexUpTo(doc.days, prev.d) + 1 : 0)) {
    if (day.d < first || isStillOpen(day, today)) continue;
    sweep.moveTo(day.d);
    const view: DayView = isReportedDay(day)
      ? createImportedDayView(day, prev)
      : new ClosedDayView(book, day, prev, sweep);
    addView(book, view, prev);
    prev = view;
  }
  noteUnknown(book);
}

function newBook(doc: Diary, index: DiaryIndex, walk: LedgerReplay, market: MarketSnapshot, today: Day): ComputedDiary {
  const book: ComputedDiary = {
    doc,
    index,
    walk,
    views: [],
    viewByDate: new Map(),
    unpricedHoldings: [],
    currencyCodes: curCodes(doc.settings),
    stakeDay: today,
    memo: new Map(),
    previousFigures: null,
  };
  addViews(book, today);
  backFill(book.views, book.currencyCodes, (code) => rate(book, code, market));
  return book;
}

/** Derives everything from a diary. Sorts its days; changes nothing else. */
export function computeDiary(doc: Diary, market: MarketSnapshot, today: Day = dayNow()): ComputedDiary {
  doc.days.sort((a, b) => (a.d < b.d ? -1 : a.d > b.d ? 1 : 0));
  const index = new DiaryIndex(doc);
  return newBook(doc, index, replayLedger(index, today), market, today);
}

/** Whether a currency that a view has no rate of gets its first one, now or with another day: the days before take it over. */
function bringsFirstRate(book: ComputedDiary, last: DayView, market: MarketSnapshot, day?: DayRecord): boolean {
  return book.currencyCodes.some(
    (code) =>
      code !== 'RUB' && code !== 'BTC' && !last.fxs?.[code] && Boolean(day?.fxs?.[code] || rate(book, code, market)),
  );
}

/**
 * The figures after a change of the journal: those of a rebuild, to the last digit, but made from the first day on that
 * the change touches. When it fails, the book is as it was.
 */
export function recomputeChangedDays(
  book: ComputedDiary,
  market: MarketSnapshot,
  today: Day = dayNow(),
): ComputedDiary {
  const { doc } = book;
  const index = new DiaryIndex(doc, book.index);
  if (index.days !== book.index.days) return computeDiary(doc, market, today);
  const walk = replayLedger(index, today, book.walk);
  const before = { ...book };
  const next = { ...book, index, walk, memo: new Map() };
  const revalued = findFirstRevaluedDay(before, next);
  const since = revalued && revalued < walk.since ? revalued : walk.since;
  const views = book.views.slice(0, countEntriesBefore(book.views, since));
  const last = views.at(-1);
  // A day without the rate of a currency has taken over that of a later one, which the next day mustn't count with.
  if (
    !last ||
    last.fxGuess ||
    String(book.currencyCodes) !== String(curCodes(doc.settings)) ||
    bringsFirstRate(next, last, market)
  ) {
    return newBook(doc, index, walk, market, today);
  }

  Object.assign(book, {
    index,
    walk,
    views,
    viewByDate: new Map(views.map((view) => [view.d, view])),
    unpricedHoldings: book.unpricedHoldings.filter(({ d }) => d < since),
    memo: new Map(),
    previousFigures: { memo: book.memo, since },
  } satisfies Partial<ComputedDiary>);
  try {
    addViews(book, today);
  } catch (error) {
    Object.assign(book, before);
    throw error;
  }
  return book;
}

/** Whether a day closed after all others leaves every figure before it as it is. */
function standsAlone(book: ComputedDiary, day: DayRecord, market: MarketSnapshot, today: Day): boolean {
  const { doc, index, walk, views, currencyCodes: codes, stakeDay } = book;
  const prev = views.at(-1);
  return (
    prev !== undefined &&
    !prev.fxGuess &&
    (doc.days.at(-1)?.d ?? '') < day.d &&
    ![...walk.open].some((id) => index.hasPriceOn(id, day)) &&
    !canRevalueEarlierDays(book, day) &&
    stakeDay === today &&
    String(codes) === String(curCodes(doc.settings)) &&
    !bringsFirstRate(book, prev, market, day)
  );
}

/** Adds a closed day to a diary. The answer is what a rebuild would give, mostly without making one. */
export function appendClosedDay(
  book: ComputedDiary,
  day: DayRecord,
  market: MarketSnapshot,
  today: Day = dayNow(),
): ComputedDiary {
  const alone = standsAlone(book, day, market, today);
  book.doc.days.push(day);
  if (!alone) return computeDiary(book.doc, market, today);
  book.index.addDay(day);
  book.index = new DiaryIndex(book.doc, book.index);
  const prev = book.views.at(-1) ?? null;
  // From the very start: sums are added up in the order in which the assets came. After an absence many days join at once.
  const sweep = getOrCompute(book, 'sweep', () => new HoldingsCursor(book.index, book.walk.base, book.walk.steps));
  sweep.index = book.index;
  sweep.moveTo(day.d);
  addView(book, new ClosedDayView(book, day, prev, sweep), prev);
  noteUnknown(book);
  book.memo = new Map([['sweep', sweep]]);
  book.previousFigures = null;
  return book;
}
