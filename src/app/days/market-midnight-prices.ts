/**
 * Finds what each market's price was at the last midnight: first in the candles on the device, then at the data source.
 */
import { isPricedByCryptoExchange, isPricedByStockExchange } from '../../diary/document/price-sources';
import { engine } from '../../diary/engine';
import type { Asset, EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { addDays, getToday } from '../../foundation/time/days';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { emit } from '../../foundation/bus';
import { ignoreFailure } from '../../foundation/time/waiting';
import { candles } from '../../market/candles';
import { ex } from '../../market/ex';
import { runJobsInParallel } from '../../market/requests/job-pool';
import type { Instrument, MarketKey } from '../../market/types';
import { findPriceAtMomentOrZero, getMidnightPrice, cacheMidnightPrice, getLastMidnight } from './day-change';
import { isMidnightPriceMissing, fetchStockMidnightPrices } from './fetch-midnight-prices';

/** How long a market isn't requested again after a response without the needed candle. */
const RETRY_INTERVAL = 10 * MINUTE;
/** How long a market isn't requested again after a request that got no response. */
const NO_ANSWER_RETRY_INTERVAL = MINUTE;
/** The minimum time between two searches of `requestMissingMidnightPrices` for the same market's price. */
const SEARCH_INTERVAL = MINUTE / 2;
const MAX_PARALLEL_REQUESTS = 2;

/**
 * Candle lengths, the longest first. In UTC, candles begin at multiples of their length. The longest candle that can
 * begin at the local midnight is requested.
 */
const CANDLE_LENGTHS = [
  ['1D', DAY],
  ['1h', HOUR],
  ['15m', 15 * MINUTE],
] as const;

const requestedAt = new Map<MarketKey, EpochMilliseconds>();
const searchedAt = new Map<MarketKey, EpochMilliseconds>();
const unanswered = new Set<MarketKey>();

/** The price at midnight from stored candles; 0 when there is none. */
function findStoredPrice({ key }: Instrument, midnight: EpochMilliseconds): number {
  try {
    for (const [timeframe, length] of [
      ['1D', DAY],
      ['1h', HOUR],
      ['1m', MINUTE],
    ] as const) {
      // A candle that was stored while it was still open has no final close. In that case only a candle that begins at
      // midnight or later is used.
      const from = candles.settledTo(key, timeframe) >= midnight ? midnight - length : midnight;
      const rows = candles.rows(key, timeframe, from, midnight + length);
      const base = findPriceAtMomentOrZero(
        rows.map(([t, o, , , c]) => ({ t, o, c })),
        midnight,
        length,
      );
      if (base) return base;
    }
  } catch {
    // An archive that can't be read counts as empty.
  }
  return 0;
}

function getInstrument(key: MarketKey): Instrument {
  const market = ex.parse(key);
  return candles.instrument(market.ex, market.sym);
}

async function fetchMidnightPriceOfMarket(key: MarketKey, midnight: EpochMilliseconds): Promise<boolean> {
  requestedAt.set(key, Date.now());
  unanswered.add(key);
  await candles.calm();
  const [timeframe, length] = CANDLE_LENGTHS.find((one) => midnight % one[1] === 0) ?? CANDLE_LENGTHS[2];
  const end = Math.min(Date.now() + 1, midnight + length);
  const rows = await candles.direct(getInstrument(key), timeframe, midnight - length, end);
  unanswered.delete(key);
  const base = findPriceAtMomentOrZero(rows, midnight, length);
  if (base) cacheMidnightPrice(key, midnight, base);
  return base > 0;
}

/**
 * Finds the markets' prices at the last midnight, which `getMidnightPrice` then returns. Returns how many of them were
 * fetched from a data source.
 */
export async function fetchMidnightPrices(keys: readonly MarketKey[]): Promise<number> {
  const midnight = getLastMidnight();
  const unknown: MarketKey[] = [];
  for (const key of keys) {
    if (getMidnightPrice(key) !== null) continue;
    const base = findStoredPrice(getInstrument(key), midnight);
    if (base) cacheMidnightPrice(key, midnight, base);
    else if (isOlderThan(requestedAt.get(key), unanswered.has(key) ? NO_ANSWER_RETRY_INTERVAL : RETRY_INTERVAL))
      unknown.push(key);
  }
  const answers = await runJobsInParallel(unknown, MAX_PARALLEL_REQUESTS, (key) =>
    fetchMidnightPriceOfMarket(key, midnight),
  );
  const found = answers.filter((answer) => answer === true).length;
  if (found > 0) emit('quotes:heard');
  return found;
}

function isMidnightPriceUnknown(asset: Asset): boolean {
  if (isPricedByStockExchange(asset)) return isMidnightPriceMissing(asset, getLastMidnight());
  const key = isPricedByCryptoExchange(asset) ? engine.mk(asset) : null;
  return key !== null && getMidnightPrice(key) === null;
}

/**
 * The held assets whose price at the last midnight isn't known. Only the first day of a diary needs these prices.
 * Later, today's change is calculated from the closing prices of the day before, and the list is empty.
 */
export function listAssetsMissingFirstMidnightPrice(): Asset[] {
  if (engine.lastClosed()) return [];
  const held = [...engine.idsNow()].flatMap((id) => engine.asset(id) ?? []);
  return held.filter(isMidnightPriceUnknown);
}

/** On a diary's first day, fetches the missing prices of held assets at the last midnight. */
export async function fetchMissingFirstMidnightPrices(): Promise<void> {
  const unknown = listAssetsMissingFirstMidnightPrice();
  if (unknown.length === 0) return;
  const [stocks, coins] = [unknown.filter(isPricedByStockExchange), unknown.filter(isPricedByCryptoExchange)];
  const day = addDays(getToday(), -1);
  await Promise.all([
    fetchMidnightPrices(coins.flatMap((coin) => engine.mk(coin) ?? [])),
    fetchStockMidnightPrices(stocks.map((stock) => ({ stock, day }))),
  ]);
  if (listAssetsMissingFirstMidnightPrice().length < unknown.length) emit('quotes:heard');
}

/**
 * Starts a search for the prices that the given markets had at the last midnight, if they aren't known yet, for example
 * because a market is new or a new day has begun. This function is called at every price update, but searches for the
 * same market's price at most once in `SEARCH_INTERVAL`.
 */
export function requestMissingMidnightPrices(keys: readonly MarketKey[]): void {
  const due = keys.filter((key) => getMidnightPrice(key) === null && isOlderThan(searchedAt.get(key), SEARCH_INTERVAL));
  for (const key of due) searchedAt.set(key, Date.now());
  if (due.length > 0) ignoreFailure(fetchMidnightPrices(due));
}
