/**
 * Finds closing prices of stocks in dollars. Data sources often adjust past prices for later share splits. Here each
 * price is converted so that it fits the number of shares that the diary has on the day of the price.
 */
import type { MissingDayPrice } from '../../diary/days/close-day';
import {
  type KnownPrice,
  type KnownClosingPrice,
  getKnownPrice,
  getKnownExchangeRate,
} from '../../diary/days/merge-day-records';
import { correctQuoteNearSplit } from '../../diary/days/price-on-day';
import { findLastIndexUpTo } from '../../diary/document/search-by-day';
import { getUnitsPerDollarOrZero, type DayExchangeRates } from '../../diary/document/asset-currency';
import { engine } from '../../diary/engine';
import { requireComputedDiary } from '../../diary/opening/open-diary';
import type { Asset, Day, DayRecord, EpochMilliseconds } from '../../diary/types';
import { on } from '../../foundation/bus';
import { isOlderThan } from '../../foundation/time/age';
import { addDays, getToday } from '../../foundation/time/days';
import { MINUTE } from '../../foundation/time/durations';
import { ignoreFailure } from '../../foundation/time/waiting';
import { TRADINGVIEW } from '../../market/archive/instruments';
import { isSplitSizedJump } from '../../market/archive/splits';
import { candles } from '../../market/candles';
import { tv } from '../../market/shares/tv';
import type { Instrument } from '../../market/types';
import { fetchHistoricalStockClose } from './historical-stock-close';
import { getUnconvertedStockPriceAtDayEnd } from './midnight-prices';
import { getStockInstrumentKey, fetchStockMidnightPrices } from './fetch-midnight-prices';
import { fetchPastExchangeRates } from '../rates/past-rates';
import {
  isPriceUnadjustedForSplit,
  findPriceForSplitCheck,
  getSplitFactorSinceDay,
  type SplitAdjustment,
  getSplitAdjustment,
} from './split-adjustment';

const RETRY_INTERVAL = 10 * MINUTE;

const ratesFailedAt = new Map<string, EpochMilliseconds>();
on('net:online', () => ratesFailedAt.clear());

/**
 * Whether the market price `p` and the diary's own price of that day may differ because only one of them is adjusted
 * for a share split. This is assumed if the stock's splits haven't been fetched yet and the two prices differ by as
 * much as a split would cause. The result is false for yesterday and later days.
 */
function mayHaveOtherUnits(stock: Asset, day: Day, p: number): boolean {
  if (candles.knowsSplits(getStockInstrumentKey(stock)) || day >= addDays(getToday(), -1)) return false;
  const known = engine.worthOn(stock.id, day);
  return known > 0 && isSplitSizedJump(p, known);
}

/**
 * Converts a closing price in dollars so that it fits the number of shares that the diary has on that day. Data sources
 * adjust past prices for later splits; for the splits that the user has entered, this adjustment is undone. Returns
 * null while it is uncertain whether the price is adjusted for a split.
 */
function convertToDiaryUnits(
  stock: Asset,
  day: Day,
  { p, ...close }: KnownPrice,
  { enteredFactor, hasAllEnteredSplits }: SplitAdjustment,
): KnownPrice | null {
  // A price that isn't final may come from a quote that isn't adjusted for the split yet.
  const priceInDiaryUnits =
    close.final && hasAllEnteredSplits
      ? p * enteredFactor
      : correctQuoteNearSplit(requireComputedDiary(), stock.id, p * enteredFactor, day);
  return mayHaveOtherUnits(stock, day, priceInDiaryUnits) ? null : { ...close, p: priceInDiaryUnits };
}

/**
 * The stock's price at the end of a day in dollars, at the exchange rates of that day. Null if the price or the
 * exchange rate is unknown, if the stock was split since that day and the user hasn't entered the split, or if a split
 * is suspected.
 */
export function getStockClosingPriceInDollars(stock: Asset, day: Day, rates: DayExchangeRates): KnownPrice | null {
  const units = getStockSplitAdjustment(stock.id, day);
  // If the stock was split since that day and the user hasn't entered the split, it is unknown whether the diary's
  // quantity is from before or after the split. No price is returned then.
  const known = units.missingFactor === 1 ? getUnconvertedStockPriceAtDayEnd(stock, day) : null;
  if (!known) return null;
  const { p, cur } = tv.inWhole(known.p, stock.cur);
  const rate = cur === 'USD' ? 1 : getUnitsPerDollarOrZero(rates, cur);
  return rate ? convertToDiaryUnits(stock, day, { ...known, p: p / rate }, units) : null;
}

function isNewStock({ src, key, assetId }: Instrument): boolean {
  return src === TRADINGVIEW && Boolean(assetId) && candles.settledTo(key, '1D') === 0;
}

/** Fetches the candles of a stock that has none yet, without waiting for the next regular update. */
export function fetchCandlesOfNewStock(): void {
  const stock = candles.instruments().find(isNewStock);
  if (!stock) return;
  // An update that is already running doesn't include the new stock, so the stock's candles are fetched after this
  // update.
  const currentRun = candles.syncing() ? candles.sync() : Promise.resolve();
  ignoreFailure(currentRun.then(() => candles.sync({ only: stock.key })));
}

/**
 * Returns a function that tells how many units of a currency one dollar cost on a past day, or null if this is unknown.
 * Rates that the diary doesn't have are requested from a data source. If the diary uses the currency, nothing is
 * requested for closed days, because `fx-history.ts` fills in their missing rates.
 */
async function fetchRatesOnDays(code: string, days: readonly Day[]): Promise<(day: Day) => number | null> {
  const doc = engine.get();
  // The day's record is looked up on each call, because a changed exchange rate replaces the record by a new one.
  const recordOf = (day: Day): DayRecord | null => {
    const last = doc?.days[findLastIndexUpTo(doc.days, day)];
    return last?.d === day ? last : null;
  };
  const ownRate = (day: Day): number | null => {
    const record = recordOf(day);
    return code === 'USD' ? 1 : ((record && getKnownExchangeRate(record, code)?.rate) ?? null);
  };
  const isOpen = (day: Day): boolean => recordOf(day) !== null && engine.fiatCodes().includes(code);
  const unknown = [...new Set(days)].filter((day) => !ownRate(day) && !isOpen(day)).toSorted();
  const canRequest = unknown.length > 0 && isOlderThan(ratesFailedAt.get(code), RETRY_INTERVAL);
  const past = canRequest ? await fetchPastExchangeRates(code, unknown) : null;
  if (past && past.size < unknown.length) ratesFailedAt.set(code, Date.now());
  return (day) => ownRate(day) ?? past?.get(day)?.rate ?? null;
}

/** A stock's closing price. `p` is in the stock's own currency `cur`, and adjusted for later share splits. */
interface StockClose extends KnownClosingPrice {
  cur: string;
}

function findStockClose(id: string, d: Day): StockClose[] {
  const stock = engine.asset(id);
  const known = stock && getUnconvertedStockPriceAtDayEnd(stock, d);
  return known ? [{ ...known, d, id, ...tv.inWhole(known.p, stock.cur) }] : [];
}

function getStockSplitAdjustment(id: string, day: Day): SplitAdjustment {
  const stock = engine.asset(id);
  return getSplitAdjustment(id, stock ? candles.splits(getStockInstrumentKey(stock)) : [], day);
}

/**
 * Two prices of the same day that show whether the diary's figures are adjusted for a share split: one from the diary,
 * usually that of the last operation, and the market's closing price.
 */
interface SplitCheck {
  purchasePrice: number;
  closeOnPurchaseDay: StockClose;
  adjustment: SplitAdjustment;
}

/**
 * Returns two prices of a share on the same day: one from the diary, and the market's closing price. Comparing them
 * shows whether the diary's figures are adjusted for a share split. Returns null if there is nothing to check or no
 * data source has the market's price, and undefined if the data source didn't answer.
 */
async function getSplitCheck({ id, d }: StockClose): Promise<SplitCheck | null | undefined> {
  const stock = engine.asset(id);
  const op = getStockSplitAdjustment(id, d).missingFactor === 1 ? null : findPriceForSplitCheck(id, d);
  if (!stock || !op) return null;
  const [thatDay] = findStockClose(id, op.d);
  if (thatDay)
    return { purchasePrice: op.price, closeOnPurchaseDay: thatDay, adjustment: getStockSplitAdjustment(id, op.d) };
  const older = await fetchHistoricalStockClose(stock, op.d);
  if (!older) return older;
  const close: StockClose = { d: op.d, id, final: true, ...tv.inWhole(older.p, stock.cur) };
  return { purchasePrice: op.price, closeOnPurchaseDay: close, adjustment: getSplitAdjustment(id, older.splits, op.d) };
}

/**
 * Finds closing prices and the exchange rates to convert them. The returned function gives the prices in dollars. It
 * converts them when it is called, because a day's exchange rate may have changed in the meantime.
 */
async function prepareDollarCloses(missing: readonly MissingDayPrice[]): Promise<() => KnownClosingPrice[]> {
  const found = missing.flatMap(({ d, id, seen }) =>
    findStockClose(id, d).filter(({ final, at }) => final || at || !seen),
  );
  const checked = await Promise.all(found.map(async (close) => ({ close, doubt: await getSplitCheck(close) })));
  const closes = checked.filter(({ doubt: splitCheck }) => splitCheck !== undefined);
  const codes = [...new Set(closes.map(({ close }) => close.cur))];
  const daysIn = (code: string): Day[] =>
    closes.flatMap(({ close, doubt: splitCheck }) =>
      close.cur === code ? [close.d, ...(splitCheck ? [splitCheck.closeOnPurchaseDay.d] : [])] : [],
    );
  const rates = new Map(
    await Promise.all(codes.map(async (code) => [code, await fetchRatesOnDays(code, daysIn(code))] as const)),
  );
  const toDollars = ({ cur, d, p }: StockClose): number => p / (rates.get(cur)?.(d) ?? 0);
  return () =>
    closes.flatMap(({ close, doubt: splitCheck }) => {
      const { d, id, final, at } = close;
      const stock = engine.asset(id);
      if (!stock || !rates.get(close.cur)?.(d)) return [];
      const units = getStockSplitAdjustment(id, d);
      const isUnadjusted = (): boolean =>
        splitCheck
          ? isPriceUnadjustedForSplit(
              splitCheck.purchasePrice,
              toDollars(splitCheck.closeOnPurchaseDay) * splitCheck.adjustment.enteredFactor,
              splitCheck.adjustment.missingFactor,
            )
          : units.enteredFactor !== 1;
      const p = toDollars(close) * (units.missingFactor !== 1 && isUnadjusted() ? units.missingFactor : 1);
      const known = convertToDiaryUnits(stock, d, { p, final, at }, units);
      return known ? [{ d, id, ...known }] : [];
    });
}

/** Fetches missing closing prices of stocks. The returned function gives those that were found, in dollars. */
export async function fetchMissingStockClosingPrices(
  missing: readonly MissingDayPrice[],
): Promise<() => KnownClosingPrice[]> {
  await fetchStockMidnightPrices(
    missing.flatMap(({ d, id }) => {
      const stock = engine.asset(id);
      return stock ? [{ stock, day: d }] : [];
    }),
  );
  return prepareDollarCloses(missing);
}

/**
 * What a stock cost at the end of a day, in its own currency and not adjusted for later share splits. Null if the price
 * is unknown.
 */
export async function fetchUnadjustedClosingPrice(stock: Asset, day: Day): Promise<{ p: number; cur: string } | null> {
  await fetchStockMidnightPrices([{ stock, day }]);
  const stored = getUnconvertedStockPriceAtDayEnd(stock, day);
  const close = stored
    ? { p: stored.p, splits: candles.splits(getStockInstrumentKey(stock)) }
    : await fetchHistoricalStockClose(stock, day);
  return close ? tv.inWhole(close.p * getSplitFactorSinceDay(close.splits, day), stock.cur) : null;
}

/**
 * The last check of stored closing prices against share splits. `at` identifies the state of the diary and of its
 * splits at that time. `missedAt` is when a price couldn't be checked, for example because an exchange rate was
 * missing. The check is repeated some minutes later.
 */
let lastCheck: { at: string; missedAt?: EpochMilliseconds } = { at: '' };

/**
 * Returns the stored closing prices of days before a share split. They have to be checked: a price may be adjusted for
 * the split while the diary's quantity of that day isn't, or the other way round. The list is empty if nothing has
 * changed since the last check. If that check was incomplete, the prices are returned again after ten minutes.
 */
function listClosesBeforeSplits(): KnownClosingPrice[] {
  const doc = engine.get();
  const split = (doc?.assets ?? []).flatMap((asset) => {
    const last = engine.isTv(asset) ? candles.splits(getStockInstrumentKey(asset)).at(-1) : null;
    if (!last) return [];
    const enteredSplits = requireComputedDiary().index.splits.getSplits(asset.id);
    const days = [new Date(last[0]).toISOString().slice(0, 10), ...enteredSplits.map(({ d }) => d)];
    return [{ id: asset.id, until: days.toSorted().at(-1) ?? '' }];
  });
  const now = `${engine.rev()} ${JSON.stringify(split)}`;
  const again = now !== lastCheck.at || (lastCheck.missedAt && isOlderThan(lastCheck.missedAt, RETRY_INTERVAL));
  if (!doc || split.length === 0 || !again) return [];
  lastCheck = { at: now };
  return split.flatMap(({ id, until }) =>
    doc.days.flatMap((day) => {
      const known = day.src === 'auto' && day.d < until ? getKnownPrice(day, id) : null;
      return known ? [{ d: day.d, id, ...known }] : [];
    }),
  );
}

const getCloseKey = ({ d, id }: MissingDayPrice): string => `${d} ${id}`;

/**
 * Finds stored closing prices that don't fit the number of shares in the diary because of a share split. The returned
 * function gives the corrected prices in dollars. It converts them when it is called, because exchange rates may have
 * changed in the meantime.
 */
export async function fetchClosingPricesCorrectedForSplits(): Promise<() => KnownClosingPrice[]> {
  const stored = listClosesBeforeSplits();
  const closes = await prepareDollarCloses(stored);
  return () => {
    const right = new Map(closes().map((close) => [getCloseKey(close), close]));
    if (stored.some((close) => !right.has(getCloseKey(close)))) lastCheck.missedAt = Date.now();
    const wrong = stored.filter((close) => isSplitSizedJump(close.p, (right.get(getCloseKey(close)) ?? close).p));
    return wrong.flatMap((close) => right.get(getCloseKey(close)) ?? []);
  };
}
