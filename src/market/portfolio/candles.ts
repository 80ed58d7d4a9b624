/**
 * The candles of the portfolio's value in dollars. Candles of an hour or longer are built from the stored hourly
 * prices, shorter ones from minute candles that are downloaded when needed.
 */
import { engine } from '../../diary/engine';
import type { LiveView } from '../../diary/types';
import { HOUR, MINUTE } from '../../foundation/time/durations';
import { sleep, withTimeout } from '../../foundation/time/waiting';
import { candleArchive } from '../archive/device-archive';
import { parseMarketKey } from '../exchanges/exchanges';
import { listMarketsEverHeld, listMarketsHeldBetween, getPortfolioHistoryStart } from './held-markets';
import { updateHourlyPrices, hourlyPrices, hasIncompleteHourlyPrices } from './update-hourly-prices';
import { loadMinuteCandles, MINUTE_CACHE_MAX_AGE, getCachedMinuteRows, type MinuteInterval } from './minute-rows';
import { isFailedJob, runJobsInParallel } from '../requests/job-pool';
import { getPortfolioCandleStart, PORTFOLIO_TIMEFRAMES, type PortfolioTimeframe } from './timeframes';
import { aggregateCandles, toCandleRow, type StoredCandleRow } from '../bars/candle-rows';
import type { MarketKey } from '../types';
import {
  buildCandlesFromClosedDays,
  groupPortfolioCandles,
  markLiveCandle,
  alignCandleChangeToPnl,
} from './daily-candles';
import {
  continueBuildingDailyPortfolioCandles,
  continueBuildingHourlyPortfolioCandles,
  type RowsByMarket,
  createOpenPortfolioValuation,
} from './hourly-candles';
import { isUnknownPairError, isMarketMarkedUnlisted } from './unlisted-markets';
import { type PortfolioCandle, type PortfolioCandles } from './valuation';
import { addDays, formatIsoDay } from '../../foundation/time/days';

type Moment = number | null | undefined;

/**
 * How many milliseconds a chart of minute candles waits for the first hourly prices before it is built without them.
 */
export const HOURLY_PRICES_WAIT_MS = 1500;
/** How long a chart waits for the minute candles of one market, in milliseconds. */
export const MINUTE_CANDLES_WAIT_MS = 8000;

/**
 * Returns daily candles for the time before the first day whose holdings are known. For these days the diary has only
 * the portfolio's value, from imported reports.
 */
function listReportCandles(from: Moment): PortfolioCandle[] {
  const first = engine.firstAssetDay();
  if (!first) return [];
  const since = from == null ? null : formatIsoDay(new Date(from));
  return buildCandlesFromClosedDays(since, addDays(first, -1));
}

/**
 * An hour that contains a local midnight, as in India, is split into two candles. This function combines them, so that
 * an hourly chart has one candle for each hour.
 */
function joinSplitHours(parts: PortfolioCandle[]): PortfolioCandle[] {
  if (parts.every(({ t }) => t % HOUR === 0)) return parts;
  const whole: PortfolioCandle[] = [];
  for (const part of parts) {
    if (part.t % HOUR === 0) {
      whole.push(part);
      continue;
    }
    const before = whole.at(-1)?.t === getPortfolioCandleStart(part.t, '1h') ? whole.splice(-1) : [];
    whole.push(...groupPortfolioCandles([...before, part], '1h'));
  }
  return whole;
}

function buildCandlesFromHours(
  tf: PortfolioTimeframe,
  from: Moment,
  to: number,
  now: number,
  once = false,
): PortfolioCandle[] | null {
  const start = getPortfolioHistoryStart();
  const since = Math.max(from ?? start, start);
  if (tf === '1D') {
    const candles = continueBuildingDailyPortfolioCandles(since, to, now, once);
    return candles && (from == null || from < start) ? [...listReportCandles(from), ...candles] : candles;
  }
  const candles = continueBuildingHourlyPortfolioCandles(since, to, now, once);
  return candles && markLiveCandle(tf === '1h' ? joinSplitHours(candles) : groupPortfolioCandles(candles, tf), tf, now);
}

function buildMinuteCandles(
  tf: PortfolioTimeframe,
  rows: RowsByMarket,
  from: number,
  to: number,
  now: number,
): PortfolioCandle[] {
  const { ms } = PORTFOLIO_TIMEFRAMES[tf];
  return markLiveCandle(
    createOpenPortfolioValuation(now).buildCandles(rows, Math.floor(from / ms) * ms, to, ms),
    tf,
    now,
  );
}

async function fetchMinuteCandles(
  tf: PortfolioTimeframe,
  interval: MinuteInterval,
  from: number,
  to: number,
): Promise<PortfolioCandles> {
  const keys = listMarketsHeldBetween(from, to);
  const update = updateHourlyPrices().catch(() => false);
  // The hourly prices show at which value a day starts. When there are none yet, the candles wait for them for a
  // moment.
  if (!listMarketsEverHeld().some((key) => hourlyPrices.getRows(key).length > 0))
    await withTimeout(update, HOURLY_PRICES_WAIT_MS).catch(() => false);
  const { ms } = PORTFOLIO_TIMEFRAMES[tf];
  const answers = await runJobsInParallel(keys, 12, (key) =>
    withTimeout(loadMinuteCandles(key, interval, from - ms, to), MINUTE_CANDLES_WAIT_MS),
  );
  const failures = answers.filter(isFailedJob).filter(({ error }) => !isUnknownPairError(error));
  if (failures[0] && failures.length === keys.length) throw failures[0].error;
  const rows: RowsByMarket = new Map();
  let partial = failures.length > 0;
  for (const [index, key] of keys.entries()) {
    const answer = answers[index];
    if (!answer || isFailedJob(answer)) continue;
    rows.set(key, answer);
    if (answer.partial) partial = true;
  }
  const candles: PortfolioCandles = buildMinuteCandles(tf, rows, from, to, Date.now());
  if (partial) candles.partial = true;
  return candles;
}

function limitEnd(to: Moment, now: number): number {
  return Math.min(to ?? Infinity, now + 1);
}

/** Builds the candles of a long history in pieces, with pauses in which the page can react. */
async function buildAllCandlesFromHours(tf: PortfolioTimeframe, from: Moment, to: Moment): Promise<PortfolioCandle[]> {
  for (;;) {
    const now = Date.now();
    const candles = buildCandlesFromHours(tf, from, limitEnd(to, now), now);
    if (candles) return candles;
    await sleep();
  }
}

function hasHourlyPrices(): boolean {
  return listMarketsEverHeld().every((key) => hourlyPrices.getRows(key).length > 0 || isMarketMarkedUnlisted(key));
}

/**
 * Builds the portfolio's candles from stored prices, without a request. Returns null for timeframes shorter than an
 * hour. Also returns null if a market has no stored prices, unless no exchange lists that market.
 */
export async function buildPortfolioCandlesFromStoredPrices(
  tf: PortfolioTimeframe,
  from?: Moment,
  to?: Moment,
): Promise<PortfolioCandle[] | null> {
  if (PORTFOLIO_TIMEFRAMES[tf].fine || !hasHourlyPrices()) return null;
  await sleep();
  return buildAllCandlesFromHours(tf, from, to);
}

/**
 * Downloads missing prices and returns the portfolio's candles. If some prices could not be downloaded, the result has
 * `partial`.
 */
export async function loadPortfolioCandles(
  tf: PortfolioTimeframe,
  from?: Moment,
  to?: Moment,
): Promise<PortfolioCandles> {
  const { fine } = PORTFOLIO_TIMEFRAMES[tf];
  if (fine) {
    const start = Math.max(from ?? 0, getPortfolioHistoryStart());
    const end = limitEnd(to, Date.now());
    return start < end ? fetchMinuteCandles(tf, fine, start, end) : [];
  }
  await updateHourlyPrices().catch(() => false);
  const candles: PortfolioCandles = await buildAllCandlesFromHours(tf, from, to);
  if (hasIncompleteHourlyPrices(listMarketsEverHeld())) candles.partial = true;
  return candles;
}

/**
 * Returns a market's minute candles from the candle archive. Null if they begin after the period's start, or end more
 * than `MINUTE_CACHE_MAX_AGE` before its end. Gaps between them aren't checked.
 */
function getArchivedRows(
  key: MarketKey,
  tf: MinuteInterval,
  from: number,
  to: number,
  now: number,
): StoredCandleRow[] | null {
  const market = parseMarketKey(key);
  const minutes = candleArchive.getRows(`${market.ex}:${market.sym}`, '1m', from, to);
  const first = minutes[0]?.[0] ?? Infinity;
  const last = minutes.at(-1)?.[0] ?? -Infinity;
  if (first > from + PORTFOLIO_TIMEFRAMES[tf].ms || last < Math.min(to, now) - MINUTE_CACHE_MAX_AGE) return null;
  return aggregateCandles(minutes, tf).map(toCandleRow);
}

/**
 * Returns the portfolio's candles immediately and without a request. Null when data are missing or when the history is
 * too long to be valued at once.
 */
export function getCachedPortfolioCandles(
  tf: PortfolioTimeframe,
  from?: Moment,
  to?: Moment,
): PortfolioCandle[] | null {
  const now = Date.now();
  const end = limitEnd(to, now);
  const { fine, ms } = PORTFOLIO_TIMEFRAMES[tf];
  if (!fine) return hasHourlyPrices() ? buildCandlesFromHours(tf, from, end, now, true) : null;

  const start = Math.max(from ?? 0, getPortfolioHistoryStart());
  if (start >= end) return [];
  const rows: RowsByMarket = new Map();
  for (const key of listMarketsHeldBetween(start, end)) {
    const held = getCachedMinuteRows(key, fine, start - ms, end) ?? getArchivedRows(key, fine, start - ms, end, now);
    if (!held) return null;
    rows.set(key, held);
  }
  return buildMinuteCandles(tf, rows, start, end, now);
}

const PREFETCH_INTERVAL = 5 * MINUTE;
const prefetching = new Set<PortfolioTimeframe>();

/**
 * Downloads the newest minute candles for these timeframes in the background, so that their charts open without
 * waiting. Timeframes of an hour or longer are skipped, because they need no minute candles.
 */
export function prefetchMinuteCandles(list: readonly PortfolioTimeframe[]): void {
  for (const tf of list) {
    const { fine, ms, piece = 0 } = PORTFOLIO_TIMEFRAMES[tf] ?? {};
    if (!fine || !ms || prefetching.has(tf)) continue;
    prefetching.add(tf);
    const now = Date.now();
    const from = Math.max(getPortfolioHistoryStart(), now - piece * ms) - ms;
    const keys = listMarketsHeldBetween(from, now);
    void runJobsInParallel(keys, 3, (key) => loadMinuteCandles(key, fine, from, now + 1)).then(() => {
      setTimeout(() => prefetching.delete(tf), PREFETCH_INTERVAL);
    });
  }
}

/**
 * Returns the minute candles before a moment, as many as a chart loads at a time. The list is empty at the start of the
 * history, and for hourly and longer timeframes, whose charts load the whole history at once.
 */
export async function loadOlderPortfolioCandles(tf: PortfolioTimeframe, before: number): Promise<PortfolioCandles> {
  const { fine, ms, piece = 0 } = PORTFOLIO_TIMEFRAMES[tf];
  const start = getPortfolioHistoryStart();
  return fine && before > start ? loadPortfolioCandles(tf, Math.max(start, before - piece * ms), before) : [];
}

/**
 * Returns the current candle, whose close is the live value. Null without a live value, and when the chart's last
 * candle is newer than the current one.
 */
export function getLivePortfolioCandle(
  tf: PortfolioTimeframe,
  last: PortfolioCandle | null | undefined,
  live: LiveView | null,
): PortfolioCandle | null {
  if (!live) return null;
  const t = getPortfolioCandleStart(Date.now(), tf);
  if (last && last.t > t) return null;
  const c = live.usd;
  const running = last?.t === t ? last : null;
  const o = running?.o ?? last?.c ?? c;
  const candle: PortfolioCandle = {
    ...running,
    t,
    o,
    h: Math.max(running?.h ?? o, c),
    l: Math.min(running?.l ?? o, c),
    c,
    d: live.d,
    live: true,
  };
  if (tf !== '1D') return candle;
  if (!running && live.flow) candle.flow = live.flow;
  return alignCandleChangeToPnl(candle, live.pnl);
}
