/**
 * Closes finished days automatically, which means that their closing prices and exchange rates are stored.
 *
 * A day ends at midnight in the device's time zone. `market/portfolio/split-midnight-hours.ts` splits the hourly
 * candles that contain a midnight, and `midnight-prices.ts` finds what stocks cost at that moment. A closed day stores
 * only the prices and rates that are known. Missing and preliminary ones are looked up later (`day-repair.ts`,
 * `../rates/fx-history.ts`).
 */
import { type KnownPrice, pickMoreReliableClosingPrice } from '../../diary/days/merge-day-records';
import { recalculateLivePricesAtDayRates, createLivePriceCorrectedForSplits } from '../../diary/days/apply-live-prices';
import { BITCOIN_PRICE_KEY } from '../../diary/document/assets';
import { isPricedByStockExchange } from '../../diary/document/price-sources';
import { engine } from '../../diary/engine';
import { createAssetsByCurrencyLookup, type DayExchangeRates } from '../../diary/document/asset-currency';
import { requireComputedDiary } from '../../diary/opening/open-diary';
import type { Amounts, Day, Diary, LiveRecord, EpochMilliseconds } from '../../diary/types';
import { emit } from '../../foundation/bus';
import { series } from '../../market/series';
import { archiveExchangerQuotesOfPastDays } from '../rates/exchanger-quotes';
import { saveDiaryLater } from '../save';
import { state } from '../state';
import { selectAvailableClosingPrices, getDayCloseFromHourlyCandles } from './closing-prices';
import { fetchClosingExchangeRates } from './day-rates';
import { saveDiaryAndAnnounceCorrectedDays } from './day-repair';
import { getUnconvertedStockPriceAtDayEnd } from './midnight-prices';
import { fetchStockMidnightPrices } from './fetch-midnight-prices';
import { getStockClosingPriceInDollars } from './stock-closes';
import { getToday, addDays } from '../../foundation/time/days';

/**
 * The last live prices of each day that isn't closed yet. The latest ones are copied, because new live prices may
 * replace them while the closing waits for data sources.
 */
function listLastLivePrices(live: LiveRecord | null): Map<Day, Readonly<Amounts>> {
  const days = new Map<Day, Readonly<Amounts>>(Object.entries(live?.ended ?? {}));
  return live ? days.set(live.d, { ...live.prices }) : days;
}

/**
 * Fetches what the held stocks cost at midnight, if their exchange was trading at that moment. Other stocks need no
 * request, because their last close before midnight is used.
 */
async function fetchStockPricesAtMidnight(doc: Diary, days: readonly Day[]): Promise<void> {
  const stocks = doc.assets.filter(isPricedByStockExchange);
  const held = days.flatMap((day) => {
    const units = stocks.length > 0 ? engine.qtyForDay(day) : null;
    return stocks.flatMap((stock) => (units?.[stock.id] ? [{ stock, day }] : []));
  });
  await fetchStockMidnightPrices(held);
}

async function closeDays(doc: Diary, closed: Day[]): Promise<void> {
  const [livePrices, heardAt] = [listLastLivePrices(doc.live), { ...doc.live?.heardAt }];
  await Promise.all([series.ensureHourly().catch(() => {}), fetchStockPricesAtMidnight(doc, engine.missingDays())]);
  if (engine.get() !== doc) return;

  const selectPrices = (day: Day, rates: DayExchangeRates): Map<string, KnownPrice> | null => {
    const prices = recalculateLivePricesAtDayRates(livePrices.get(day) ?? {}, createAssetsByCurrencyLookup(doc), rates);
    const getLivePrice = (id: string): KnownPrice | null => {
      const p = prices[id];
      if (p) return createLivePriceCorrectedForSplits(requireComputedDiary(), { heardAt }, day, id, p);
      // The exchange rate of that day isn't known yet, so the price stays in dollars at the rate of the moment when it
      // was received. It is converted again once the day's rate is known.
      const then = livePrices.get(day)?.[id];
      return then ? createLivePriceCorrectedForSplits(requireComputedDiary(), {}, day, id, then) : null;
    };
    return selectAvailableClosingPrices(doc.assets, engine.qtyForDay(day), {
      getExchangeClose: (asset) => getDayCloseFromHourlyCandles(engine.mk(asset), day),
      getMidnightOrLastPrice: (asset) =>
        pickMoreReliableClosingPrice(getStockClosingPriceInDollars(asset, day, rates), getLivePrice(asset.id)),
      isUntraded: (asset) => series.isUntraded(engine.mk(asset), day),
      canValueStock: (stock) => Boolean(engine.lastPrice(stock.id) || getUnconvertedStockPriceAtDayEnd(stock, day)),
    });
  };
  const openDays = engine.missingDays();
  const currentRates: DayExchangeRates = { fx: engine.fxNow(), fxs: engine.ratesNow() };
  if (!openDays.some((day) => selectPrices(day, currentRates))) return;
  const ratesOn = await fetchClosingExchangeRates(openDays);
  if (engine.get() !== doc) return;

  for (const day of openDays) {
    const rates = ratesOn(day);
    const known = selectPrices(day, rates);
    if (!known) continue;
    const liveBitcoinPrice = livePrices.get(day)?.[BITCOIN_PRICE_KEY];
    const knownBitcoinPrice = liveBitcoinPrice
      ? createLivePriceCorrectedForSplits(requireComputedDiary(), { heardAt }, day, BITCOIN_PRICE_KEY, liveBitcoinPrice)
      : null;
    const btcPx = pickMoreReliableClosingPrice(getDayCloseFromHourlyCandles(series.btcKey(), day), knownBitcoinPrice);
    if (engine.closeDay(day, Object.fromEntries(known), { ...rates, src: 'auto', btcPx })) closed.push(day);
  }
  // Today's candle started from an older close, so it is deleted. The next live view creates it again.
  if (closed.at(-1) === addDays(getToday(), -1) && doc.live && doc.live.d === getToday()) delete doc.live.ohlc;
}

/** When the app last tried to close days and couldn't close any of them. */
let lastFailureAt: EpochMilliseconds = 0;

export const hasDayClosingFailed = (since: EpochMilliseconds): boolean => lastFailureAt >= since;

/**
 * Closes all finished days whose prices are known. Does nothing while an earlier call is still running, and stops if
 * another diary is opened in the meantime.
 */
export async function closeMissingDays(): Promise<void> {
  const doc = engine.get();
  if (!doc || state.closing) return;
  archiveExchangerQuotesOfPastDays();
  // Another device may have closed days meanwhile. These days get the prices that this device has received, where they
  // are better.
  if (engine.offerSeen()) saveDiaryAndAnnounceCorrectedDays();
  if (engine.missingDays().length === 0) return;
  const closed: Day[] = [];
  state.closing = true;
  try {
    await closeDays(doc, closed);
  } finally {
    state.closing = false;
    if (closed.length === 0 && engine.get() === doc) lastFailureAt = Date.now();
    if (closed.length > 0) {
      saveDiaryLater();
      emit('days:closed', closed);
    }
  }
}
