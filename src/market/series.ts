/** The portfolio's own candles, and the hourly prices of its markets that they and the day closes rest on. */
import { QZ } from '../foundation/qz';
import { btcHours, convert } from './portfolio/currency-candles';
import { btcKey, marketAssets, startMs, wantsBtc } from './portfolio/held-markets';
import { ensureHourly, hourly, isUntraded } from './portfolio/hourly-update';
import { fineRows, forgetFineRows } from './portfolio/minute-rows';
import {
  fineWait,
  hourWait,
  liveCandle,
  older,
  portfolio,
  portfolioCached,
  portfolioStored,
  prefetch,
} from './portfolio/candles';
import { forgetPastHours } from './portfolio/hours';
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
  portfolioStored,
  prefetch,
  older,
  fineRows,
  liveCandle,
  convert,
  dayClose: (key: MarketKey, day: Day): number | null => hourly.dayClose(key, day),
  dayToldTo: (key: MarketKey, day: Day): number => hourly.dayToldTo(key, day),
  hasDay: (key: MarketKey, day: Day): boolean => hourly.hasDay(key, day),
  isUntraded,
  flushHourly: (): void => hourly.flush(),
  clearCache(): void {
    hourly.clear();
    forgetPastHours();
    forgetFineRows();
  },
};

QZ.series = series;
