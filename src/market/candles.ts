/** The module `candles`: the candles that are stored on this device, and downloads of any instrument's candles. */
import { T } from '../foundation/i18n';
import { QZ } from '../foundation/qz';
import { fetchCandlesFromSource } from './archive/sources';
import {
  startCandleArchiveUpdates,
  updateCandleArchive,
  getSyncError,
  isCandleArchiveUpdating,
  getSyncProgress,
} from './archive/sync';
import { loadCandles, getArchivedCandles } from './archive/range';
import { candleArchive } from './archive/device-archive';
import { ex } from './ex';
import { waitUntilNoChartLoads, delayBackgroundRequestsDuring } from './requests/foreground';
import { findInstrument, listKnownInstruments, getSubstituteCandleFeed } from './archive/instruments';
import {
  calculatePriceChangeFractions,
  getLivePrice,
  PRICE_CHANGE_PERIODS,
  DEFAULT_PRICE_CHANGE_PERIODS,
  calculateRsi,
} from './archive/price-changes';
import { aggregateCandles, type StoredCandleRow } from './bars/candle-rows';
import {
  getCandleStart,
  ARCHIVED_TIMEFRAMES,
  EARLIEST_CANDLE_TIME,
  ARCHIVE_DURATIONS,
  TIMEFRAMES,
  CHART_TIMEFRAMES,
  type BaseTimeframe,
} from './bars/timeframes';
import type { Instrument, InstrumentKey, ShareSplit } from './types';

export const candles = {
  TF: TIMEFRAMES,
  TF_LIST: CHART_TIMEFRAMES,
  BASE: ARCHIVED_TIMEFRAMES,
  KEEP: ARCHIVE_DURATIONS,
  CAL_FROM: EARLIEST_CANDLE_TIME,
  MTF: PRICE_CHANGE_PERIODS,
  MTF_DEFAULT: DEFAULT_PRICE_CHANGE_PERIODS,
  align: getCandleStart,
  aggregate: aggregateCandles,
  rsi: calculateRsi,
  instruments: listKnownInstruments,
  instrument: findInstrument,
  via: getSubstituteCandleFeed,
  livePrice: getLivePrice,
  range: loadCandles,
  rangeCached: getArchivedCandles,
  direct: fetchCandlesFromSource,
  sync: updateCandleArchive,
  syncing: isCandleArchiveUpdating,
  start: startCandleArchiveUpdates,
  fg: delayBackgroundRequestsDuring,
  calm: waitUntilNoChartLoads,
  geoErr: (error: unknown): boolean => ex.geoErr(error),
  /** Whether the table of price changes also calculates the relative strength index. */
  withRsi: false,
  analyze: (inst: Instrument) => calculatePriceChangeFractions(inst, candles.withRsi),
  /** The progress of the candle archive's running update; null while none is running. */
  get progress() {
    return getSyncProgress();
  },
  rows: (key: InstrumentKey, tf: BaseTimeframe, from?: number, to?: number): StoredCandleRow[] =>
    candleArchive.getRows(key, tf, from, to),
  settledTo: (key: InstrumentKey, tf: BaseTimeframe): number => candleArchive.getSettledTime(key, tf),
  /** The known splits of a share. The prices of its archived candles are already adjusted for these splits. */
  splits: (key: InstrumentKey): readonly ShareSplit[] => candleArchive.getSeries(key, '1D').splits ?? [],
  /**
   * Whether the splits of a share have been downloaded. Until then, an empty list of splits doesn't mean that there
   * were none.
   */
  knowsSplits: (key: InstrumentKey): boolean => candleArchive.getSeries(key, '1D').splits !== undefined,
  tail: (key: InstrumentKey, tf: BaseTimeframe): readonly StoredCandleRow[] => candleArchive.getNewestRows(key, tf),
  flush: (now?: boolean): void => candleArchive.flush(now),
  clear: (): void => candleArchive.clear(),
  stats: () => ({
    ...candleArchive.getStats(),
    err: getSyncError(),
    saveErr: candleArchive.saveFailed ? T('Не хватает места для архива свечей') : null,
  }),
};

QZ.candles = candles;
