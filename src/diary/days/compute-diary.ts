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

/** Adds a view to the others and computes its return and its results by currency against the previous view. */
function addView(book: ComputedDiary, view: DayView, prev: DayView | null): void {
  const income = view.pnl ?? 0;
  view.ret = view.gap ? 0 : calculateDayReturn(income, prev ? prev.usd : view.usd - income, view.flow, view.passed);
  curSteps(view, prev, book.currencyCodes);
  book.views.push(view);
  book.viewByDate.set(view.d, view);
}

/**
 * The first day to show. Without imported reports the days before the first operation are left out. Such days may exist
 * because a purchase once had a wrong date.
 */
function firstDay({ doc, walk }: ComputedDiary): Day {
  return doc.baseline || doc.days.some(isReportedDay) ? '' : (walk.steps[0]?.d ?? '~');
}

/**
 * Whether a day was closed before it was over, because the clock ran ahead or the device has travelled west. Such a day
 * will be closed again.
 */
function isStillOpen({ d, src }: DayRecord, today: Day): boolean {
  return src === 'auto' && d >= today;
}

/** Whether the last closed day isn't over yet. */
export function isLastDayClosedEarly({ views }: ComputedDiary, today: Day = dayNow()): boolean {
  const last = views.at(-1);
  return last !== undefined && isStillOpen({ d: last.d, src: last.src }, today);
}

/**
 * Records which assets were looked up but don't exist. When such an asset is added later, the ledger has to be
 * replayed. The diary then gets a new index, so that later lookups aren't recorded.
 */
function noteUnknown(book: ComputedDiary): void {
  for (const id of book.index.unknown) book.walk.source.unknown.add(id);
  book.index = new DiaryIndex(book.doc, book.index);
}

/** Adds the views of all closed days after the last existing view. */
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

/** Computes all figures of a diary. Sorts the diary's days in place and changes nothing else. */
export function computeDiary(doc: Diary, market: MarketSnapshot, today: Day = dayNow()): ComputedDiary {
  doc.days.sort((a, b) => (a.d < b.d ? -1 : a.d > b.d ? 1 : 0));
  const index = new DiaryIndex(doc);
  return newBook(doc, index, replayLedger(index, today), market, today);
}

/**
 * Whether a currency gets its first exchange rate, from the current rates or from the new day. Earlier days take this
 * rate over, so their figures change.
 */
function bringsFirstRate(book: ComputedDiary, last: DayView, market: MarketSnapshot, day?: DayRecord): boolean {
  return book.currencyCodes.some(
    (code) =>
      code !== 'RUB' && code !== 'BTC' && !last.fxs?.[code] && Boolean(day?.fxs?.[code] || rate(book, code, market)),
  );
}

/**
 * Recomputes the figures after a change of operations, starting at the first affected day. The result equals that of a
 * full rebuild to the last digit. When an error occurs, `computed` keeps its previous figures.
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
  // A day without a currency's rate has borrowed that of a later day, and the next day must not be compared with a
  // borrowed rate.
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

/** Whether a newly closed day, later than all others, leaves all earlier figures unchanged. */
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

/** Adds a closed day to a diary. The result equals that of a full rebuild, which is rarely needed for it. */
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
  // The cursor starts at the first day, because the order in which assets appear decides how sums are rounded. It is
  // cached, because after an absence many days are added in a row.
  const sweep = getOrCompute(book, 'sweep', () => new HoldingsCursor(book.index, book.walk.base, book.walk.steps));
  sweep.index = book.index;
  sweep.moveTo(day.d);
  addView(book, new ClosedDayView(book, day, prev, sweep), prev);
  noteUnknown(book);
  book.memo = new Map([['sweep', sweep]]);
  book.previousFigures = null;
  return book;
}
