/** Fetches the markets' prices of 24 hours ago, and their change since. */
import type { EpochMilliseconds } from '../../diary/types';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { candles } from '../../market/candles';
import { ex, type Ticker24Hours } from '../../market/ex';
import { isFailedJob, runJobsInParallel } from '../../market/requests/job-pool';
import type { StoredCandleRow } from '../../market/bars/candle-rows';
import type { InstrumentKey, MarketKey, QuoteEntry } from '../../market/types';
import { state } from '../state';
import { updateAssetPrices } from './map-prices';
import { refreshLiveFigures } from './refresh-live';

const MAX_PARALLEL_REQUESTS = 4;

/** A new quote has the price 0, which means that the price isn't known yet. */
export function getOrCreateQuote(key: MarketKey): QuoteEntry {
  return (state.quotes[key] ??= { p: 0 });
}

function findRowsAround(key: InstrumentKey, then: EpochMilliseconds): readonly StoredCandleRow[] {
  try {
    const minutes = candles.rows(key, '1m', then - 5 * MINUTE, then + MINUTE);
    return minutes.length > 0 ? minutes : candles.rows(key, '1h', then - 2 * HOUR, then + 1);
  } catch {
    return [];
  }
}

/** Calculates the 24-hour change from stored candles if the exchange hasn't reported it, for example for a new coin. */
export function calculateMissing24HourChange(key: MarketKey, quote: QuoteEntry): void {
  if (!(quote.p > 0) || quote.ch24 != null) return;
  const then = findRowsAround(key.includes(':') ? key : `mexc:${key}`, Date.now() - DAY).at(-1)?.[4];
  if (!then || !(then > 0)) return;
  quote.open = then;
  quote.ch24 = quote.p / then - 1;
}

function storeTicker({ sym, p, open, ch24 }: Ticker24Hours): void {
  const quote = getOrCreateQuote(sym);
  if (ch24 != null) quote.ch24 = ch24;
  if (open != null) quote.open = open;
  if (!quote.p) Object.assign(quote, { p, ts: Date.now() });
  calculateMissing24HourChange(sym, quote);
}

/**
 * Fetches the 24-hour change of several markets, and updates the prices of assets and the screen. Markets whose request
 * fails keep their earlier values.
 */
export async function fetch24HourChanges(keys: readonly MarketKey[]): Promise<void> {
  await ex.prefetch(keys);
  const tickers = await runJobsInParallel(keys, MAX_PARALLEL_REQUESTS, (key) => ex.ticker24(key));
  for (const ticker of tickers) if (!isFailedJob(ticker) && ticker.sym) storeTicker(ticker);
  updateAssetPrices();
  refreshLiveFigures();
}
