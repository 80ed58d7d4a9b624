/**
 * The module `series`: the candles of the portfolio's value, and the hourly prices from which they and the closed days
 * are calculated.
 */
import { QZ } from '../foundation/qz';
import { btcHours, convert } from './portfolio/currency-candles';
import { btcKey, marketAssets, startMs, wantsBtc } from './portfolio/held-markets';
import { ensureHourly, hourlyPrices, isCoinKnownUntradedOnDay } from './portfolio/update-hourly-prices';
import { fineRows, clearMinuteCandleCache } from './portfolio/minute-rows';
import {
  fineWait,
  hourWait,
  liveCandle,
  older,
  portfolio,
  portfolioCached,
  buildPortfolioCandlesFromStoredPrices,
  prefetch,
} from './portfolio/candles';
import { clearHourlyCandleCache } from './portfolio/hourly-candles';
import { align, TF, TF_LIST, tfLabel } from './portfolio/timeframes';
import type { Day } from '../diary/types';
import type { MarketKey } from './types';

export const series = {
  TF,
  TF_LIST,
  tfLabel,
  align,
  hourWait,
  fineWait,
  marketAssets,
  startMs,
  btcKey,
  wantsBtc,
  ensureHourly,
  btcHours,
  portfolio,
  portfolioCached,
  portfolioStored: buildPortfolioCandlesFromStoredPrices,
  prefetch,
  older,
  fineRows,
  liveCandle,
  convert,
  /**
   * Returns a market's closing price of a day from the stored hourly prices. Null if no hour of the day is stored, or
   * if the last stored one hasn't ended yet.
   */
  dayClose: (key: MarketKey, day: Day): number | null => hourlyPrices.getDayClose(key, day),
  /** Returns the time of a day's closing price. It is before midnight if the day's last hours aren't stored. */
  dayToldTo: (key: MarketKey, day: Day): number => hourlyPrices.getDayCloseTime(key, day),
  hasDay: (key: MarketKey, day: Day): boolean => hourlyPrices.isDayCloseFinal(key, day),
  isUntraded: isCoinKnownUntradedOnDay,
  flushHourly: (): void => hourlyPrices.flush(),
  clearCache(): void {
    hourlyPrices.clear();
    clearHourlyCandleCache();
    clearMinuteCandleCache();
  },
};

QZ.series = series;
