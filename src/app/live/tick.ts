/** The price loop: every few seconds it updates the current prices, the live view and the alerts. */
import { engine } from '../../diary/engine';
import type { EpochMilliseconds } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { isOlderThan } from '../../foundation/time/age';
import { getEndOfDay, getToday } from '../../foundation/time/days';
import { waitAtMost, ignoreFailure } from '../../foundation/time/waiting';
import { ex } from '../../market/ex';
import { runJobsInParallel } from '../../market/requests/job-pool';
import type { MarketKey } from '../../market/types';
import { runOrLogError, runAllOrLogErrors } from '../run-or-log-error';
import { areAutomaticDiaryEditsAllowed } from '../automatic-edits';
import { isMoreExactMidnightRatePending } from '../days/pending-today-change';
import { closeMissingDays } from '../days/day-closing';
import { fetchMissingFirstMidnightPrices, requestMissingMidnightPrices } from '../days/market-midnight-prices';
import { fillMissingClosingPrices } from '../days/day-repair';
import { refreshExchangeRates } from '../rates/fx-rates';
import { state } from '../state';
import { DEVICE_SLEEP_THRESHOLD } from '../keep-waiting';
import { recordMarketPollTimes } from './polled-markets';
import { isRunningInBackground } from './background';
import { updateAssetPrices, markStalePricesInState } from './map-prices';
import { listMarketKeysToPoll } from './market-keys';
import { refreshLiveFigures } from './refresh-live';
import { updatePastExchangeRates } from './slow-loop';
import { calculateMissing24HourChange, getOrCreateQuote } from './tickers';
import { refreshStockQuotesIfStale, hasStockHoldings, hasRecentStockQuotes } from './tv-loop';

const MAX_PARALLEL_REQUESTS = 6;
/**
 * How long an update of the live prices waits for the exchanges. An exchange that doesn't answer must not hold up the
 * prices of the others.
 */
const PRICES_TIMEOUT = 20_000;
const CLOSING_TIMEOUT = 3000;
const STOCKS_TIMEOUT = 3000;
/**
 * How long the app waits for the quotes of held stocks before it stores yesterday's closing prices. Without these
 * quotes, it would store the last prices that it has received.
 */
const HELD_STOCKS_TIMEOUT = 15_000;
const TRAY_INTERVAL_SEC = 15;
/**
 * The update at midnight runs this many milliseconds late, because a timer can fire a little before the clock reaches
 * its time.
 */
const TIMER_TOLERANCE = 20;

let currentRun: Promise<void> | null = null;
let endedAt: EpochMilliseconds | undefined;
let timer: ReturnType<typeof setTimeout> | undefined;
let midnightTimer: ReturnType<typeof setTimeout> | undefined;

function getPauseMs(): number {
  const seconds = Math.max(2, Number(engine.get()?.settings.pollSec) || 5);
  return 1000 * (isRunningInBackground() ? Math.max(TRAY_INTERVAL_SEC, seconds) : seconds);
}

/**
 * Schedules the next run of the price loop. The interval counts from the start of this run, or from its end if the run
 * took more than half the interval. If it always counted from the end, browser tabs would gradually run at the same
 * time and send all their requests at once.
 */
function scheduleNextRun(tookMs: number): void {
  const pause = getPauseMs();
  clearTimeout(timer);
  timer = setTimeout(() => void updatePricesAndFigures(), tookMs < pause / 2 ? pause - tookMs : pause);
  // The live view is also updated at midnight. Otherwise yesterday's change would be shown as today's until the next
  // run. This update sends no requests, because all open apps would send theirs at the same moment.
  clearTimeout(midnightTimer);
  midnightTimer = setTimeout(
    () => runOrLogError('midnight', refreshLiveFigures),
    getEndOfDay(getToday()) - Date.now() + TIMER_TOLERANCE,
  );
}

/**
 * Tells the exchange client which pairs need an exact average price, for example because a chart shows them. Their
 * prices are requested one by one, because an exchange's complete price list is some seconds old.
 */
function updateChartPairs(): void {
  const markets = Object.keys(state.watch).map((key) => ex.parse(key));
  ex.hot = Object.fromEntries(markets.filter((market) => market.ex === 'aggregate').map(({ sym }) => [sym, 1]));
}

async function closeDays(): Promise<void> {
  if (!areAutomaticDiaryEditsAllowed()) return;
  try {
    await closeMissingDays();
    await fetchMissingFirstMidnightPrices();
    await fillMissingClosingPrices();
  } catch (error) {
    console.error('close', error);
  }
}

interface PriceResponses {
  askedAt: EpochMilliseconds;
  prices: Map<MarketKey, number>;
  failures: Map<MarketKey, unknown>;
}

async function fetchPrices(keys: readonly MarketKey[]): Promise<PriceResponses> {
  const responses: PriceResponses = { askedAt: Date.now(), prices: new Map(), failures: new Map() };
  const requestPrices = async (): Promise<void> => {
    await ex.prefetch(keys);
    await runJobsInParallel(keys, MAX_PARALLEL_REQUESTS, async (key) => {
      try {
        const price = await ex.price(key);
        if (Number.isFinite(price) && price > 0) responses.prices.set(key, price);
      } catch (error) {
        responses.failures.set(key, error);
      }
    });
  };
  await waitAtMost(PRICES_TIMEOUT, requestPrices());
  return responses;
}

/**
 * Stores what is known about an average price besides the price itself: its exchanges, the opening price and the
 * 24-hour change. If one of the last two is missing, its earlier value stays.
 */
function storeAverageDetails(key: MarketKey): void {
  const market = ex.parse(key);
  const average = market.ex === 'aggregate' ? ex.aggregateInfo(market.sym) : null;
  if (!average) return;
  const { open, ch24, venues, excluded, failures, currency } = average;
  Object.assign(
    getOrCreateQuote(key),
    { venues, excluded, failures, currency },
    open != null && { open },
    ch24 != null && { ch24 },
  );
}

function storePrices({ askedAt, prices }: PriceResponses): void {
  for (const [key, p] of prices) {
    // The price gets the time of the request and not that of the response, because the device may have slept in
    // between.
    const quote = Object.assign(getOrCreateQuote(key), { p, ts: askedAt });
    storeAverageDetails(key);
    calculateMissing24HourChange(key, quote);
  }
}

/** Fetches one market's price at once, for example when the user enters a trade in an instrument that isn't polled. */
export async function updateMarketPriceNow(marketKey: MarketKey): Promise<void> {
  storePrices(await fetchPrices([marketKey]));
  updateAssetPrices();
  runOrLogError('price', refreshLiveFigures);
}

function applyResponses(keys: readonly MarketKey[], responses: PriceResponses): void {
  const now = Date.now();
  const { askedAt, prices, failures } = responses;
  storePrices(responses);
  // If no crypto market is polled, recent quotes of stocks show that there is a connection.
  const hasAnyAnswered = keys.length > 0 ? prices.size > 0 : hasRecentStockQuotes();
  recordMarketPollTimes(keys, askedAt, hasAnyAnswered);
  if (hasAnyAnswered) Object.assign(state, { online: true, lastOk: now, lastErr: null });
  else if (keys.length > 0 || state.online) {
    const error = failures.get(keys[0] ?? '');
    state.online = false;
    state.lastErr = (error instanceof Error && error.message) || T('Нет связи с биржей');
  }
  updateAssetPrices();
  markStalePricesInState();
}

async function updatePrices(): Promise<void> {
  if (engine.get() && (engine.stakesStale() || engine.closedTooEarly())) engine.rebuild();
  const keys = listMarketKeysToPoll();
  updateChartPairs();
  const stockQuotes = refreshStockQuotesIfStale();
  const closing = waitAtMost(hasStockHoldings() ? HELD_STOCKS_TIMEOUT : STOCKS_TIMEOUT, stockQuotes).then(closeDays);
  const [responses] = await Promise.all([fetchPrices(keys), waitAtMost(STOCKS_TIMEOUT, stockQuotes)]);
  const wasOffline = state.online === false;
  applyResponses(keys, responses);
  // When the connection is back, the live view is updated at once. If past days still have to be closed, this hides
  // today's change until then, because the old change doesn't fit the new prices.
  if (wasOffline && state.online) runOrLogError('tick', refreshLiveFigures);
  requestMissingMidnightPrices(keys);
  await waitAtMost(CLOSING_TIMEOUT, closing);
}

async function runOnce(): Promise<void> {
  const began = performance.now();
  try {
    await updatePrices();
  } catch (error) {
    console.error('tick', error);
  }
  currentRun = null;
  endedAt = Date.now();
  runOrLogError('tick', refreshLiveFigures);
  // Today's change may be waiting for exchange rates, for example after the device has slept. They are updated now and
  // not only in the next run of the slow loop.
  if (state.catchingUp || isMoreExactMidnightRatePending())
    for (const work of [refreshExchangeRates, updatePastExchangeRates]) ignoreFailure(work());
  runAllOrLogErrors('alerts', [
    () => QZ.alerts?.sample(state.live),
    () => QZ.alerts?.evaluate(state.live),
    () => QZ.alerts?.heartbeat(),
  ]);
  scheduleNextRun(performance.now() - began);
}

/**
 * Runs the price loop once. A call during a run waits for that run instead of starting another. While the app is
 * paused, a run starts only with `isForced`. The loop continues after any error.
 */
export async function updatePricesAndFigures(isForced = false): Promise<void> {
  if (!currentRun && state.paused && !isForced) return;
  // After the device has slept, the old figures must not be shown as current ones.
  if (endedAt !== undefined && isOlderThan(endedAt, DEVICE_SLEEP_THRESHOLD)) runOrLogError('tick', refreshLiveFigures);
  currentRun ??= runOnce();
  await currentRun;
}
