/** The device's own archive of candles, and candles of anything else from their source. */
import { T } from '../foundation/i18n';
import { QZ } from '../foundation/qz';
import { direct } from './archive/sources';
import { start, sync, syncError, syncing, syncProgress } from './archive/sync';
import { range, rangeCached } from './archive/range';
import { archive } from './archive/device-archive';
import { ex } from './ex';
import { calm, fg } from './asking/foreground';
import { instrument, instruments, via } from './archive/instruments';
import { analyze, livePrice, MTF, MTF_DEFAULT, rsi } from './archive/price-changes';
import { aggregate, type StoredRow } from './bars/rows';
import { align, BASE, CAL_FROM, KEEP, TF, TF_LIST, type BaseTimeframe } from './bars/timeframes';
import type { Instrument, InstrumentKey, Split } from './types';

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
  /** Whether the table of changes also counts the relative strength. */
  withRsi: false,
  analyze: (inst: Instrument) => analyze(inst, candles.withRsi),
  /** How far the running synchronisation is; null while none runs. */
  get progress() {
    return syncProgress();
  },
  rows: (key: InstrumentKey, tf: BaseTimeframe, from?: number, to?: number): StoredRow[] =>
    archive.rows(key, tf, from, to),
  settledTo: (key: InstrumentKey, tf: BaseTimeframe): number => archive.settledTo(key, tf),
  /** Of a share; its candles are all in today's units. */
  splits: (key: InstrumentKey): readonly Split[] => archive.series(key, '1D').splits ?? [],
  /** Until it was asked for them, a share without splits may have some. */
  knowsSplits: (key: InstrumentKey): boolean => archive.series(key, '1D').splits !== undefined,
  tail: (key: InstrumentKey, tf: BaseTimeframe): readonly StoredRow[] => archive.tail(key, tf),
  flush: (now?: boolean): void => archive.flush(now),
  clear: (): void => archive.clear(),
  stats: () => ({
    ...archive.stats(),
    err: syncError(),
    saveErr: archive.saveFailed ? T('Не хватает места для архива свечей') : null,
  }),
};

QZ.candles = candles;
