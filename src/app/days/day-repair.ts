/**
 * Finds and stores missing closing prices of past days, for example after new candles or quotes have arrived. Also
 * corrects closing prices that are wrong because of a share split.
 */
import { isPricedByCryptoExchange, isPricedByStockExchange } from '../../diary/document/price-sources';
import type { MissingDayPrice } from '../../diary/days/close-day';
import type { KnownClosingPrice } from '../../diary/days/merge-day-records';
import { BITCOIN_PRICE_KEY } from '../../diary/document/assets';
import { engine } from '../../diary/engine';
import type { EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { emit, on } from '../../foundation/bus';
import { series } from '../../market/series';
import { saveDiaryLater } from '../save';
import { getDayCloseFromHourlyCandles } from './closing-prices';
import { fetchClosingPricesCorrectedForSplits, fetchMissingStockClosingPrices } from './stock-closes';

/**
 * How soon the search for missing closing prices is repeated if no new data has arrived. A data source that failed
 * before may respond by then.
 */
const RETRY_INTERVAL = 10 * MINUTE;

/**
 * Increases when new market data has arrived. The data may contain closing prices that an earlier search didn't find.
 */
let dataVersion = 0;
for (const event of ['series:hourly', 'candles', 'quotes'] as const) on(event, () => void dataVersion++);

/**
 * The time of the last search for closing prices, and the versions of the diary (`rev`) and of the market data (`news`)
 * that it used.
 */
let lastSearch: { at: EpochMilliseconds; rev: number; news: number } | null = null;

function hasNoNewData(): boolean {
  return (
    lastSearch?.rev === engine.rev() && lastSearch.news === dataVersion && !isOlderThan(lastSearch.at, RETRY_INTERVAL)
  );
}

let isSearching = false;

/** Must be called after prices or rates of closed days were changed. */
export function saveDiaryAndAnnounceCorrectedDays(): void {
  saveDiaryLater();
  emit('days:corrected');
}

/**
 * Finds closing prices of coins. The hourly candles are updated first, because a backdated operation may need candles
 * of days that weren't stored before.
 */
async function findCoinCloses(missing: readonly MissingDayPrice[]): Promise<() => KnownClosingPrice[]> {
  const coins = missing.filter(({ id }) => isPricedByCryptoExchange(engine.asset(id)));
  if (coins.length > 0) await series.ensureHourly().catch(() => {});
  return () =>
    coins.flatMap(({ d, id }) => {
      const asset = engine.asset(id);
      const known = asset && getDayCloseFromHourlyCandles(engine.mk(asset), d);
      return known ? [{ d, id, ...known }] : [];
    });
}

/**
 * Finds closing prices of bitcoin. Days store this price even if no bitcoin is held, so that amounts can be shown in
 * bitcoin. The hourly candles aren't updated first, because this happens every minute anyway while bitcoin is among the
 * display currencies.
 */
const findBitcoinCloses = async (missing: readonly MissingDayPrice[]) => (): KnownClosingPrice[] =>
  missing.flatMap(({ d, id }) => {
    const known = id === BITCOIN_PRICE_KEY ? getDayCloseFromHourlyCandles(series.btcKey(), d) : null;
    return known ? [{ d, id, ...known }] : [];
  });

const findStockCloses = (missing: readonly MissingDayPrice[]): Promise<() => KnownClosingPrice[]> =>
  fetchMissingStockClosingPrices(missing.filter(({ id }) => isPricedByStockExchange(engine.asset(id))));

async function findCorrectedSplitCloses(): Promise<() => KnownClosingPrice[]> {
  const found = await fetchClosingPricesCorrectedForSplits();
  return () => {
    const closes = found();
    const wrong = new Set(closes.map(({ d, id }) => `${d} ${id}`));
    if (wrong.size > 0) engine.doubtCloses((id, day) => wrong.has(`${day} ${id}`));
    return closes;
  };
}

/**
 * Looks for the prices that closed days lack, and saves those that it finds. Returns how many corrections it has made
 * to days; 0 also if there was no new data to search, or if another search is still running.
 */
export async function fillMissingClosingPrices(): Promise<number> {
  const doc = engine.get();
  if (!doc || isSearching || hasNoNewData()) return 0;
  isSearching = true;
  const before = dataVersion;
  let improved = 0;
  try {
    engine.doubtOldDays();
    for (const find of [findCoinCloses, findBitcoinCloses, findStockCloses, findCorrectedSplitCloses]) {
      const closes = await find(engine.missingCloses());
      if (engine.get() !== doc) return improved;
      const better = engine.improveCloses(closes());
      if (better > 0) saveDiaryAndAnnounceCorrectedDays();
      improved += better;
    }
    lastSearch = { at: Date.now(), rev: engine.rev(), news: before };
  } finally {
    isSearching = false;
  }
  return improved;
}
