/**
 * Calculates the portfolio's figures for all past days from the operations, the stored prices and imported reports.
 * After a change, only the affected days are recalculated if possible.
 */
import type { ComputedDiary } from '../document/computed-diary';
import { ClosedDayView } from './closed-day-view';
import { listCurrenciesWithDailyResults } from '../document/currencies';
import { calculateDayReturn } from '../ledger/day-return';
import { isImportedDay, createViewOfImportedDay } from './day-views';
import { DiaryIndex } from '../document/diary-index';
import { countEntriesBefore, findLastIndexUpTo } from '../document/search-by-day';
import { getOrCompute } from '../document/get-or-compute';
import { replayLedger } from '../ledger/ledger';
import { findFirstRepricedDay, canChangeEarlierPriceEstimates } from './price-on-day';
import type { BitcoinAndUsdcPrices } from '../rates/market-snapshot';
import { fillExchangeRatesBeforeFirstKnown, setDayResultsByCurrency } from '../rates/day-in-currency';
import { getCurrentExchangeRate } from '../rates/current-rates';
import { HoldingsCursor } from '../ledger/holdings-cursor';
import type { Day, DayRecord, DayView, Diary, LedgerEntry, LedgerReplay } from '../types';
import { getToday } from '../../foundation/time/days';

/**
 * Adds the view of a day to `computed`, after calculating the day's return and its results by currency since the
 * previous view.
 */
function addView(computed: ComputedDiary, view: DayView, prev: DayView | null): void {
  const income = view.pnl ?? 0;
  view.ret = view.gap ? 0 : calculateDayReturn(income, prev ? prev.usd : view.usd - income, view.flow, view.passed);
  setDayResultsByCurrency(view, prev, computed.currencyCodes);
  computed.views.push(view);
  computed.viewByDate.set(view.d, view);
}

/**
 * Returns the first day to show: an empty text if all days are shown, and "~" if none is. Without imported reports the
 * days before the first operation are left out. Such days may exist because a purchase once had a wrong date.
 */
function getFirstShownDay({ doc, ledger }: ComputedDiary): Day {
  return doc.baseline || doc.days.some(isImportedDay) ? '' : (ledger.steps[0]?.d ?? '~');
}

/**
 * Whether a day was closed before it was over, because the clock ran ahead or the device has travelled west. Such a day
 * will be closed again.
 */
function isDayClosedBeforeEnd({ d, src }: DayRecord, today: Day): boolean {
  return src === 'auto' && d >= today;
}

export function isLastDayClosedBeforeEnd({ views }: ComputedDiary, today: Day = getToday()): boolean {
  const last = views.at(-1);
  return last !== undefined && isDayClosedBeforeEnd({ d: last.d, src: last.src }, today);
}

/**
 * Records the ids of assets that the computation looked up but the diary doesn't contain. If such an asset is added
 * later, all operations have to be replayed. Afterwards this function replaces the diary's index, so that ids that
 * other code looks up later aren't recorded.
 */
function recordMissingAssets(computed: ComputedDiary): void {
  for (const id of computed.index.missingAssetIds) computed.ledger.inputs.missingAssetIds.add(id);
  computed.index = new DiaryIndex(computed.doc, computed.index);
}

/**
 * Computes the figures of the stored days that follow the last computed one. Days that aren't shown are left out, and
 * so are days whose closing prices were stored before the day was over.
 */
function addViews(computed: ComputedDiary, today: Day): void {
  const { doc, index, ledger } = computed;
  const first = getFirstShownDay(computed);
  const cursor = new HoldingsCursor(index, ledger.initialState, ledger.steps);
  let prev = computed.views.at(-1) ?? null;
  for (const day of doc.days.slice(prev ? findLastIndexUpTo(doc.days, prev.d) + 1 : 0)) {
    if (day.d < first || isDayClosedBeforeEnd(day, today)) continue;
    cursor.moveTo(day.d);
    const view: DayView = isImportedDay(day)
      ? createViewOfImportedDay(day, prev)
      : new ClosedDayView(computed, day, prev, cursor);
    addView(computed, view, prev);
    prev = view;
  }
  recordMissingAssets(computed);
}

function createComputedDiary(
  doc: Diary,
  index: DiaryIndex,
  ledger: LedgerReplay,
  market: BitcoinAndUsdcPrices,
  today: Day,
): ComputedDiary {
  const computed: ComputedDiary = {
    doc,
    index,
    ledger,
    views: [],
    viewByDate: new Map(),
    unpricedHoldings: [],
    currencyCodes: listCurrenciesWithDailyResults(doc.settings),
    rebuildDay: today,
    memo: new Map(),
    previousFigures: null,
  };
  addViews(computed, today);
  fillExchangeRatesBeforeFirstKnown(computed.views, computed.currencyCodes, (currency) =>
    getCurrentExchangeRate(computed, currency, market),
  );
  return computed;
}

/** Computes all figures of a diary. Sorts the diary's days in place and changes nothing else. */
export function computeDiary(doc: Diary, market: BitcoinAndUsdcPrices, today: Day = getToday()): ComputedDiary {
  doc.days.sort((a, b) => (a.d < b.d ? -1 : a.d > b.d ? 1 : 0));
  const index = new DiaryIndex(doc);
  return createComputedDiary(doc, index, replayLedger(index, today), market, today);
}

/**
 * Whether a currency that had no exchange rate until now gets one, from the current rates or from `day`. Earlier days
 * without a rate use this first rate too, so their figures must be computed again. The ruble and bitcoin are left out,
 * because their rates aren't copied to earlier days.
 */
function hasNewFirstRate(
  computed: ComputedDiary,
  last: DayView,
  market: BitcoinAndUsdcPrices,
  day?: DayRecord,
): boolean {
  return computed.currencyCodes.some(
    (currency) =>
      currency !== 'RUB' &&
      currency !== 'BTC' &&
      !last.fxs?.[currency] &&
      Boolean(day?.fxs?.[currency] || getCurrentExchangeRate(computed, currency, market)),
  );
}

/**
 * Recomputes the figures after a change of operations, starting at the first affected day. The result equals that of a
 * full rebuild to the last digit. Returns either `computed` itself with the new figures or a new record, so the caller
 * must use the returned one. When an error occurs, `computed` keeps its previous figures.
 */
export function recomputeChangedDays(
  computed: ComputedDiary,
  market: BitcoinAndUsdcPrices,
  today: Day = getToday(),
): ComputedDiary {
  const { doc } = computed;
  const index = new DiaryIndex(doc, computed.index);
  if (index.days !== computed.index.days) return computeDiary(doc, market, today);
  const ledger = replayLedger(index, today, computed.ledger);
  const before = { ...computed };
  const next = { ...computed, index, ledger, memo: new Map() };
  const revalued = findFirstRepricedDay(before, next);
  const since = revalued && revalued < ledger.firstChangedDay ? revalued : ledger.firstChangedDay;
  const views = computed.views.slice(0, countEntriesBefore(computed.views, since));
  const last = views.at(-1);
  // In these cases all days are computed again. `fxGuess` means that the last unchanged day lacks the exchange rate of
  // a currency and uses a later rate. The next day must not be compared with such a rate.
  if (
    !last ||
    last.fxGuess ||
    String(computed.currencyCodes) !== String(listCurrenciesWithDailyResults(doc.settings)) ||
    hasNewFirstRate(next, last, market)
  ) {
    return createComputedDiary(doc, index, ledger, market, today);
  }

  Object.assign(computed, {
    index,
    ledger,
    views,
    viewByDate: new Map(views.map((view) => [view.d, view])),
    unpricedHoldings: computed.unpricedHoldings.filter(({ d }) => d < since),
    memo: new Map(),
    previousFigures: { memo: computed.memo, since },
  } satisfies Partial<ComputedDiary>);
  try {
    addViews(computed, today);
  } catch (error) {
    Object.assign(computed, before);
    throw error;
  }
  return computed;
}

/**
 * Whether the price of an asset in an operation may follow from the exchange rate of the day, because the asset is
 * quoted in another currency than the dollar, or was bought with a national currency or converted into it.
 */
function isPricedByExchangeRate(index: DiaryIndex, { op }: LedgerEntry): boolean {
  const { type, asset = '', toAsset = '', rubRate } = op;
  const isInCurrency = (id: string): boolean =>
    Boolean(index.getForeignQuoteCurrency(id) ?? (type === 'transfer' && index.getNonDollarFiatCurrency(id)));
  return Boolean(rubRate) || isInCurrency(asset) || isInCurrency(toAsset);
}

/**
 * Whether a newly closed day is later than all other days and leaves their figures unchanged. The day can then be added
 * without recomputing the whole diary.
 */
function canAppendWithoutRebuild(
  computed: ComputedDiary,
  day: DayRecord,
  market: BitcoinAndUsdcPrices,
  today: Day,
): boolean {
  const { doc, index, ledger, views, currencyCodes, rebuildDay } = computed;
  const prev = views.at(-1);
  return (
    prev !== undefined &&
    !prev.fxGuess &&
    (doc.days.at(-1)?.d ?? '') < day.d &&
    ![...ledger.assetsAwaitingClose].some((id) => index.hasPriceOn(id, day)) &&
    !ledger.steps
      .slice(countEntriesBefore(ledger.steps, day.d))
      .some(({ entries }) => entries.some((entry) => isPricedByExchangeRate(index, entry))) &&
    !canChangeEarlierPriceEstimates(computed, day) &&
    rebuildDay === today &&
    String(currencyCodes) === String(listCurrenciesWithDailyResults(doc.settings)) &&
    !hasNewFirstRate(computed, prev, market, day)
  );
}

/**
 * Adds a closed day to the document and to its figures, usually without a full rebuild. The caller must use the
 * returned record, which may be `computed` itself or a new one.
 */
export function appendClosedDayToDocument(
  computed: ComputedDiary,
  day: DayRecord,
  market: BitcoinAndUsdcPrices,
  today: Day = getToday(),
): ComputedDiary {
  const canAppend = canAppendWithoutRebuild(computed, day, market, today);
  computed.doc.days.push(day);
  if (!canAppend) return computeDiary(computed.doc, market, today);
  computed.index.addDay(day);
  computed.index = new DiaryIndex(computed.doc, computed.index);
  const prev = computed.views.at(-1) ?? null;
  // The cursor starts at the first day, because the order in which assets appear decides how sums are rounded. It is
  // cached, because after an absence many days are added in a row.
  const cursor = getOrCompute(
    computed,
    'sweep',
    () => new HoldingsCursor(computed.index, computed.ledger.initialState, computed.ledger.steps),
  );
  cursor.index = computed.index;
  cursor.moveTo(day.d);
  addView(computed, new ClosedDayView(computed, day, prev, cursor), prev);
  recordMissingAssets(computed);
  computed.memo = new Map([['sweep', cursor]]);
  computed.previousFigures = null;
  return computed;
}
