/**
 * The module `mexc`: prices and candles of the default exchange, with its own interval codes. The app itself uses the
 * module `ex`. This module is for scripts that call the app's modules from outside.
 */
import { MINUTE } from '../foundation/time/durations';
import { QZ } from '../foundation/qz';
import { isFailedJob, runJobsInParallel } from './requests/job-pool';
import { parseMexcTimeframe, getFixedTimeframeLengthMs } from './bars/intervals';
import { DEFAULT_EXCHANGE } from './exchanges/exchanges';
import {
  fetchExchangeCandles,
  fetchExchangeUsdtPairs,
  fetchExchangePrice,
  fetchExchangeTicker,
} from './exchanges/one-exchange';
import { exchangeAdapters } from './exchanges/page-adapters';
import type { Candle, Candles } from './types';

const mexcAdapter = exchangeAdapters[DEFAULT_EXCHANGE];
const createMarket = (sym: string) => ({ ex: DEFAULT_EXCHANGE, sym });

/** Returns the last prices by symbol, in the exchange's order. */
async function allPrices(): Promise<Record<string, number>> {
  const prices = Object.create(null) as Record<string, number>;
  for (const { sym, p } of await mexcAdapter.symbols()) if (p !== null) prices[sym] = p;
  return prices;
}

/** Returns the candles of one request. Without a start, these are the latest candles before the end. */
function klines(symbol: string, interval: string, start?: number, end = Date.now()): Promise<Candle[]> {
  const tf = parseMexcTimeframe(interval);
  return mexcAdapter.klines(
    symbol,
    tf,
    start ?? end - mexcAdapter.max * (getFixedTimeframeLengthMs(tf) ?? MINUTE),
    end,
  );
}

export const mexc = {
  INTERVAL_MS: Object.fromEntries(
    Object.entries(mexcAdapter.iv).map(([tf, code]) => [code, getFixedTimeframeLengthMs(tf)]),
  ),
  PAGE: mexcAdapter.max,
  price: (symbol: string): Promise<number> => fetchExchangePrice(createMarket(symbol)),
  ticker24: async (symbol: string) => ({ sym: symbol, ...(await fetchExchangeTicker(createMarket(symbol))) }),
  allPrices,
  klines,
  klinesRange: (symbol: string, interval: string, start: number, end: number): Promise<Candles> =>
    fetchExchangeCandles(createMarket(symbol), interval, start, end),
  symbols: () => fetchExchangeUsdtPairs(DEFAULT_EXCHANGE),
  pool: runJobsInParallel,
  failed: isFailedJob,
};
QZ.mexc = mexc;
