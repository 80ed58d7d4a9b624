/** Fetches each market's prices of the last 24 hours for the sparklines in the lists of assets and quotes. */
import { DAY } from '../../foundation/time/durations';
import { emit } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { candles } from '../../market/candles';
import { ex } from '../../market/ex';
import { runJobsInParallel } from '../../market/requests/job-pool';
import type { Candle, MarketKey } from '../../market/types';
import { runOrLogError } from '../run-or-log-error';
import { updateSideBarQuotes } from '../quotes/side-bar-quotes';
import { state } from '../state';
import { views } from '../views';
import { getOrCreateQuote } from './tickers';

const ENOUGH_HOURS = 20;
const MAX_PARALLEL_REQUESTS = 2;

async function fetchLastDay(key: MarketKey): Promise<readonly Candle[]> {
  const market = ex.parse(key);
  const from = Date.now() - DAY;
  const stored = candles.rangeCached(candles.instrument(market.ex, market.sym), '1h', from);
  if (stored.length >= ENOUGH_HOURS) return stored;
  await candles.calm();
  return ex.klinesRange(key, '60m', from, Date.now() + 1, { bg: true });
}

export async function fetchSparklines(keys: readonly MarketKey[]): Promise<void> {
  await runJobsInParallel(keys, MAX_PARALLEL_REQUESTS, async (key) => {
    const hours = await fetchLastDay(key);
    if (hours.length > 0) getOrCreateQuote(key).spark = hours.map(({ c }) => c);
  });
  emit('quotes');
  const { live, view } = state;
  if (live && view !== null && !QZ.term?.isOn()) runOrLogError('update', () => views[view]?.update(live));
  updateSideBarQuotes();
}
