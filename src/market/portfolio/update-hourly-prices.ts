/** Keeps the hourly prices up to date: the start of the history, the newest hours, and the gaps between them. */
import type { Day } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { dayEndMs, dayNow, isoDate } from '../../foundation/time/days';
import { HOUR, MINUTE } from '../../foundation/time/durations';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { ex } from '../ex';
import { calm } from '../requests/foreground';
import { listPortfolioMarkets, listMarketsHeldToday, startMs } from './held-markets';
import { GAP_RETRY_INTERVAL, GAP_RETRY_PERIOD, HourlyPrices, type HourRow } from './hourly-prices';
import { failed, pool } from '../requests/job-pool';
import { rejectOutliers } from '../average/average';
import { aggregateInfo } from '../average/last-averages';
import { parse } from '../exchanges/exchanges';
import { findFirstRowIndex } from '../bars/candle-rows';
import type { Candle, MarketKey } from '../types';
import { startOfHour, fetchHoursSplitAtMidnight, listMidnightsWithinHours } from './split-midnight-hours';
import { isBackingOff, isUnknownPairError, isMarkedUnlisted, markListed, markUnlisted } from './unlisted-markets';

const AT_ONCE = 3;
const HOLES = 40;
const ENOUGH_JOBS = 200;

export const hourlyPrices = new HourlyPrices({
  load: (name) => store.loadAux(name),
  save: (name, record) => void store.saveAux(name, record),
  remove: (name) => store.clearAux(name),
});

interface HourJob {
  key: MarketKey;
  from: number;
  to: number;
  /** The start of the portfolio's history, if the job downloads prices from there on. */
  head?: number;
  /** The hours before the gaps that the job fills. */
  holes?: readonly number[];
}

/** When the newest hours of each market were last downloaded. */
const refreshed = new Map<MarketKey, number>();
/**
 * The markets whose history was requested from its start since the app started. The value identifies the first stored
 * hour and the start at that time.
 */
const headTried = new Map<MarketKey, string>();
/** When the hours that only a single exchange has reported were last requested again. */
const askedAgain = new Map<MarketKey, number>();
/** The markets for which the last update didn't receive everything. */
let incomplete: ReadonlySet<MarketKey> = new Set();
/** The running update, and the markets whose newest hours it downloads. */
let running: { done: Promise<boolean>; newest: ReadonlySet<MarketKey> } | null = null;

function headMark(key: MarketKey, start: number): string {
  return `${hourlyPrices.rows(key)[0]?.[0] ?? null}|${start}`;
}

function holeJobs(key: MarketKey, start: number): HourJob[] {
  // This quick check avoids searching years of hours every minute.
  if (hourlyPrices.hasNoGaps(key)) return [];
  const jobs: HourJob[] = [];
  let before = Infinity;
  for (const [t] of hourlyPrices.rows(key)) {
    const next = startOfHour(before) + HOUR;
    if (t > next && t > start && hourlyPrices.canRetryGap(key, before)) {
      jobs.push({ key, from: next, to: t, holes: [before] });
      if (jobs.length === HOLES) break;
    }
    before = t;
  }
  return jobs;
}

/** Plans one job for all hours around midnight that are still stored as one row. */
function midnightJobs(key: MarketKey, midnights: readonly number[]): HourJob[] {
  const undivided = midnights
    .filter((midnight) => hourlyPrices.isMidnightHourUndivided(key, midnight))
    .map(startOfHour)
    .filter((hour) => hourlyPrices.canRetryGap(key, hour));
  const [first, last] = [undivided[0], undivided.at(-1)];
  return first === undefined || last === undefined ? [] : [{ key, from: first, to: last + HOUR, holes: undivided }];
}

const wasAskedToday = (key: MarketKey): boolean => isoDate(new Date(refreshed.get(key) ?? 0)) === dayNow();

/**
 * Returns the markets whose newest hours are needed. A coin that isn't held any more is updated once a day, so that
 * each day has a closing price. The last one is its price when the coin is bought again.
 */
function newestOf(keys: ReadonlySet<MarketKey>, today: ReadonlySet<MarketKey>): Set<MarketKey> {
  return new Set([...keys].filter((key) => today.has(key) || !wasAskedToday(key)));
}

function jobsOf(keys: readonly MarketKey[], newest: ReadonlySet<MarketKey>, start: number, now: number): HourJob[] {
  const jobs: HourJob[] = [];
  const hour = startOfHour(now);
  const midnights = listMidnightsWithinHours(start, now + 1);
  for (const key of keys) {
    const rows = hourlyPrices.rows(key);
    const first = rows[0]?.[0];
    const last = rows.at(-1)?.[0];
    if (first === undefined || last === undefined) {
      jobs.push({ key, from: start, to: now + 1, head: start });
      continue;
    }
    if (first > start + HOUR && headTried.get(key) !== headMark(key, start)) {
      jobs.push({ key, from: start, to: first + 1, head: start });
    }
    const alone = hourlyPrices.getRecheckStart(key);
    if (alone !== null && isOlderThan(askedAgain.get(key), GAP_RETRY_INTERVAL)) {
      askedAgain.set(key, now);
      jobs.push({ key, from: alone, to: now + 1 });
      continue;
    }
    // For a coin that isn't traded any more, only the time since the last update is requested, not the years since its
    // last trade.
    const known = startOfHour(refreshed.get(key) ?? 0) - HOUR;
    const isBehind = last < Math.max(now - HOUR, midnights.at(-1) ?? 0) || isOlderThan(refreshed.get(key), MINUTE);
    if (isBehind && newest.has(key)) jobs.push({ key, from: Math.min(Math.max(last, known), hour), to: now + 1 });
    if (jobs.length < ENOUGH_JOBS) jobs.push(...holeJobs(key, start), ...midnightJobs(key, midnights));
  }
  return jobs;
}

const isAlone = ({ sources }: Candle): boolean => sources === 1;

function isStrange({ c }: Candle, otherPrice: number | null | undefined): boolean {
  return Boolean(otherPrice) && rejectOutliers([otherPrice, c], Number).length === 0;
}

/**
 * Removes prices that may belong to another coin, because a single exchange may use the name for one. An hour from a
 * single exchange is left out while its price is far from the last one that several exchanges reported. All such hours
 * are left out when the newest price is far from the current average. When no other exchange has reported the coin, its
 * price may jump.
 */
function believed(key: MarketKey, candles: readonly Candle[]): Candle[] {
  const rows = hourlyPrices.rows(key);
  const before = rows[findFirstRowIndex(rows, candles[0]?.t ?? 0) - 1];
  let last = before && !hourlyPrices.isFromSingleExchange(key, before[0]) ? before[4] : null;
  const newest = candles.at(-1);
  const currentAverage = newest && !last && !isOlderThan(newest.t, 2 * HOUR) ? aggregateInfo(parse(key).sym)?.p : null;
  if (newest && isAlone(newest) && isStrange(newest, currentAverage)) return candles.filter((one) => !isAlone(one));
  return candles.filter((one) => {
    if (isAlone(one) && isStrange(one, last)) return false;
    last = isAlone(one) ? null : one.c;
    return true;
  });
}

/** Downloads the prices of a job. Returns whether everything was received. */
async function run(job: HourJob, now: number): Promise<boolean> {
  const { key, from, to } = job;
  await calm();
  const ask = (tf: string, since: number, until: number) => ex.klinesRange(key, tf, since, until, { bg: true });
  const candles = await fetchHoursSplitAtMidnight(ask, from, to).catch((error: unknown) => {
    if (to < now || !isUnknownPairError(error)) throw error;
    return null;
  });
  if (!candles) {
    markUnlisted(key);
    return true;
  }
  if (to >= now) markListed(key);
  const known = believed(key, candles);
  hourlyPrices.merge(
    key,
    known.map(({ t, o, h, l, c }): HourRow => [t, o, h, l, c]),
  );
  hourlyPrices.recordSingleExchangeHours(key, from, candles.find(isAlone)?.t);
  if (candles.partial || (known.length < candles.length && !isOlderThan(from, GAP_RETRY_PERIOD))) return false;
  if (to >= now) refreshed.set(key, now);
  if (job.head !== undefined) headTried.set(key, headMark(key, job.head));
  for (const hole of job.holes ?? []) hourlyPrices.recordGapRetry(key, hole);
  return true;
}

async function runAll(jobs: readonly HourJob[], now: number): Promise<boolean> {
  try {
    const results = await pool(jobs, AT_ONCE, (job) => run(job, now));
    incomplete = new Set(jobs.filter((_, index) => results[index] !== true).map(({ key }) => key));
    const failures = results.filter(failed);
    if (failures[0] && failures.length === results.length) throw failures[0].error;
    return true;
  } finally {
    running = null;
    hourlyPrices.write();
    QZ.emit('series:hourly');
  }
}

/**
 * Updates the hourly prices. Calls during an update share it. Returns false when nothing was missing, and fails when
 * every request failed.
 */
export function ensureHourly(since = 0): Promise<boolean> {
  const today = new Set(listMarketsHeldToday());
  const keys = new Set([...listPortfolioMarkets(), ...today]);
  const newest = newestOf(keys, today);
  if (running) {
    const { done, newest: asked } = running;
    const again = (): Promise<boolean> => ensureHourly(since);
    // A coin that was bought in the meantime isn't part of the running update, so another one follows.
    return [...newest].every((key) => asked.has(key)) ? done : done.then(again, again);
  }
  const now = Date.now();
  const start = Math.max(startMs(), since);
  const jobs = jobsOf(
    [...keys].filter((key) => !isBackingOff(key)),
    newest,
    start,
    now,
  );
  if (jobs.length === 0) {
    incomplete = new Set();
    return Promise.resolve(false);
  }
  running = { done: runAll(jobs, now), newest };
  return running.done;
}

/**
 * Whether a coin wasn't traded on a finished day. This is known when the exchanges have responded since then without a
 * price for that day, or when no exchange lists the coin. An unreachable exchange proves nothing.
 */
export function isUntraded(key: MarketKey | null, day: Day): boolean {
  if (key === null || hourlyPrices.dayClose(key, day)) return false;
  return isMarkedUnlisted(key) || ((refreshed.get(key) ?? 0) >= dayEndMs(day) && !incomplete.has(key));
}

/**
 * Whether some hours of these markets could not be downloaded. What is built from them should be requested again later.
 */
export function hasIncompleteHours(keys: readonly MarketKey[]): boolean {
  return keys.some((key) => incomplete.has(key));
}
