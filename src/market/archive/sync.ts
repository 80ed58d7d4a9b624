/** Keeps the archive up to date: the newest candles first, then holes, then older history a few pieces a run. */
import { engine } from '../../diary/engine';
import { isOlderThan, isCoolingDown } from '../../foundation/time/age';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import type { ArchivedSeries } from './archive';
import { exRows, fetchSplits, tvRows, type SourceRows } from './sources';
import { candleArchive } from './device-archive';
import { ex } from '../ex';
import { AVERAGE_EXCHANGE } from '../exchanges/exchanges';
import { calm } from '../requests/foreground';
import { getCandleFeed, isTradingView, kept, YAHOO_FEED } from './instruments';
import { failed, pool } from '../requests/job-pool';
import { align, BASE, KEEP, TF, type BaseTimeframe } from '../bars/timeframes';
import { isSplitSizedJump } from './splits';
import type { Instrument, InstrumentKey, ShareSplit } from '../types';
import { errorMessage } from '../../foundation/helpers';

interface Job {
  inst: Instrument;
  tf: BaseTimeframe;
  from: number;
  to: number;
  /** An older piece of history. */
  back?: true;
  /** The time of the stored candle before the hole that is asked for. */
  hole?: number;
}

export interface SyncProgress {
  done: number;
  total: number;
  ts: number;
}

const EVERY: Readonly<Record<BaseTimeframe, number>> = { '1m': MINUTE, '1h': 10 * MINUTE, '1D': HOUR };
const EVERY_TV: Readonly<Record<BaseTimeframe, number>> = { ...EVERY, '1m': 2 * MINUTE };
/** Without the app's server the average costs a request to every exchange. */
const EVERY_OWN_AVERAGE = 3 * MINUTE;
/** The minute timer may come a moment early. */
const EARLY = 1000;
/** Candles in one request, and in the first download of a series. */
const PIECE = 2400;
/** So many recent candles are asked again for a series that was stored without volumes. */
const REFILL = 500;
const HOLES = 30;
const REST = 6 * HOUR;
const FLUSH_EVERY = 3 * MINUTE;
/** Runs come every minute; a longer pause means that the app was away. */
const AWAY = 2.5 * MINUTE;
const HIDDEN_TURNS = 5;

let running: Promise<number> | null = null;
let progress: SyncProgress | null = null;
let lastError: string | null = null;
let lastFlush = 0;
let lastRun = 0;
let timer: ReturnType<typeof setInterval> | null = null;
/** Series whose holes were looked for since the app started. */
const searched = new Set<string>();

export const getSyncProgress = (): SyncProgress | null => progress;
export const getSyncError = (): string | null => lastError;
export const syncing = (): boolean => running !== null;

export function interval(inst: Instrument, tf: BaseTimeframe): number {
  if (isTradingView(inst)) return EVERY_TV[tf];
  return inst.src === AVERAGE_EXCHANGE && tf === '1m' && !ex.srvOn() ? EVERY_OWN_AVERAGE : EVERY[tf];
}

/** The newest stored candle was still open when it was asked for, and has ended since. */
function endedSince(series: ArchivedSeries, tf: BaseTimeframe, now: number): boolean {
  const end = (series.last ?? Infinity) + TF[tf].ms;
  return end <= now && (series.sync ?? 0) < end;
}

function newestJob(inst: Instrument, tf: BaseTimeframe, now: number, every: boolean, away: boolean): Job | null {
  if (inst.daysOnly && tf !== '1D') return null;
  const known = candleArchive.series(inst.key, tf);
  const fresh = known.volumeV === 1 && !isOlderThan(known.sync, interval(inst, tf) - EARLY);
  if (fresh && !every && !(away && endedSince(known, tf, now))) return null;
  const series = candleArchive.checked(inst.key, tf);
  const candle = TF[tf].ms;
  const keepFrom = now - KEEP[tf];
  // The newest stored candle is asked for again: it may have been open.
  let from = Math.max(keepFrom, Math.min(series.last ?? 0, align(now, tf)));
  if (series.last != null && series.volumeV !== 1) from = Math.min(from, Math.max(keepFrom, now - REFILL * candle));
  // An archive of earlier versions knows no splits: they come with the whole series.
  if (isTradingView(inst) && tf === '1D' && !series.splits) from = keepFrom;
  if (series.last == null && !isTradingView(inst)) from = Math.max(from, now - PIECE * candle);
  return { inst, tf, from, to: now + 1 };
}

/** The exchanges never close, so a missing candle is a hole. */
function holeJobs(inst: Instrument, tf: BaseTimeframe, now: number): Job[] {
  const name = `${inst.key}|${tf}`;
  if (isTradingView(inst) || searched.has(name)) return [];
  searched.add(name);
  const { tried } = candleArchive.series(inst.key, tf);
  const candle = TF[tf].ms;
  const jobs: Job[] = [];
  let before: number | null = null;
  for (const [t] of candleArchive.rows(inst.key, tf, now - KEEP[tf])) {
    if (before !== null && t - before > 1.5 * candle && !tried?.[before]) {
      jobs.push({ inst, tf, from: before + candle, to: t, hole: before });
      if (jobs.length === HOLES) break;
    }
    before = t;
  }
  return jobs;
}

function backJobs(list: readonly Instrument[], now: number): Job[] {
  const most = ex.srvOn() ? 6 : 2;
  const jobs: Job[] = [];
  for (const tf of BASE.toReversed()) {
    const candle = TF[tf].ms;
    const keepFrom = now - KEEP[tf];
    for (const inst of list) {
      if (jobs.length === most) return jobs;
      const { first, full, backAt } = candleArchive.series(inst.key, tf);
      if (isTradingView(inst) || first == null || full || isCoolingDown(backAt, REST) || first <= keepFrom + 2 * candle)
        continue;
      // With the first one that is known, to see that both are of the same coin.
      jobs.push({ inst, tf, from: Math.max(keepFrom, first - PIECE * candle), to: first + 1, back: true });
    }
  }
  return jobs;
}

/** Since the last day in old units, over a weekend too. */
const SPLIT_TOLD_WITHIN = 4 * DAY;
/** An exchange that nobody joins for so long is believed alone. */
const OTHERS_BACK_WITHIN = 3 * DAY;

/** A candle's open never changes, unless its share was split since, or one of the two means another coin by the name. */
function isToldOtherwise({ inst, tf, back }: Job, rows: SourceRows): boolean {
  const { first, last } = candleArchive.series(inst.key, tf);
  const known = back ? first : last;
  const [stored] = known == null ? [] : candleArchive.rows(inst.key, tf, known, known + 1);
  const again = rows.find(([t]) => t === known);
  return stored !== undefined && again !== undefined && isSplitSizedJump(stored[1], again[1]);
}

function hasNews(known: readonly ShareSplit[] | undefined, told: readonly ShareSplit[] | undefined): boolean {
  return told?.some(([day]) => !known?.some((one) => one[0] === day)) ?? false;
}

function joinSplits(known: readonly ShareSplit[] = [], more: readonly ShareSplit[] = []): ShareSplit[] {
  return [...new Map([...known, ...more])].toSorted(([a], [b]) => a - b);
}

/**
 * A series in old units is loaded anew, and dropped once the new one is there. Its splits come at the same moment: without
 * them, new units would say that the price has fallen.
 */
async function pullShare(job: Job): Promise<SourceRows> {
  const { inst, tf, from, to, back } = job;
  let rows = await tvRows(inst, tf, from, to);
  const { last, splits } = candleArchive.series(inst.key, tf);
  const isToldLate = !back && splits !== undefined && hasNews(splits, rows.splits);
  const isOld = isToldLate || isToldOtherwise(job, rows);
  if (isOld) rows = await tvRows(inst, tf, to - KEEP[tf], to);
  const known = isOld ? undefined : splits;
  const told = tf !== '1D' || known ? rows.splits : await fetchSplits(inst, rows, to - KEEP[tf]);
  // Who tells the splits may be hours behind who tells the candles.
  const isAwaited = isOld && splits && told && !inst.via?.startsWith(YAHOO_FEED) && !hasNews(splits, told);
  if (isAwaited && tf === '1D' && !isOlderThan(last, SPLIT_TOLD_WITHIN)) return [];
  if (isOld) candleArchive.drop(inst.key, tf);
  candleArchive.merge(inst.key, tf, rows);
  if (tf === '1D' && (known || told)) candleArchive.series(inst.key, tf).splits = joinSplits(known, told);
  return rows;
}

/**
 * One exchange alone may mean another coin by the name: others are waited for. When they are the ones who tell otherwise, that
 * other coin is what was stored, and the series is loaded anew.
 */
async function pullAnew({ inst, tf, to, back }: Job, { alone }: SourceRows): Promise<SourceRows> {
  if (alone && (back || !isOlderThan(candleArchive.series(inst.key, tf).last, OTHERS_BACK_WITHIN)))
    throw new Error(T('Нет доступных сопоставимых котировок'));
  const rows = await exRows(inst, tf, to - KEEP[tf], to, { bg: true });
  candleArchive.drop(inst.key, tf);
  return rows;
}

/** Downloads and stores; a piece that failed leaves a hole and makes the answer partial. */
async function pull(job: Job): Promise<SourceRows> {
  const { inst, tf, from, to, back } = job;
  if (isTradingView(inst)) {
    await calm();
    return pullShare(job);
  }
  const candle = TF[tf].ms;
  const all: SourceRows = [];
  let failure: unknown = null;
  for (let start = from, end = from; start < to; start = end) {
    end = to - start < (PIECE + 1) * candle ? to : start + PIECE * candle;
    await calm();
    let rows: SourceRows;
    try {
      rows = await exRows(inst, tf, start, end, { bg: true });
    } catch (error) {
      if (end === to && !back) throw error;
      failure = error;
      all.partial = true;
      continue;
    }
    if (isToldOtherwise(job, rows)) {
      rows = await pullAnew(job, rows);
      // No piece is left to ask for.
      end = to;
    }
    candleArchive.merge(inst.key, tf, rows);
    for (const row of rows) all.push(row);
    if (rows.partial) all.partial = true;
  }
  if (failure && all.length === 0) throw failure;
  return all;
}

function forgetOldHoles(series: ArchivedSeries, keepFrom: number): void {
  for (const t of Object.keys(series.tried ?? {})) if (Number(t) < keepFrom) delete series.tried?.[Number(t)];
}

async function runJob(job: Job): Promise<number> {
  const { inst, tf } = job;
  const name = `${inst.key}|${tf}`;
  const before = candleArchive.series(inst.key, tf).first;
  try {
    const rows = await pull(job);
    const series = candleArchive.series(inst.key, tf);
    if (rows.partial) searched.delete(name);
    if (job.back) {
      const older = series.first != null && before != null && series.first < before;
      if (!older && rows.partial) series.backAt = Date.now() + REST;
      else if (!older && series.first != null) series.full = true;
    } else if (job.hole !== undefined) {
      if (!rows.partial) (series.tried ??= {})[job.hole] = 1;
      forgetOldHoles(series, Date.now() - KEEP[tf]);
    } else {
      // When the run began: what the exchange knew then is stored for certain.
      series.sync = job.to - 1;
      series.volumeV = 1;
      series.err = null;
      series.via = getCandleFeed(inst) ?? inst.src;
    }
    return rows.length;
  } catch (error) {
    const series = candleArchive.series(inst.key, tf);
    if (job.back) {
      series.backAt = Date.now() + REST;
    } else if (job.hole !== undefined) {
      searched.delete(name);
    } else {
      series.err = errorMessage(error);
      series.sync = Date.now() - EVERY_TV[tf] + MINUTE;
    }
    throw error;
  } finally {
    candleArchive.touch();
  }
}

function plan(list: readonly Instrument[], now: number, every: boolean, only: boolean): Job[] {
  const away = isOlderThan(lastRun, AWAY);
  const each = <Item>(of: (inst: Instrument, tf: BaseTimeframe) => Item): Item[] =>
    BASE.flatMap((tf) => list.map((inst) => of(inst, tf)));
  return [
    ...each((inst, tf) => newestJob(inst, tf, now, every, away)).filter((job) => job !== null),
    ...each((inst, tf) => holeJobs(inst, tf, now)).flat(),
    ...(only ? [] : backJobs(list, now)),
  ];
}

async function runAll(jobs: readonly Job[], now: number): Promise<number> {
  const state: SyncProgress = { done: 0, total: jobs.length, ts: now };
  progress = state;
  const counted = (job: Job): Promise<number> =>
    runJob(job).finally(() => {
      state.done += 1;
      QZ.emit('candles:progress', state);
    });
  const results = await Promise.all([
    pool(
      jobs.filter(({ inst }) => !isTradingView(inst)),
      ex.srvOn() ? 3 : 2,
      counted,
    ),
    // One connection of the host after the other.
    pool(
      jobs.filter(({ inst }) => isTradingView(inst)),
      1,
      counted,
    ),
  ]);
  const failures = results.flat().filter(failed);
  const end = Date.now();
  running = null;
  progress = null;
  candleArchive.setLastSyncTime(end);
  const first = failures[0]?.error;
  lastError = failures.length > 0 ? `${failures.length} / ${jobs.length}: ${errorMessage(first)}` : null;
  if (isOlderThan(lastFlush, FLUSH_EVERY)) {
    lastFlush = end;
    candleArchive.flush();
  }
  QZ.emit('candles');
  return jobs.length - failures.length;
}

export interface SyncOptions {
  /** Every series is due. */
  force?: boolean;
  /** This instrument alone, without older history. */
  only?: InstrumentKey;
}

/** One run at a time: who asks while one is going gets that one. Answers how many jobs succeeded. */
export function sync({ force = false, only }: SyncOptions = {}): Promise<number> {
  if (running) return running;
  const now = Date.now();
  const list = kept().filter(({ key }) => !only || key === only);
  const jobs = plan(list, now, force, Boolean(only));
  if (!only) lastRun = now;
  // Before the diary is open, nothing tells what is held.
  if (!only && engine.get()) candleArchive.dropUnused(new Set(list.map(({ key }) => key)));
  if (jobs.length === 0) return Promise.resolve(0);
  running = runAll(jobs, now);
  return running;
}

function runQuietly(): void {
  void sync().catch(() => 0);
}

/** Now and every minute; less often while the Windows window is hidden. */
export function start(): void {
  if (timer) clearInterval(timer);
  let turn = 0;
  runQuietly();
  timer = setInterval(() => {
    turn += 1;
    if (QZ.app?.paused || (QZ.app?.background() && turn % HIDDEN_TURNS !== 0)) return;
    runQuietly();
  }, MINUTE);
}
