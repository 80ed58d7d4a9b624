/**
 * Closes finished days by storing their closing prices and exchange rates. Also finds and corrects closing prices that
 * are missing or may be wrong.
 */
import type { ComputedDiary } from '../document/computed-diary';
import { countEntriesBefore } from '../document/search-by-day';
import { getOrCompute } from '../document/get-or-compute';
import { isImportedDay } from './day-views';
import { getFirstOperationDay } from '../ledger/ledger';
import { getLastDayView } from './find-views';
import { BITCOIN_PRICE_KEY, isPricedByTradingView } from '../document/assets';
import { isPricedByCryptoExchange, isPricedByStockExchange } from '../document/price-sources';
import {
  mergeMostReliableDayFigures,
  hasCurrentClosingRules,
  type KnownPrice,
  type KnownClosingPrice,
  getKnownPrice,
  getKnownExchangeRate,
  toStoredPrice,
  withCurrentClosingRules,
  withPriceMarkedForRecheck,
  withRateMarkedForRecheck,
  removeLivePriceTimestamps,
  withMoreReliablePrices,
} from './merge-day-records';
import { updateDayRecords } from '../document/update-day-records';
import { canShowAmountsInBitcoin, getExchangeRateSettings } from '../document/currencies';
import type { BitcoinAndUsdcPrices } from '../rates/market-snapshot';
import { listRequiredFiatCodes, createAssetsByCurrencyLookup } from '../document/asset-currency';
import {
  getCurrentDollarRateInRubles,
  getBuyRate,
  getCurrentBuyRates,
  getRatesExceptRubleAndBitcoin,
} from '../rates/current-rates';
import type { Amounts, StoredPrices, Day, DayRecord, DayView, Diary } from '../types';
import { appendClosedDayToDocument, computeDiary } from './compute-diary';
import { addDays, getToday, countDaysBetween } from '../../foundation/time/days';

/** The most days that are closed at once after a long absence. The remaining days are closed in a later run. */
const MAX_DAYS_TO_CLOSE = 400;

export type DayCloseDetails = Partial<Pick<DayRecord, 'src' | 'fx' | 'fxBuy' | 'fxAway' | 'ohlc'>> & {
  /** Bitcoin's price on this day. It is ignored if the closing prices of the diary's assets include one of bitcoin. */
  btcPx?: KnownPrice | number | null;
  fxs?: Amounts | null;
  fxb?: Amounts | null;
};

function addDaysBetween(list: Day[], from: Day, end: Day): void {
  for (let day = from; day < end && list.length < MAX_DAYS_TO_CLOSE; day = addDays(day, 1)) list.push(day);
}

/**
 * Returns the days between closed days that were left open, for example because their prices weren't available when a
 * later day was closed.
 */
function findGapsBetweenClosedDays(closed: readonly DayView[]): Day[] {
  const [first, last] = [closed[0], closed.at(-1)];
  const days: Day[] = [];
  if (!first || !last || countDaysBetween(first.d, last.d) < closed.length) return days;
  for (const [place, { d }] of closed.entries()) addDaysBetween(days, addDays(d, 1), closed[place + 1]?.d ?? '');
  return days;
}

/**
 * Lists the past days that the app still has to close, oldest first. In a portfolio without imported reports, these
 * include the days from the first operation to the first closed day. Days between closed days are included only if they
 * are at most `MAX_DAYS_TO_CLOSE` days old. If very many days are open, only a part of them is listed.
 */
export function listUnclosedDays(computed: ComputedDiary, today: Day): Day[] {
  const { doc, views } = computed;
  const last = getLastDayView(computed);
  const since = addDays(today, -MAX_DAYS_TO_CLOSE);
  const closed = views.slice(Math.max(views.findLastIndex(isImportedDay) + 1, countEntriesBefore(views, since)));
  const missing: Day[] = [];
  // Without stored operations the ledger may still start with staking rewards.
  const start = getFirstOperationDay(computed, today) ?? computed.ledger.steps[0]?.d;
  if (start && views[0] && !doc.baseline && !views.some(isImportedDay)) addDaysBetween(missing, start, views[0].d);
  missing.push(...getOrCompute(computed, `passed over ${since}`, () => findGapsBetweenClosedDays(closed)));
  const open = last ? addDays(last.d, 1) : start;
  if (open) addDaysBetween(missing, open, today);
  return missing;
}

/** Closing prices by asset id. A plain number is the market's close. */
export type ClosingPrices = Readonly<Record<string, KnownPrice | number | null | undefined>>;

const toKnownPriceOrNull = (price: ClosingPrices[string]): KnownPrice | null =>
  typeof price === 'number' ? { p: price, final: true } : (price ?? null);

/**
 * The price fields of a closed day. They contain only prices of the day itself; a missing price is estimated when it is
 * needed.
 */
function createPriceFields(
  { doc, index }: ComputedDiary,
  closes: ClosingPrices,
  btcPx: DayCloseDetails['btcPx'],
): Pick<DayRecord, 'assets' | 'btcPx' | 'awaits'> {
  const assets: StoredPrices = Object.create(null);
  const awaits: string[] = [];
  for (const { id, kind } of doc.assets) {
    const known = kind === 'cash' ? null : toKnownPriceOrNull(closes[id]);
    if (!known || !(known.p > 0)) continue;
    assets[id] = toStoredPrice(known);
    if (!known.final) awaits.push(id);
  }
  const bitcoin = toKnownPriceOrNull(index.getBitcoinEntry(assets)?.p || btcPx);
  if (bitcoin && !bitcoin.final) awaits.push(BITCOIN_PRICE_KEY);
  return { assets, btcPx: bitcoin?.p || null, ...(awaits.length > 0 && { awaits }) };
}

/**
 * Stores a closed day: its closing prices and exchange rates. The holdings aren't stored, because the ledger provides
 * them.
 * Returns the diary's figures including that day, or null when the day is closed already.
 */
export function closeDay(
  computed: ComputedDiary,
  day: Day,
  closes: ClosingPrices,
  details: DayCloseDetails,
  market: BitcoinAndUsdcPrices,
  today: Day,
): ComputedDiary | null {
  const { doc } = computed;
  if (computed.viewByDate.has(day)) return null;
  // A null in `details` means that the rate of the day is unknown. It isn't replaced by the current rate, which belongs
  // to another day.
  const {
    fx = getCurrentDollarRateInRubles(computed, market),
    fxBuy = getBuyRate(computed, 'RUB'),
    fxs = getRatesExceptRubleAndBitcoin(computed, market),
    fxb = getCurrentBuyRates(computed),
  } = details;
  const record = withCurrentClosingRules({
    d: day,
    src: details.src || 'close',
    ...createPriceFields(computed, closes, details.btcPx),
    fx,
    ...(fxBuy != null && { fxBuy }),
    ...(fxs && { fxs }),
    ...(fxb && { fxb }),
    ...(details.fxAway && { fxAway: details.fxAway }),
    ...(details.ohlc && { ohlc: details.ohlc }),
  });
  // The day may have been closed before: by a clock that ran ahead, in a time zone further east, or before the first
  // operation.
  const earlier = doc.days.find((one) => one.d === day);
  if (!earlier) return appendClosedDayToDocument(computed, record, market, today);
  doc.days = doc.days.map((one) =>
    one === earlier
      ? mergeMostReliableDayFigures(record, removeLivePriceTimestamps(earlier), createAssetsByCurrencyLookup(doc))
      : one,
  );
  return computeDiary(doc, market, today);
}

/**
 * A closing price that has to be looked up for a closed day. `id` is the asset's id, or `BITCOIN_PRICE_KEY` for the
 * price of bitcoin itself.
 */
export interface MissingDayPrice {
  d: Day;
  id: string;
  /**
   * Set if the day has a price of the asset that the market's close should replace: a live price, or a close that may
   * be wrong.
   */
  seen?: true;
}

/**
 * Lists the closing prices that are missing in closed days and can be looked up. A closing price also counts as missing
 * if the day has only a live price of the asset, or a price that was marked for a recheck.
 */
export function findMissingClosingPrices(computed: ComputedDiary): readonly MissingDayPrice[] {
  return getOrCompute(computed, 'missing closes', () => computeMissingCloses(computed));
}

/**
 * For days that are older than this, the stored closing prices of shares aren't looked up again, because no data source
 * has more reliable ones.
 */
const MAX_SHARE_CLOSE_AGE_DAYS = 5 * 366;

const getOldestCorrectableDay = ({ days }: Diary): Day =>
  addDays(days.at(-1)?.d ?? getToday(), -MAX_SHARE_CLOSE_AGE_DAYS);

/**
 * Finds the closed days without a bitcoin price, if amounts can be shown in bitcoin. Days that `unpricedHoldings`
 * already lists for bitcoin are left out.
 */
function findDaysWithoutBitcoinPrice({
  doc,
  unpricedHoldings: unpriced,
  index,
  viewByDate,
}: ComputedDiary): MissingDayPrice[] {
  if (!canShowAmountsInBitcoin(doc.settings)) return [];
  const held = new Set(unpriced.flatMap(({ d, id }) => (index.isBitcoin(id) ? [d] : [])));
  const lacking = doc.days.filter(
    (day) => !day.btcPx && !isImportedDay(day) && viewByDate.has(day.d) && !held.has(day.d),
  );
  return lacking.map(({ d }) => ({ d, id: BITCOIN_PRICE_KEY }));
}

function computeMissingCloses(computed: ComputedDiary): MissingDayPrice[] {
  const { doc, unpricedHoldings: unpriced, index } = computed;
  const oldest = getOldestCorrectableDay(doc);
  const seen = doc.days.flatMap((day) =>
    (day.awaits ?? []).flatMap((id): MissingDayPrice[] =>
      getKnownPrice(day, id) ? [{ d: day.d, id, seen: true }] : [],
    ),
  );
  return [...unpriced, ...findDaysWithoutBitcoinPrice(computed), ...seen].filter(
    ({ id, d, seen: isSeen }: MissingDayPrice) => {
      const asset = index.findAsset(id);
      return (
        id === BITCOIN_PRICE_KEY ||
        isPricedByCryptoExchange(asset) ||
        (isPricedByStockExchange(asset) && !(isSeen && d < oldest))
      );
    },
  );
}

/**
 * Replaces prices of closed days by those of the given prices that are more reliable. Returns how many days changed. If
 * any did, the caller must recompute the diary's figures.
 */
export function applyMoreReliableClosingPrices({ doc }: ComputedDiary, closes: readonly KnownClosingPrice[]): number {
  const closesByDay = new Map<Day, KnownClosingPrice[]>();
  for (const close of closes) closesByDay.set(close.d, [...(closesByDay.get(close.d) ?? []), close]);
  const listAssetIdsInCurrency = createAssetsByCurrencyLookup(doc);
  return updateDayRecords(doc.days, (day) =>
    withMoreReliablePrices(day, closesByDay.get(day.d) ?? [], listAssetIdsInCurrency),
  );
}

/**
 * Marks the stored closing prices for which `isWrong` returns true, so that they are looked up again. A price may be
 * wrong because the asset was linked to another instrument, or because a share split wasn't taken into account.
 */
export function markClosingPricesForRecheck({ days }: Diary, isWrong: (id: string, day: Day) => boolean): void {
  updateDayRecords(days, (day) => {
    const wrong = isImportedDay(day) ? [] : Object.keys(day.assets ?? {}).filter((id) => isWrong(id, day.d));
    return wrong.reduce(withPriceMarkedForRecheck, day);
  });
}

/**
 * Deletes wrong bitcoin prices and returns how many days changed. Earlier versions mistook a listed fund with the
 * ticker BTC for bitcoin and stored the price of the fund's share as bitcoin's.
 */
function clearMistakenBitcoinPrices(doc: Diary): number {
  if (createAssetsByCurrencyLookup(doc)('BTC').length > 0) return 0;
  return updateDayRecords(doc.days, (day) => {
    const share = isImportedDay(day) ? null : getKnownPrice(day, 'BTC');
    return share && day.btcPx && day.btcPx < 10 * share.p ? { ...day, btcPx: null } : day;
  });
}

const hasOutdatedClosingRules = (day: DayRecord): boolean => !isImportedDay(day) && !hasCurrentClosingRules(day);

/**
 * Marks the share prices and exchange rates of days that were closed by outdated rules, so that they are looked up
 * again. Share prices from more than five years ago, manual exchange rates and exchanger quotes aren't marked. Also
 * deletes bitcoin prices that are really those of a fund with the ticker BTC. Returns how many days changed.
 * `alreadyMarkedDays` contains the days that were checked before, and this call adds the days that it checks. Days in
 * this set aren't marked again. Otherwise this page and another open page with an earlier version of the app could
 * overwrite each other's figures endlessly. A closed day without a rules version, for example from a backup, is marked
 * even if it was checked before.
 */
export function markOutdatedDaysForRecheck(doc: Diary, alreadyMarkedDays = new Set<Day>()): number {
  const shares = doc.assets.filter(isPricedByTradingView).map(({ id }) => id);
  const rates = listRequiredFiatCodes(doc).map(
    (currency) => [currency, getExchangeRateSettings(doc.settings, currency).manual] as const,
  );
  const oldest = getOldestCorrectableDay(doc);
  const changedCount = updateDayRecords(doc.days, (day) => {
    const isBack = alreadyMarkedDays.has(day.d) && day.rules !== undefined;
    alreadyMarkedDays.add(day.d);
    if (!hasOutdatedClosingRules(day) || isBack) return day;
    const changedCurrencies = rates
      .filter(([currency, manualRate]) => getKnownExchangeRate(day, currency)?.rate !== manualRate)
      .map(([currency]) => currency);
    return withCurrentClosingRules(
      changedCurrencies.reduce(
        withRateMarkedForRecheck,
        day.d < oldest ? day : shares.reduce(withPriceMarkedForRecheck, day),
      ),
    );
  });
  return changedCount + clearMistakenBitcoinPrices(doc);
}
