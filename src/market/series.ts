/** The portfolio's own candles, and the hourly prices of its markets that they and the day closes rest on. */
import { QZ } from '../foundation/qz';
import { btcHours, convert } from './portfolio/currency-candles';
import { btcKey, marketAssets, startMs, wantsBtc } from './portfolio/held-markets';
import { ensureHourly, hourlyPrices, isUntraded } from './portfolio/update-hourly-prices';
import { fineRows, clearMinuteCache } from './portfolio/minute-rows';
import {
  fineWait,
  hourWait,
  liveCandle,
  older,
  portfolio,
  portfolioCached,
  loadStoredPortfolioCandles,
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
  portfolioStored: loadStoredPortfolioCandles,
  prefetch,
  older,
  fineRows,
  liveCandle,
  convert,
  dayClose: (key: MarketKey, day: Day): number | null => hourlyPrices.dayClose(key, day),
  dayToldTo: (key: MarketKey, day: Day): number => hourlyPrices.getDayCloseTime(key, day),
  hasDay: (key: MarketKey, day: Day): boolean => hourlyPrices.isDayCloseFinal(key, day),
  isUntraded,
  flushHourly: (): void => hourlyPrices.flush(),
  clearCache(): void {
    hourlyPrices.clear();
    clearHourlyCandleCache();
    clearMinuteCache();
  },
};

QZ.series = series;
