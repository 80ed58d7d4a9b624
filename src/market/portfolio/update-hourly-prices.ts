/** Keeps the hourly prices up to date: the start of the history, the newest hours, and the gaps between them. */
import type { Day } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { getEndOfDay, getToday, formatIsoDay } from '../../foundation/time/days';
import { HOUR, MINUTE } from '../../foundation/time/durations';
import { emit } from '../../foundation/bus';
import { store } from '../../foundation/store';
import { ex } from '../ex';
import { waitUntilNoChartLoads } from '../requests/foreground';
import { listMarketsEverHeld, listMarketsNeededToday, getPortfolioHistoryStart } from './held-markets';
import { GAP_RETRY_INTERVAL, GAP_RETRY_PERIOD, HourlyPrices, type OhlcRow } from './hourly-prices';
import { isFailedJob, runJobsInParallel } from '../requests/job-pool';
import { rejectOutliers } from '../average/average';
import { getLastAverageQuote } from '../average/last-averages';
import { parseMarketKey } from '../exchanges/exchanges';
import { findFirstRowIndexFrom } from '../bars/candle-rows';
import type { Candle, MarketKey } from '../types';
import {
  getStartOfHour,
  fetchHourlyCandlesSplitAtMidnight,
  listMidnightsBetweenFullHours,
} from './split-midnight-hours';
import {
  isMarketRequestPaused,
  isUnknownPairError,
  isMarketMarkedUnlisted,
  markMarketListed,
  markMarketUnlisted,
} from './unlisted-markets';

const MAX_PARALLEL_JOBS = 3;
const MAX_GAPS = 40;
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
  historyStart?: number;
  /**
   * For each gap that the job fills, the last stored hour before the gap. For a job that splits the hours that contain
   * a local midnight, the hours to split.
   */
  hoursBeforeGaps?: readonly number[];
}

/** When the newest hours of each market were last downloaded. */
const updatedAt = new Map<MarketKey, number>();
/**
 * The markets whose oldest prices have been requested since the app started. The value is a text that contains the
 * first hour that was stored after the response, and the start of the portfolio's history at that time. If either has
 * changed since, the prices are requested again.
 */
const requestedHistoryStarts = new Map<MarketKey, string>();
/** When the hours that only a single exchange has reported were last requested again. */
const recheckedAt = new Map<MarketKey, number>();
/** The markets for which the most recent update didn't receive all requested prices. */
let incompleteMarkets: ReadonlySet<MarketKey> = new Set();
/** The running update, and the markets whose newest hours it downloads. */
let runningUpdate: { done: Promise<boolean>; newest: ReadonlySet<MarketKey> } | null = null;

function getHistoryStartMark(key: MarketKey, start: number): string {
  return `${hourlyPrices.getRows(key)[0]?.[0] ?? null}|${start}`;
}

function planGaps(key: MarketKey, start: number): HourJob[] {
  // This quick check avoids searching years of hours every minute.
  if (hourlyPrices.hasNoGaps(key)) return [];
  const jobs: HourJob[] = [];
  let before = Infinity;
  for (const [t] of hourlyPrices.getRows(key)) {
    const next = getStartOfHour(before) + HOUR;
    if (t > next && t > start && hourlyPrices.canRetryGap(key, before)) {
      jobs.push({ key, from: next, to: t, hoursBeforeGaps: [before] });
      if (jobs.length === MAX_GAPS) break;
    }
    before = t;
  }
  return jobs;
}

/**
 * Returns a list with one job that downloads again the hours that should be split at a local midnight but are stored as
 * a single row. There are such hours where midnight isn't at a full hour UTC, for example in India at 18:30 UTC. The
 * list is empty if no such hours are stored, or if none may be requested again now (see `canRetryGap`).
 */
function planMidnightHours(key: MarketKey, midnights: readonly number[]): HourJob[] {
  const undivided = midnights
    .filter((midnight) => hourlyPrices.isMidnightHourUndivided(key, midnight))
    .map(getStartOfHour)
    .filter((hour) => hourlyPrices.canRetryGap(key, hour));
  const [first, last] = [undivided[0], undivided.at(-1)];
  return first === undefined || last === undefined
    ? []
    : [{ key, from: first, to: last + HOUR, hoursBeforeGaps: undivided }];
}

const wasUpdatedToday = (key: MarketKey): boolean => formatIsoDay(new Date(updatedAt.get(key) ?? 0)) === getToday();

/**
 * Returns the markets whose newest hours must be downloaded. Coins that are no longer held are updated only once a day,
 * which is enough for their closing prices.
 */
function selectMarketsToUpdate(keys: ReadonlySet<MarketKey>, today: ReadonlySet<MarketKey>): Set<MarketKey> {
  return new Set([...keys].filter((key) => today.has(key) || !wasUpdatedToday(key)));
}

function planJobs(keys: readonly MarketKey[], newest: ReadonlySet<MarketKey>, start: number, now: number): HourJob[] {
  const jobs: HourJob[] = [];
  const hour = getStartOfHour(now);
  const midnights = listMidnightsBetweenFullHours(start, now + 1);
  for (const key of keys) {
    const rows = hourlyPrices.getRows(key);
    const first = rows[0]?.[0];
    const last = rows.at(-1)?.[0];
    if (first === undefined || last === undefined) {
      jobs.push({ key, from: start, to: now + 1, historyStart: start });
      continue;
    }
    if (first > start + HOUR && requestedHistoryStarts.get(key) !== getHistoryStartMark(key, start)) {
      jobs.push({ key, from: start, to: first + 1, historyStart: start });
    }
    const alone = hourlyPrices.getRecheckStart(key);
    if (alone !== null && isOlderThan(recheckedAt.get(key), GAP_RETRY_INTERVAL)) {
      recheckedAt.set(key, now);
      jobs.push({ key, from: alone, to: now + 1 });
      continue;
    }
    // For a coin that isn't traded any more, only the time since the last update is requested, not the years since its
    // last trade.
    const known = getStartOfHour(updatedAt.get(key) ?? 0) - HOUR;
    const isBehind = last < Math.max(now - HOUR, midnights.at(-1) ?? 0) || isOlderThan(updatedAt.get(key), MINUTE);
    if (isBehind && newest.has(key)) jobs.push({ key, from: Math.min(Math.max(last, known), hour), to: now + 1 });
    if (jobs.length < ENOUGH_JOBS) jobs.push(...planGaps(key, start), ...planMidnightHours(key, midnights));
  }
  return jobs;
}

const isFromOneExchange = ({ sources }: Candle): boolean => sources === 1;

function isOutlier({ c }: Candle, otherPrice: number | null | undefined): boolean {
  return Boolean(otherPrice) && rejectOutliers([otherPrice, c], Number).length === 0;
}

/**
 * Removes prices that may belong to another coin, because an exchange may use the same name for a different one. Prices
 * that several exchanges have reported are kept. A price from a single exchange is removed if it is far from the latest
 * kept price before it, provided that several exchanges have reported that earlier price. If no such price is stored
 * before the new candles, the newest price is compared with the coin's current average price, provided that the newest
 * price is recent and from a single exchange. If it is far from the average, all prices from a single exchange are
 * removed.
 */
function removeImplausibleHours(key: MarketKey, candles: readonly Candle[]): Candle[] {
  const rows = hourlyPrices.getRows(key);
  const before = rows[findFirstRowIndexFrom(rows, candles[0]?.t ?? 0) - 1];
  let last = before && !hourlyPrices.isFromSingleExchange(key, before[0]) ? before[4] : null;
  const newest = candles.at(-1);
  const currentAverage =
    newest && !last && !isOlderThan(newest.t, 2 * HOUR) ? getLastAverageQuote(parseMarketKey(key).sym)?.p : null;
  if (newest && isFromOneExchange(newest) && isOutlier(newest, currentAverage))
    return candles.filter((one) => !isFromOneExchange(one));
  return candles.filter((one) => {
    if (isFromOneExchange(one) && isOutlier(one, last)) return false;
    last = isFromOneExchange(one) ? null : one.c;
    return true;
  });
}

/**
 * Downloads the prices of a job. Returns false if the job must be repeated, because candles are missing or because
 * recent ones were removed as implausible. Returns true for a market that no exchange lists.
 */
async function runJob(job: HourJob, now: number): Promise<boolean> {
  const { key, from, to } = job;
  await waitUntilNoChartLoads();
  const ask = (tf: string, since: number, until: number) => ex.klinesRange(key, tf, since, until, { bg: true });
  const candles = await fetchHourlyCandlesSplitAtMidnight(ask, from, to).catch((error: unknown) => {
    if (to < now || !isUnknownPairError(error)) throw error;
    return null;
  });
  if (!candles) {
    markMarketUnlisted(key);
    return true;
  }
  if (to >= now) markMarketListed(key);
  const known = removeImplausibleHours(key, candles);
  hourlyPrices.mergeRows(
    key,
    known.map(({ t, o, h, l, c }): OhlcRow => [t, o, h, l, c]),
  );
  hourlyPrices.recordSingleExchangeHours(key, from, candles.find(isFromOneExchange)?.t);
  if (candles.partial || (known.length < candles.length && !isOlderThan(from, GAP_RETRY_PERIOD))) return false;
  if (to >= now) updatedAt.set(key, now);
  if (job.historyStart !== undefined) requestedHistoryStarts.set(key, getHistoryStartMark(key, job.historyStart));
  for (const hole of job.hoursBeforeGaps ?? []) hourlyPrices.recordGapRetry(key, hole);
  return true;
}

async function runJobs(jobs: readonly HourJob[], now: number): Promise<boolean> {
  try {
    const results = await runJobsInParallel(jobs, MAX_PARALLEL_JOBS, (job) => runJob(job, now));
    incompleteMarkets = new Set(jobs.filter((_, index) => results[index] !== true).map(({ key }) => key));
    const failures = results.filter(isFailedJob);
    if (failures[0] && failures.length === results.length) throw failures[0].error;
    return true;
  } finally {
    runningUpdate = null;
    hourlyPrices.scheduleWrite();
    emit('series:hourly');
  }
}

/**
 * Updates the hourly prices. A call during an update waits for it, and starts another one if a newly bought coin wasn't
 * included. Returns false when nothing was missing, and fails when every request failed.
 */
export function updateHourlyPrices(since = 0): Promise<boolean> {
  const today = new Set(listMarketsNeededToday());
  const keys = new Set([...listMarketsEverHeld(), ...today]);
  const newest = selectMarketsToUpdate(keys, today);
  if (runningUpdate) {
    const { done, newest: asked } = runningUpdate;
    const again = (): Promise<boolean> => updateHourlyPrices(since);
    // A coin that was bought in the meantime isn't part of the running update, so another one follows.
    return [...newest].every((key) => asked.has(key)) ? done : done.then(again, again);
  }
  const now = Date.now();
  const start = Math.max(getPortfolioHistoryStart(), since);
  const jobs = planJobs(
    [...keys].filter((key) => !isMarketRequestPaused(key)),
    newest,
    start,
    now,
  );
  if (jobs.length === 0) {
    incompleteMarkets = new Set();
    return Promise.resolve(false);
  }
  runningUpdate = { done: runJobs(jobs, now), newest };
  return runningUpdate.done;
}

/**
 * Whether a coin wasn't traded on a finished day. This is known when the exchanges have responded since then without a
 * price for that day, or when no exchange lists the coin. An unreachable exchange proves nothing.
 */
export function isCoinWithoutTradesOnDay(key: MarketKey | null, day: Day): boolean {
  if (key === null || hourlyPrices.getDayClose(key, day)) return false;
  return isMarketMarkedUnlisted(key) || ((updatedAt.get(key) ?? 0) >= getEndOfDay(day) && !incompleteMarkets.has(key));
}

/**
 * Whether the most recent update couldn't download some hours of these markets. Candles that are built from them should
 * be requested again later.
 */
export function hasIncompleteHourlyPrices(keys: readonly MarketKey[]): boolean {
  return keys.some((key) => incompleteMarkets.has(key));
}
