/**
 * Fetches what stocks, metals and oil cost at the user's midnight. Where an exchange trades at that moment, neither the
 * close before nor the one after is right, so candles around midnight are requested from the data source. The request
 * is repeated until the price can't change any more.
 */
import type { KnownPrice } from '../../diary/days/merge-day-records';
import type { Asset, Day, EpochMilliseconds } from '../../diary/types';
import { native } from '../../foundation/native';
import { isOlderThan } from '../../foundation/time/age';
import { getEndOfDay, getToday } from '../../foundation/time/days';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { on } from '../../foundation/bus';
import { waitAtMost, getBackoffDelay } from '../../foundation/time/waiting';
import { TRADINGVIEW } from '../../market/archive/instruments';
import { runJobsInParallel } from '../../market/requests/job-pool';
import { copyPartialFlag, type StoredCandleRow, toCandleRow } from '../../market/bars/candle-rows';
import { candles } from '../../market/candles';
import { isPriceMoving } from '../../market/shares/last-trade';
import { isExchangeOpen, findLastStartedTradingSession } from '../../market/shares/opening-hours';
import {
  getSubstituteYahooFuturesSymbol,
  getTradingViewPriceIfRecent,
  fetchCandlesFromFutures,
  switchToFuturesCandlesIfPossible,
} from './futures-candles';
import { getSplitFactorSinceDay } from './split-adjustment';
import {
  MAX_MARKET_CLOSURE,
  estimateInterpolatedPriceUncertaintyMs,
  estimatePriceFromCandle,
  interpolateLinear,
  type EstimatedPrice,
} from './estimate-session-price';

/**
 * Candle lengths, the shortest first, each with how long data sources keep such candles. The shortest length that is
 * still available is requested.
 */
const CANDLE_RETENTION = [
  ['15m', 15 * MINUTE, 55 * DAY],
  ['1h', HOUR, 700 * DAY],
  ['1D', DAY, Infinity],
] as const;
const RETRY_INTERVAL = 10 * MINUTE;
/** How soon a request is repeated after its first failure. The delay then grows. */
const FIRST_RETRY_DELAY = MINUTE;
const MAX_PARALLEL_REQUESTS = 3;
/**
 * The longest time that a caller waits for midnight prices, in milliseconds. The caller then continues with the prices
 * that are known: for example, it closes a day, whose prices are improved later.
 */
const TIMEOUT = 20_000;

/**
 * The fetched midnight prices. `on` is the day of the request: later splits aren't applied to the price. `sure` is
 * false if the price of a metal or of oil was calculated from a quote that may be outdated.
 */
const fetchedPrices = new Map<string, KnownPrice & { on: Day; sure: boolean }>();
/** The last request of each midnight price. `failed`: how many requests in a row got no answer. */
const lastRequests = new Map<string, { at: EpochMilliseconds; failed: number }>();
// Requests may have failed only because there was no connection, so they can be repeated at once when it is back.
on('net:online', () => lastRequests.clear());
const getPriceKey = ({ tv }: Asset, midnight: EpochMilliseconds): string => `${tv} ${midnight}`;

export function getStockInstrumentKey(stock: Asset): string {
  return `${TRADINGVIEW}:${stock.tv}`;
}

/** Returns the fetched price, adjusted for share splits since the request. Null if the price wasn't fetched. */
export function getFetchedMidnightPrice(stock: Asset, midnight: EpochMilliseconds): KnownPrice | null {
  const known = fetchedPrices.get(getPriceKey(stock, midnight));
  if (!known) return null;
  const { p, final, at, on: requestDay } = known;
  return { p: p / getSplitFactorSinceDay(candles.splits(getStockInstrumentKey(stock)), requestDay), final, at };
}

const chooseCandleLength = (midnight: EpochMilliseconds): (typeof CANDLE_RETENTION)[number] =>
  CANDLE_RETENTION.find(([, , kept]) => !isOlderThan(midnight, kept)) ?? CANDLE_RETENTION[2];

/**
 * Whether a midnight is so long ago that data sources no longer have its 15-minute candles. The hourly or daily candles
 * that they still have are no more exact than those on the device.
 */
export const isTooOldFor15MinuteCandles = (midnight: EpochMilliseconds): boolean =>
  chooseCandleLength(midnight) !== CANDLE_RETENTION[0];

/**
 * Whether `midnight` is within a trading session of the exchange. A pause during a session counts only if the native
 * host can fetch candles. For example, weekend trading in Moscow belongs to Monday's session, so the nights of the
 * weekend are pauses in this session. No other source has candles of weekend trading.
 */
function isWithinSession(ticker: string, midnight: EpochMilliseconds): boolean {
  return (
    isExchangeOpen(ticker, midnight) ||
    (native.has('tvHistory') && (findLastStartedTradingSession(ticker, midnight)?.end ?? 0) > midnight)
  );
}

function isFetchable(stock: Asset, midnight: EpochMilliseconds): boolean {
  if (getSubstituteYahooFuturesSymbol(stock)) return getTradingViewPriceIfRecent(stock) !== null;
  return !isTooOldFor15MinuteCandles(midnight) && isWithinSession(stock.tv ?? '', midnight);
}

/** Whether the price at midnight has to be fetched from a data source and hasn't been fetched yet. */
export const isMidnightPriceMissing = (stock: Asset, midnight: EpochMilliseconds): boolean =>
  isFetchable(stock, midnight) && !fetchedPrices.has(getPriceKey(stock, midnight));

/**
 * Whether the current quote is recent enough to scale the candles of a futures contract to it. The first quote after
 * the app's start may be an old one. While the exchange is closed, any quote is recent enough. The result is also true
 * for assets that don't need the candles of a futures contract.
 */
const hasRecentQuote = (stock: Asset): boolean =>
  !getSubstituteYahooFuturesSymbol(stock) ||
  isPriceMoving(stock.tv ?? '') ||
  !isExchangeOpen(stock.tv ?? '', Date.now());

function canRetry(name: string): boolean {
  const { at = 0, failed = 0 } = lastRequests.get(name) ?? {};
  return isOlderThan(at, failed > 0 ? getBackoffDelay(FIRST_RETRY_DELAY, failed - 1, RETRY_INTERVAL) : RETRY_INTERVAL);
}

function shouldFetch(stock: Asset, midnight: EpochMilliseconds): boolean {
  if (!isFetchable(stock, midnight)) return false;
  const name = getPriceKey(stock, midnight);
  const known = fetchedPrices.get(name);
  return !known?.final && (canRetry(name) || (known?.sure === false && hasRecentQuote(stock)));
}

type Rows = StoredCandleRow[] & { partial?: true };

async function fetchCandles(
  stock: Asset,
  timeframe: (typeof CANDLE_RETENTION)[number][0],
  from: EpochMilliseconds,
  to: EpochMilliseconds,
): Promise<Rows> {
  if (getSubstituteYahooFuturesSymbol(stock)) return fetchCandlesFromFutures(stock, timeframe, from);
  try {
    const found = await candles.direct(candles.instrument(TRADINGVIEW, stock.tv ?? ''), timeframe, from, to);
    return copyPartialFlag<Rows>(found.map(toCandleRow), found);
  } catch (error) {
    if (!switchToFuturesCandlesIfPossible(stock)) throw error;
    return fetchCandlesFromFutures(stock, timeframe, from);
  }
}

function getPriceFromCandles(
  { tv = '' }: Asset,
  rows: Rows,
  length: EpochMilliseconds,
  midnight: EpochMilliseconds,
): EstimatedPrice | null {
  if (length < DAY) {
    const place = rows.findLastIndex(([t]) => t < midnight);
    const row = rows[place];
    if (!row) return null;
    // Where another candle follows, nothing was traded in between, so the price still holds at midnight. The newest
    // candle of a source may be outdated.
    const end = row[0] + length;
    const until = place + 1 < rows.length && !rows.partial ? midnight : end;
    return {
      p: interpolateLinear(row[1], row[4], (midnight - row[0]) / length),
      at: Math.min(until, midnight - estimateInterpolatedPriceUncertaintyMs(midnight - row[0], end - midnight)),
    };
  }
  const session = findLastStartedTradingSession(tv, midnight);
  const day = session && rows.findLast(([t]) => t <= Date.parse(session.date));
  return day ? estimatePriceFromCandle(day, session, midnight) : null;
}

/** Fetches the prices at several midnights with one request. The midnights must all need candles of the same length. */
async function fetchStockPrices(stock: Asset, midnights: readonly EpochMilliseconds[]): Promise<void> {
  for (const name of midnights.map((midnight) => getPriceKey(stock, midnight)))
    lastRequests.set(name, { at: Date.now(), failed: (lastRequests.get(name)?.failed ?? 0) + 1 });
  const [first, last] = [Math.min(...midnights), Math.max(...midnights)];
  const [timeframe, length] = chooseCandleLength(first);
  const rows = await fetchCandles(
    stock,
    timeframe,
    first - MAX_MARKET_CLOSURE / 2,
    Math.min(Date.now(), last + HOUR) + 1,
  );
  for (const midnight of midnights) {
    lastRequests.set(getPriceKey(stock, midnight), { at: Date.now(), failed: 0 });
    const known = getPriceFromCandles(stock, rows, length, midnight);
    const isOver = isOlderThan(midnight, HOUR) || rows.some(([t]) => t >= midnight);
    const sure = hasRecentQuote(stock);
    const final = isOver && !rows.partial && sure;
    if (known?.p) fetchedPrices.set(getPriceKey(stock, midnight), { ...known, final, sure, on: getToday() });
  }
}

interface StockDay {
  stock: Asset;
  /** The price at the end of this day is requested. */
  day: Day;
}

async function fetchAllPrices(stockDays: readonly StockDay[]): Promise<void> {
  const due = new Map<string, { share: Asset; midnights: EpochMilliseconds[] }>();
  for (const { stock, day } of stockDays) {
    const midnight = getEndOfDay(day);
    if (!shouldFetch(stock, midnight)) continue;
    const name = `${stock.tv} ${chooseCandleLength(midnight)[0]}`;
    const group = due.get(name) ?? { share: stock, midnights: [] };
    group.midnights.push(midnight);
    due.set(name, group);
  }
  await runJobsInParallel([...due.values()], MAX_PARALLEL_REQUESTS, ({ share: stock, midnights }) =>
    fetchStockPrices(stock, midnights),
  );
}

let runningRequests: Promise<void> = Promise.resolve();

/**
 * Fetches the midnight prices that only a data source has. `getUnconvertedStockPriceAtDayEnd` returns them afterwards.
 * A price that another call is already fetching isn't requested twice. The returned promise never rejects, and resolves
 * after 20 seconds at the latest.
 */
export async function fetchStockMidnightPrices(stockDays: readonly StockDay[]): Promise<void> {
  runningRequests = runningRequests.then(() => fetchAllPrices(stockDays));
  await waitAtMost(TIMEOUT, runningRequests);
}
