/**
 * Keeps the candle archive up to date. Each run downloads the newest candles first, then fills gaps, then adds a few
 * pieces of older history.
 */
import { engine } from '../../diary/engine';
import { isOlderThan, isCoolingDown } from '../../foundation/time/age';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { T } from '../../foundation/i18n';
import { emit } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import type { ArchivedSeries } from './archive';
import {
  fetchExchangeCandleRows,
  fetchShareSplits,
  fetchTradingViewOrYahooCandleRows,
  type SourceCandleRows,
} from './sources';
import { candleArchive } from './device-archive';
import { ex } from '../ex';
import { AVERAGE_EXCHANGE } from '../exchanges/exchanges';
import { waitUntilNoChartLoads } from '../requests/foreground';
import {
  getLastUsedCandleFeed,
  isTradingViewInstrument,
  listInstrumentsToArchive,
  YAHOO_FEED_PREFIX,
} from './instruments';
import { isFailedJob, runJobsInParallel } from '../requests/job-pool';
import {
  getCandleStart,
  ARCHIVED_TIMEFRAMES,
  ARCHIVE_DURATIONS,
  TIMEFRAMES,
  type BaseTimeframe,
} from '../bars/timeframes';
import { isSplitSizedJump } from './splits';
import type { Instrument, InstrumentKey, ShareSplit } from '../types';
import { getErrorMessage } from '../../foundation/helpers';

interface ArchiveJob {
  inst: Instrument;
  tf: BaseTimeframe;
  from: number;
  to: number;
  /** Whether the job downloads candles from before the oldest stored one. */
  isOlderHistory?: true;
  /** The time of the stored candle before the gap that the job fills. */
  gapAfter?: number;
}

export interface SyncProgress {
  done: number;
  total: number;
  ts: number;
}

const UPDATE_INTERVALS: Readonly<Record<BaseTimeframe, number>> = { '1m': MINUTE, '1h': 10 * MINUTE, '1D': HOUR };
const TRADINGVIEW_UPDATE_INTERVALS: Readonly<Record<BaseTimeframe, number>> = { ...UPDATE_INTERVALS, '1m': 2 * MINUTE };
/**
 * How often the device updates the minute candles of the exchanges' average price when the app's server can't deliver
 * them. This is less often than usual, because each update needs a request to every exchange.
 */
const DEVICE_AVERAGE_UPDATE_INTERVAL = 3 * MINUTE;
/**
 * A series counts as due for an update this many milliseconds early, because the minute timer may fire slightly too
 * early.
 */
const TIMER_TOLERANCE = 1000;
/** The number of candles in one request to an exchange, and in the first download of a coin's series. */
const CANDLES_PER_REQUEST = 2400;
/** The number of recent candles that are downloaded again for a series that was stored without volumes. */
const CANDLES_WITHOUT_VOLUME = 500;
const MAX_GAPS = 30;
const RETRY_DELAY = 6 * HOUR;
const FLUSH_EVERY = 3 * MINUTE;
/**
 * The app updates the archive every minute. If the last update was longer ago than this, the app was inactive or ran in
 * the background.
 */
const INACTIVE_AFTER = 2.5 * MINUTE;
const RUNS_SKIPPED_WHILE_HIDDEN = 5;

let running: Promise<number> | null = null;
let progress: SyncProgress | null = null;
let lastError: string | null = null;
let lastFlush = 0;
let lastRun = 0;
let timer: ReturnType<typeof setInterval> | null = null;
/**
 * The series that needn't be searched for gaps again until the app restarts. A series is removed when a download leaves
 * a gap.
 */
const seriesCheckedForGaps = new Set<string>();

export const getSyncProgress = (): SyncProgress | null => progress;
export const getSyncError = (): string | null => lastError;
export const isCandleArchiveUpdating = (): boolean => running !== null;

export function getArchiveUpdateIntervalMs(inst: Instrument, tf: BaseTimeframe): number {
  if (isTradingViewInstrument(inst)) return TRADINGVIEW_UPDATE_INTERVALS[tf];
  return inst.src === AVERAGE_EXCHANGE && tf === '1m' && !ex.srvOn()
    ? DEVICE_AVERAGE_UPDATE_INTERVAL
    : UPDATE_INTERVALS[tf];
}

/** Whether the newest stored candle was still open when it was downloaded and has ended since. */
function hasNewestCandleEnded(series: ArchivedSeries, tf: BaseTimeframe, now: number): boolean {
  const end = (series.last ?? Infinity) + TIMEFRAMES[tf].ms;
  return end <= now && (series.sync ?? 0) < end;
}

function planNewestCandles(
  inst: Instrument,
  tf: BaseTimeframe,
  now: number,
  every: boolean,
  wasInactive: boolean,
): ArchiveJob | null {
  if (inst.daysOnly && tf !== '1D') return null;
  const known = candleArchive.getSeries(inst.key, tf);
  const fresh = known.volumeV === 1 && !isOlderThan(known.sync, getArchiveUpdateIntervalMs(inst, tf) - TIMER_TOLERANCE);
  if (fresh && !every && !(wasInactive && hasNewestCandleEnded(known, tf, now))) return null;
  const series = candleArchive.getCheckedSeries(inst.key, tf);
  const candle = TIMEFRAMES[tf].ms;
  const keepFrom = now - ARCHIVE_DURATIONS[tf];
  // The newest stored candle is downloaded again, because it may have been open.
  let from = Math.max(keepFrom, Math.min(series.last ?? 0, getCandleStart(now, tf)));
  if (series.last != null && series.volumeV !== 1)
    from = Math.min(from, Math.max(keepFrom, now - CANDLES_WITHOUT_VOLUME * candle));
  // Splits are missing in archives of earlier versions, and after a failed request for them. Yahoo Finance reports only
  // the splits of the requested period, so the whole series is downloaded again.
  if (isTradingViewInstrument(inst) && tf === '1D' && !series.splits) from = keepFrom;
  if (series.last == null && !isTradingViewInstrument(inst)) from = Math.max(from, now - CANDLES_PER_REQUEST * candle);
  return { inst, tf, from, to: now + 1 };
}

/**
 * Returns a job for each gap in a crypto series that hasn't been requested before, up to `MAX_GAPS`. Exchanges never
 * close, so every missing candle is a gap. A series is normally searched only once after the start of the app.
 */
function planGaps(inst: Instrument, tf: BaseTimeframe, now: number): ArchiveJob[] {
  const name = `${inst.key}|${tf}`;
  if (isTradingViewInstrument(inst) || seriesCheckedForGaps.has(name)) return [];
  seriesCheckedForGaps.add(name);
  const { tried } = candleArchive.getSeries(inst.key, tf);
  const candle = TIMEFRAMES[tf].ms;
  const jobs: ArchiveJob[] = [];
  let before: number | null = null;
  for (const [t] of candleArchive.getRows(inst.key, tf, now - ARCHIVE_DURATIONS[tf])) {
    if (before !== null && t - before > 1.5 * candle && !tried?.[before]) {
      jobs.push({ inst, tf, from: before + candle, to: t, gapAfter: before });
      if (jobs.length === MAX_GAPS) break;
    }
    before = t;
  }
  return jobs;
}

function planOlderHistory(list: readonly Instrument[], now: number): ArchiveJob[] {
  const most = ex.srvOn() ? 6 : 2;
  const jobs: ArchiveJob[] = [];
  for (const tf of ARCHIVED_TIMEFRAMES.toReversed()) {
    const candle = TIMEFRAMES[tf].ms;
    const keepFrom = now - ARCHIVE_DURATIONS[tf];
    for (const inst of list) {
      if (jobs.length === most) return jobs;
      const { first, full, backAt } = candleArchive.getSeries(inst.key, tf);
      if (
        isTradingViewInstrument(inst) ||
        first == null ||
        full ||
        isCoolingDown(backAt, RETRY_DELAY) ||
        first <= keepFrom + 2 * candle
      )
        continue;
      // The range includes the oldest stored candle. When its price differs, the older candles belong to another coin.
      jobs.push({
        inst,
        tf,
        from: Math.max(keepFrom, first - CANDLES_PER_REQUEST * candle),
        to: first + 1,
        isOlderHistory: true,
      });
    }
  }
  return jobs;
}

/**
 * The data source may report a stock split up to this long after the split appears in the candles. The time is long
 * enough for a weekend.
 */
const SPLIT_REPORT_DELAY = 4 * DAY;
/**
 * If the newest stored candle is older than this, candles from a single exchange may replace the stored series,
 * although no second exchange confirms their prices.
 */
const SINGLE_EXCHANGE_ACCEPTED_AFTER = 3 * DAY;

/**
 * Whether the first or last stored candle has a very different opening price in the new download. In this case the
 * share was split after the candle was stored, or one of the two series belongs to another coin with the same name.
 */
function contradictsStoredCandles({ inst, tf, isOlderHistory: back }: ArchiveJob, rows: SourceCandleRows): boolean {
  const { first, last } = candleArchive.getSeries(inst.key, tf);
  const known = back ? first : last;
  const [stored] = known == null ? [] : candleArchive.getRows(inst.key, tf, known, known + 1);
  const again = rows.find(([t]) => t === known);
  return stored !== undefined && again !== undefined && isSplitSizedJump(stored[1], again[1]);
}

function hasNewSplits(known: readonly ShareSplit[] | undefined, reported: readonly ShareSplit[] | undefined): boolean {
  return reported?.some(([day]) => !known?.some((one) => one[0] === day)) ?? false;
}

function mergeSplits(known: readonly ShareSplit[] = [], more: readonly ShareSplit[] = []): ShareSplit[] {
  return [...new Map([...known, ...more])].toSorted(([a], [b]) => a - b);
}

/**
 * Downloads and stores a share's candles. If the stored prices are from before a split, the whole series is downloaded
 * again and then replaced. The split itself is stored at the same moment, because without it the new prices would look
 * like a gain or a loss.
 */
async function downloadShareCandles(job: ArchiveJob): Promise<SourceCandleRows> {
  const { inst, tf, from, to, isOlderHistory: back } = job;
  let rows = await fetchTradingViewOrYahooCandleRows(inst, tf, from, to);
  const { last, splits } = candleArchive.getSeries(inst.key, tf);
  const isReportedLate = !back && splits !== undefined && hasNewSplits(splits, rows.splits);
  const isOld = isReportedLate || contradictsStoredCandles(job, rows);
  if (isOld) rows = await fetchTradingViewOrYahooCandleRows(inst, tf, to - ARCHIVE_DURATIONS[tf], to);
  const known = isOld ? undefined : splits;
  const reported = tf !== '1D' || known ? rows.splits : await fetchShareSplits(inst, rows, to - ARCHIVE_DURATIONS[tf]);
  // Yahoo Finance may report a split hours after TradingView's candles show it. Until then, but only for a limited
  // time, the stored daily candles are kept.
  const isAwaited =
    isOld && splits && reported && !inst.via?.startsWith(YAHOO_FEED_PREFIX) && !hasNewSplits(splits, reported);
  if (isAwaited && tf === '1D' && !isOlderThan(last, SPLIT_REPORT_DELAY)) return [];
  if (isOld) candleArchive.dropSeries(inst.key, tf);
  candleArchive.mergeRows(inst.key, tf, rows);
  if (tf === '1D' && (known || reported)) candleArchive.getSeries(inst.key, tf).splits = mergeSplits(known, reported);
  return rows;
}

/**
 * Downloads all candles of a series again and deletes the stored ones. The caller stores the new ones. This is needed
 * if new prices contradict the stored prices, because one of the two then belongs to another coin with the same name.
 * Throws an error if the new prices come from a single exchange, because no other exchange confirms them. They are
 * accepted nevertheless if they are the newest candles and the newest stored candle is more than three days old.
 */
async function downloadSeriesAgain(
  { inst, tf, to, isOlderHistory: back }: ArchiveJob,
  { alone }: SourceCandleRows,
): Promise<SourceCandleRows> {
  if (alone && (back || !isOlderThan(candleArchive.getSeries(inst.key, tf).last, SINGLE_EXCHANGE_ACCEPTED_AFTER)))
    throw new Error(T('Нет доступных сопоставимых котировок'));
  const rows = await fetchExchangeCandleRows(inst, tf, to - ARCHIVE_DURATIONS[tf], to, { bg: true });
  candleArchive.dropSeries(inst.key, tf);
  return rows;
}

/**
 * Downloads the candles of a job in pieces and stores them. A piece that fails leaves a gap and marks the result as
 * partial. The function throws if the newest candles can't be downloaded, or if all pieces fail.
 */
async function downloadCandles(job: ArchiveJob): Promise<SourceCandleRows> {
  const { inst, tf, from, to, isOlderHistory: back } = job;
  if (isTradingViewInstrument(inst)) {
    await waitUntilNoChartLoads();
    return downloadShareCandles(job);
  }
  const candle = TIMEFRAMES[tf].ms;
  const all: SourceCandleRows = [];
  let failure: unknown = null;
  for (let start = from, end = from; start < to; start = end) {
    end = to - start < (CANDLES_PER_REQUEST + 1) * candle ? to : start + CANDLES_PER_REQUEST * candle;
    await waitUntilNoChartLoads();
    let rows: SourceCandleRows;
    try {
      rows = await fetchExchangeCandleRows(inst, tf, start, end, { bg: true });
    } catch (error) {
      if (end === to && !back) throw error;
      failure = error;
      all.partial = true;
      continue;
    }
    if (contradictsStoredCandles(job, rows)) {
      rows = await downloadSeriesAgain(job, rows);
      // The whole series has been downloaded, so the loop over its pieces ends here.
      end = to;
    }
    candleArchive.mergeRows(inst.key, tf, rows);
    for (const row of rows) all.push(row);
    if (rows.partial) all.partial = true;
  }
  if (failure && all.length === 0) throw failure;
  return all;
}

function deleteOldGaps(series: ArchivedSeries, keepFrom: number): void {
  for (const t of Object.keys(series.tried ?? {})) if (Number(t) < keepFrom) delete series.tried?.[Number(t)];
}

async function runJob(job: ArchiveJob): Promise<number> {
  const { inst, tf } = job;
  const name = `${inst.key}|${tf}`;
  const before = candleArchive.getSeries(inst.key, tf).first;
  try {
    const rows = await downloadCandles(job);
    const series = candleArchive.getSeries(inst.key, tf);
    if (rows.partial) seriesCheckedForGaps.delete(name);
    if (job.isOlderHistory) {
      const older = series.first != null && before != null && series.first < before;
      if (!older && rows.partial) series.backAt = Date.now() + RETRY_DELAY;
      else if (!older && series.first != null) series.full = true;
    } else if (job.gapAfter !== undefined) {
      if (!rows.partial) (series.tried ??= {})[job.gapAfter] = 1;
      deleteOldGaps(series, Date.now() - ARCHIVE_DURATIONS[tf]);
    } else {
      // The series counts as updated up to the time at which the run began, because everything that the exchange had by
      // then is certainly stored.
      series.sync = job.to - 1;
      series.volumeV = 1;
      series.err = null;
      series.via = getLastUsedCandleFeed(inst) ?? inst.src;
    }
    return rows.length;
  } catch (error) {
    const series = candleArchive.getSeries(inst.key, tf);
    if (job.isOlderHistory) {
      series.backAt = Date.now() + RETRY_DELAY;
    } else if (job.gapAfter !== undefined) {
      seriesCheckedForGaps.delete(name);
    } else {
      series.err = getErrorMessage(error);
      series.sync = Date.now() - TRADINGVIEW_UPDATE_INTERVALS[tf] + MINUTE;
    }
    throw error;
  } finally {
    candleArchive.markIndexChanged();
  }
}

function planJobs(list: readonly Instrument[], now: number, every: boolean, only: boolean): ArchiveJob[] {
  const wasInactive = isOlderThan(lastRun, INACTIVE_AFTER);
  const each = <Item>(of: (inst: Instrument, tf: BaseTimeframe) => Item): Item[] =>
    ARCHIVED_TIMEFRAMES.flatMap((tf) => list.map((inst) => of(inst, tf)));
  return [
    ...each((inst, tf) => planNewestCandles(inst, tf, now, every, wasInactive)).filter((job) => job !== null),
    ...each((inst, tf) => planGaps(inst, tf, now)).flat(),
    ...(only ? [] : planOlderHistory(list, now)),
  ];
}

async function runJobs(jobs: readonly ArchiveJob[], now: number): Promise<number> {
  const state: SyncProgress = { done: 0, total: jobs.length, ts: now };
  progress = state;
  const counted = (job: ArchiveJob): Promise<number> =>
    runJob(job).finally(() => {
      state.done += 1;
      emit('candles:progress', state);
    });
  const results = await Promise.all([
    runJobsInParallel(
      jobs.filter(({ inst }) => !isTradingViewInstrument(inst)),
      ex.srvOn() ? 3 : 2,
      counted,
    ),
    // The native host opens only one TradingView connection at a time, so parallel jobs would only wait.
    runJobsInParallel(
      jobs.filter(({ inst }) => isTradingViewInstrument(inst)),
      1,
      counted,
    ),
  ]);
  const failures = results.flat().filter(isFailedJob);
  const end = Date.now();
  running = null;
  progress = null;
  candleArchive.setLastSyncTime(end);
  const first = failures[0]?.error;
  lastError = failures.length > 0 ? `${failures.length} / ${jobs.length}: ${getErrorMessage(first)}` : null;
  if (isOlderThan(lastFlush, FLUSH_EVERY)) {
    lastFlush = end;
    candleArchive.flush();
  }
  emit('candles');
  return jobs.length - failures.length;
}

export interface SyncOptions {
  /** Updates every series, also those that aren't due yet. */
  force?: boolean;
  /** Updates only this instrument, without older history. */
  only?: InstrumentKey;
}

/** Updates the archive and returns how many jobs succeeded. While an update is running, its promise is returned. */
export function updateCandleArchive({ force = false, only }: SyncOptions = {}): Promise<number> {
  if (running) return running;
  const now = Date.now();
  const list = listInstrumentsToArchive().filter(({ key }) => !only || key === only);
  const jobs = planJobs(list, now, force, Boolean(only));
  if (!only) lastRun = now;
  // Before a diary is open, it isn't known which instruments are held, so no archive is deleted.
  if (!only && engine.get()) candleArchive.dropUnusedInstruments(new Set(list.map(({ key }) => key)));
  if (jobs.length === 0) return Promise.resolve(0);
  running = runJobs(jobs, now);
  return running;
}

function runQuietly(): void {
  void updateCandleArchive().catch(() => 0);
}

/**
 * Updates the archive immediately, and from then on every minute, or every five minutes while the desktop window is
 * hidden. There are no updates while the app is paused.
 */
export function startCandleArchiveUpdates(): void {
  if (timer) clearInterval(timer);
  let turn = 0;
  runQuietly();
  timer = setInterval(() => {
    turn += 1;
    if (QZ.app?.paused || (QZ.app?.background() && turn % RUNS_SKIPPED_WHILE_HIDDEN !== 0)) return;
    runQuietly();
  }, MINUTE);
}
