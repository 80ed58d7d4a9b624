/** The default exchange's public market data, and the app's one limiter of parallel work. */
import { longAgo } from '../foundation/time/age';
import { DAY, HOUR, MINUTE, WEEK } from '../foundation/time/durations';
import { QZ } from '../foundation/qz';
import { mexcSpot, PAGE } from './exchanges/adapters/mexc';
import { isShare } from './exchanges/exchanges';
import { ask } from './exchanges/page-adapters';
import { failed, pool } from './asking/pool';
import type { Candles } from './types';
import { pagedCandles } from './bars/windows';

export interface PairEntry {
  sym: string;
  base: string;
  p: number | null;
  /** A tokenised share. */
  stock: boolean;
  /** Of the average: who made its price. */
  venues?: string[];
}

const INTERVAL_MS: Readonly<Record<string, number | undefined>> = {
  '1m': MINUTE,
  '5m': 5 * MINUTE,
  '15m': 15 * MINUTE,
  '30m': 30 * MINUTE,
  '60m': HOUR,
  '4h': 4 * HOUR,
  '1d': DAY,
  '1W': WEEK,
};
const WINDOWS_AT_ONCE = 3;
const DIRECTORY_MS = 6 * HOUR;

const spot = mexcSpot(ask);
let directory: { at: number; pairs: PairEntry[] } | undefined;

/** Last prices by symbol, in the exchange's order. */
async function allPrices(): Promise<Record<string, number>> {
  const prices = Object.create(null) as Record<string, number>;
  for (const { sym, p } of await spot.pairs()) if (p !== null) prices[sym] = p;
  return prices;
}

async function klinesRange(symbol: string, interval: string, start: number, end: number): Promise<Candles> {
  const pages = { length: INTERVAL_MS[interval] ?? MINUTE, perPage: PAGE, atOnce: WINDOWS_AT_ONCE };
  return pagedCandles({ from: start, to: end }, pages, ({ from, to }) => spot.klines(symbol, interval, from, to));
}

/** Every pair against USDT. */
async function symbols(): Promise<PairEntry[]> {
  if (directory && !longAgo(directory.at, DIRECTORY_MS)) return directory.pairs;
  const pairs = Object.entries(await allPrices()).flatMap(([sym, p]) => {
    if (!sym.endsWith('USDT')) return [];
    const base = sym.slice(0, -4);
    return [{ sym, base, p, stock: isShare(base) }];
  });
  directory = { at: Date.now(), pairs };
  return pairs;
}

export const mexc = {
  INTERVAL_MS,
  PAGE,
  price: spot.price,
  ticker24: spot.ticker24,
  klines: spot.klines,
  allPrices,
  klinesRange,
  symbols,
  pool,
  failed,
};
QZ.mexc = mexc;
