/**
 * The module `series`: the candles of the portfolio's value, and the hourly prices from which they and the closed days
 * are calculated.
 */
import { QZ } from '../foundation/qz';
import { getHourlyBitcoinCloses, convertCandles } from './portfolio/currency-candles';
import {
  getBitcoinMarketKey,
  listMarketAssetsEverHeld,
  getPortfolioHistoryStart,
  canSwitchAmountsToBitcoin,
} from './portfolio/held-markets';
import { updateHourlyPrices, hourlyPrices, isCoinWithoutTradesOnDay } from './portfolio/update-hourly-prices';
import { loadMinuteCandles, clearMinuteCandleCache } from './portfolio/minute-rows';
import {
  MINUTE_CANDLES_WAIT_MS,
  HOURLY_PRICES_WAIT_MS,
  getLivePortfolioCandle,
  loadOlderPortfolioCandles,
  loadPortfolioCandles,
  getCachedPortfolioCandles,
  buildPortfolioCandlesFromStoredPrices,
  prefetchMinuteCandles,
} from './portfolio/candles';
import { clearHourlyCandleCache } from './portfolio/hourly-candles';
import {
  getPortfolioCandleStart,
  PORTFOLIO_TIMEFRAMES,
  PORTFOLIO_TIMEFRAME_LIST,
  getPortfolioTimeframeLabel,
} from './portfolio/timeframes';
import type { Day } from '../diary/types';
import type { MarketKey } from './types';

export const series = {
  TF: PORTFOLIO_TIMEFRAMES,
  TF_LIST: PORTFOLIO_TIMEFRAME_LIST,
  tfLabel: getPortfolioTimeframeLabel,
  align: getPortfolioCandleStart,
  hourWait: HOURLY_PRICES_WAIT_MS,
  fineWait: MINUTE_CANDLES_WAIT_MS,
  marketAssets: listMarketAssetsEverHeld,
  startMs: getPortfolioHistoryStart,
  btcKey: getBitcoinMarketKey,
  wantsBtc: canSwitchAmountsToBitcoin,
  ensureHourly: updateHourlyPrices,
  btcHours: getHourlyBitcoinCloses,
  portfolio: loadPortfolioCandles,
  portfolioCached: getCachedPortfolioCandles,
  portfolioStored: buildPortfolioCandlesFromStoredPrices,
  prefetch: prefetchMinuteCandles,
  older: loadOlderPortfolioCandles,
  fineRows: loadMinuteCandles,
  liveCandle: getLivePortfolioCandle,
  convert: convertCandles,
  /**
   * Returns a market's closing price of a day from the stored hourly prices. Null if no hour of the day is stored, or
   * if the last stored one hasn't ended yet.
   */
  dayClose: (key: MarketKey, day: Day): number | null => hourlyPrices.getDayClose(key, day),
  /** Returns the time of a day's closing price. It is before midnight if the day's last hours aren't stored. */
  dayToldTo: (key: MarketKey, day: Day): number => hourlyPrices.getDayCloseTime(key, day),
  hasDay: (key: MarketKey, day: Day): boolean => hourlyPrices.isDayCloseFinal(key, day),
  isUntraded: isCoinWithoutTradesOnDay,
  flushHourly: (): void => hourlyPrices.flush(),
  clearCache(): void {
    hourlyPrices.clear();
    clearHourlyCandleCache();
    clearMinuteCandleCache();
  },
};

QZ.series = series;
