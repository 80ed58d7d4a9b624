/** The price loop: every few seconds it updates the current prices, the live view and the alerts. */
import { engine } from '../../diary/engine';
import type { EpochMilliseconds } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { isOlderThan } from '../../foundation/time/age';
import { dayEndMs, dayNow } from '../../foundation/time/days';
import { waitAtMost, ignoreFailure } from '../../foundation/time/waiting';
import { ex } from '../../market/ex';
import { pool } from '../../market/requests/job-pool';
import type { MarketKey } from '../../market/types';
import { attempt, attemptAll } from '../attempt';
import { isAutomaticWorkAllowed } from '../automatic-work';
import { hasPendingRateUpdate } from '../days/pending-today-change';
import { closeMissing } from '../days/day-closing';
import { fetchMissingOpenPrices, refreshDayOpenPrices } from '../days/open-prices';
import { fillDayPrices } from '../days/day-repair';
import { refreshFx } from '../rates/fx-rates';
import { state } from '../state';
import { DEVICE_SLEEP_THRESHOLD } from '../keep-waiting';
import { recordPolledMarkets } from './polled-markets';
import { background } from './background';
import { mapPrices, markStalePrices } from './map-prices';
import { symbolsToPoll } from './market-keys';
import { refreshLive } from './refresh-live';
import { updatePastRates } from './slow-loop';
import { fill24, getOrCreateQuote } from './tickers';
import { refreshStaleShareQuotes, holdsShares, hasRecentShareQuotes } from './tv-loop';

const AT_ONCE = 6;
/**
 * How long a run waits for prices, for the closing of days and for shares. A market that doesn't answer must not hold
 * up the other prices.
 */
const PRICES_MS = 20_000;
const CLOSING_MS = 3000;
const SHARES_MS = 3000;
/**
 * How long the closing of yesterday waits for the quotes of held shares. Without them it would use the last price that
 * was seen.
 */
const QUOTES_MS = 15_000;
const IN_TRAY_SEC = 15;
/** A timer may fire a little before the clock reaches its time. */
const TIMER_SLIP = 20;

let turn: Promise<void> | null = null;
let endedAt: EpochMilliseconds | undefined;
let timer: ReturnType<typeof setTimeout> | undefined;
let midnight: ReturnType<typeof setTimeout> | undefined;

function pauseMs(): number {
  const seconds = Math.max(2, Number(engine.get()?.settings.pollSec) || 5);
  return 1000 * (background() ? Math.max(IN_TRAY_SEC, seconds) : seconds);
}

/**
 * The pause is counted from the start of a run. Counted from its end, pages that share a response would gradually run
 * in step, and send all their requests at once. After a slow run the full pause follows.
 */
function schedule(tookMs: number): void {
  const pause = pauseMs();
  clearTimeout(timer);
  timer = setTimeout(() => void tick(), tookMs < pause / 2 ? pause - tookMs : pause);
  // Without this, yesterday's change would be shown as today's until the next run. Nothing is requested at midnight,
  // because all pages would do so at once.
  clearTimeout(midnight);
  midnight = setTimeout(() => attempt('midnight', refreshLive), dayEndMs(dayNow()) - Date.now() + TIMER_SLIP);
}

/** Pairs on open charts are requested one by one, because an exchange's complete price list is some seconds old. */
function tellHotPairs(): void {
  const markets = Object.keys(state.watch).map((key) => ex.parse(key));
  ex.hot = Object.fromEntries(markets.filter((market) => market.ex === 'aggregate').map(({ sym }) => [sym, 1]));
}

async function closeDays(): Promise<void> {
  if (!isAutomaticWorkAllowed()) return;
  try {
    await closeMissing();
    await fetchMissingOpenPrices();
    await fillDayPrices();
  } catch (error) {
    console.error('close', error);
  }
}

interface Answers {
  askedAt: EpochMilliseconds;
  prices: Map<MarketKey, number>;
  failures: Map<MarketKey, unknown>;
}

async function ask(keys: readonly MarketKey[]): Promise<Answers> {
  const answers: Answers = { askedAt: Date.now(), prices: new Map(), failures: new Map() };
  const asking = async (): Promise<void> => {
    await ex.prefetch(keys);
    await pool(keys, AT_ONCE, async (key) => {
      try {
        const price = await ex.price(key);
        if (Number.isFinite(price) && price > 0) answers.prices.set(key, price);
      } catch (error) {
        answers.failures.set(key, error);
      }
    });
  };
  await waitAtMost(PRICES_MS, asking());
  return answers;
}

/** Stores how the average price was calculated. Values that are missing stay as they were. */
function keepAverage(key: MarketKey): void {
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

function keepPrices({ askedAt, prices }: Answers): void {
  for (const [key, p] of prices) {
    // The time of the request counts, because the device may have slept before the response was read.
    const quote = Object.assign(getOrCreateQuote(key), { p, ts: askedAt });
    keepAverage(key);
    fill24(key, quote);
  }
}

/** Fetches one market's price at once, for a trade in an instrument that isn't polled. */
export async function fetchPriceNow(key: MarketKey): Promise<void> {
  keepPrices(await ask([key]));
  mapPrices();
  attempt('price', refreshLive);
}

function keep(keys: readonly MarketKey[], answers: Answers): void {
  const now = Date.now();
  const { askedAt, prices, failures } = answers;
  keepPrices(answers);
  // If no exchange is polled, the quotes of shares show whether there is a connection.
  const answered = keys.length > 0 ? prices.size > 0 : hasRecentShareQuotes();
  recordPolledMarkets(keys, askedAt, answered);
  if (answered) Object.assign(state, { online: true, lastOk: now, lastErr: null });
  else if (keys.length > 0 || state.online) {
    const error = failures.get(keys[0] ?? '');
    state.online = false;
    state.lastErr = (error instanceof Error && error.message) || T('Нет связи с биржей');
  }
  mapPrices();
  markStalePrices();
}

async function prices(): Promise<void> {
  if (engine.get() && (engine.stakesStale() || engine.closedTooEarly())) engine.rebuild();
  const keys = symbolsToPoll();
  tellHotPairs();
  const shares = refreshStaleShareQuotes();
  const closing = waitAtMost(holdsShares() ? QUOTES_MS : SHARES_MS, shares).then(closeDays);
  const [answers] = await Promise.all([ask(keys), waitAtMost(SHARES_MS, shares)]);
  const wasDead = state.online === false;
  keep(keys, answers);
  // After the connection has come back, the old change is hidden until the days are closed. It doesn't fit the new
  // prices.
  if (wasDead && state.online) attempt('tick', refreshLive);
  refreshDayOpenPrices(keys);
  await waitAtMost(CLOSING_MS, closing);
}

async function run(): Promise<void> {
  const began = performance.now();
  try {
    await prices();
  } catch (error) {
    console.error('tick', error);
  }
  turn = null;
  endedAt = Date.now();
  attempt('tick', refreshLive);
  // After a sleep, exchange rates are updated without waiting for the slow loop.
  if (state.catchingUp || hasPendingRateUpdate())
    for (const work of [refreshFx, updatePastRates]) ignoreFailure(work());
  attemptAll('alerts', [
    () => QZ.alerts?.sample(state.live),
    () => QZ.alerts?.evaluate(state.live),
    () => QZ.alerts?.heartbeat(),
  ]);
  schedule(performance.now() - began);
}

/**
 * Runs the price loop once. A call during a run doesn't start another one but waits for it. The loop continues after
 * any error.
 */
export async function tick(isForced = false): Promise<void> {
  if (!turn && state.paused && !isForced) return;
  // After a sleep, old figures must not be shown as current ones.
  if (endedAt !== undefined && isOlderThan(endedAt, DEVICE_SLEEP_THRESHOLD)) attempt('tick', refreshLive);
  turn ??= run();
  await turn;
}
