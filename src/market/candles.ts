/** The module `candles`: the candles that are stored on this device, and downloads of any instrument's candles. */
import { T } from '../foundation/i18n';
import { QZ } from '../foundation/qz';
import { direct } from './archive/sources';
import { start, sync, getSyncError, syncing, getSyncProgress } from './archive/sync';
import { range, rangeCached } from './archive/range';
import { candleArchive } from './archive/device-archive';
import { ex } from './ex';
import { calm, fg } from './requests/foreground';
import { instrument, instruments, via } from './archive/instruments';
import { calculatePriceChangeFractions, livePrice, MTF, MTF_DEFAULT, rsi } from './archive/price-changes';
import { aggregate, type StoredCandleRow } from './bars/candle-rows';
import { align, BASE, CAL_FROM, KEEP, TF, TF_LIST, type BaseTimeframe } from './bars/timeframes';
import type { Instrument, InstrumentKey, ShareSplit } from './types';

export const candles = {
  TF,
  TF_LIST,
  BASE,
  KEEP,
  CAL_FROM,
  MTF,
  MTF_DEFAULT,
  align,
  aggregate,
  rsi,
  instruments,
  instrument,
  via,
  livePrice,
  range,
  rangeCached,
  direct,
  sync,
  syncing,
  start,
  fg,
  calm,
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
