/** The price loop: every few seconds the prices of now, the live view, the alerts. */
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
/** A market that doesn't answer must not hold up the others' prices, nor a long closing any of them. */
const PRICES_MS = 20_000;
const CLOSING_MS = 3000;
const SHARES_MS = 3000;
/** So long yesterday waits for the quotes of what is held: a close without them would be that of the last look. */
const QUOTES_MS = 15_000;
const IN_TRAY_SEC = 15;
/** A timer may go off a moment before the clock gets there. */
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
 * Pages that ask for the same prices while these are on their way get them in one moment. Did the next turn count from
 * there, all pages would fall into step by and by, and the server have them at once. What is slow has its whole pause.
 */
function schedule(tookMs: number): void {
  const pause = pauseMs();
  clearTimeout(timer);
  timer = setTimeout(() => void tick(), tookMs < pause / 2 ? pause - tookMs : pause);
  // Until the next turn yesterday's change would stand there as today's. No page asks for anything at that moment: all would.
  clearTimeout(midnight);
  midnight = setTimeout(() => attempt('midnight', refreshLive), dayEndMs(dayNow()) - Date.now() + TIMER_SLIP);
}

/** Pairs on open charts are asked one by one: an exchange's whole list is seconds old. */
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

/** How the average was made; what it doesn't know stays as it was. */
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
    // A device may have slept before the answer was read.
    const quote = Object.assign(getOrCreateQuote(key), { p, ts: askedAt });
    keepAverage(key);
    fill24(key, quote);
  }
}

/** One market that can't wait for its turn: somebody trades now what nobody has looked at lately. */
export async function fetchPriceNow(key: MarketKey): Promise<void> {
  keepPrices(await ask([key]));
  mapPrices();
  attempt('price', refreshLive);
}

function keep(keys: readonly MarketKey[], answers: Answers): void {
  const now = Date.now();
  const { askedAt, prices, failures } = answers;
  keepPrices(answers);
  // Where no exchange is asked, the shares tell whether there is a connection.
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
  // What stood there without a line isn't shown beside the new prices until the days have closed.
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
  // After a sleep it doesn't wait for the next turn of the slow loop.
  if (state.catchingUp || hasPendingRateUpdate())
    for (const work of [refreshFx, updatePastRates]) ignoreFailure(work());
  attemptAll('alerts', [
    () => QZ.alerts?.sample(state.live),
    () => QZ.alerts?.evaluate(state.live),
    () => QZ.alerts?.heartbeat(),
  ]);
  schedule(performance.now() - began);
}

/** One turn. Asked for while one runs it begins none, and answers when that one has ended; the loop goes on whatever fails. */
export async function tick(force = false): Promise<void> {
  if (!turn && state.paused && !force) return;
  // What was known before a sleep isn't shown as what is so now.
  if (endedAt !== undefined && isOlderThan(endedAt, DEVICE_SLEEP_THRESHOLD)) attempt('tick', refreshLive);
  turn ??= run();
  await turn;
}
