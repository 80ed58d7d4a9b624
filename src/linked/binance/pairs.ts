/**
 * The spot pairs of Binance with their prices. They show in which pairs a coin is traded, and give a price for coins
 * that the app has no quote of.
 */
import type { EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { ex } from '../../market/ex';
import { DOLLAR_LIKE_CURRENCIES } from '../connection/coins';
import { parseNumberOrZero } from '../connection/parse-fields';

/**
 * The quote currencies of the pairs whose trades are read. None of these codes ends with another one, so the end of a
 * symbol identifies its quote currency.
 */
export const QUOTE_CURRENCIES = ['USDT', 'USDC', 'FDUSD', 'BTC', 'BNB', 'ETH'];

export interface TradingPair {
  sym: string;
  b: string;
  q: string;
}

/** The prices of Binance's spot pairs by symbol, or null if they were never loaded. */
export type PairPrices = ReadonlyMap<string, number> | null;

const MAX_AGE = 6 * HOUR;
let cachedPrices: { at: EpochMilliseconds; px: PairPrices } = { at: 0, px: null };

/**
 * Returns the prices of all pairs, cached for some hours. If the request fails, returns the old prices, or null in `px`
 * if there are none.
 */
export async function loadPairPrices(): Promise<typeof cachedPrices> {
  if (cachedPrices.px && !isOlderThan(cachedPrices.at, MAX_AGE)) return cachedPrices;
  try {
    const listed = await ex.guarded('binance', () => ex.adapters.binance.symbols());
    const px = new Map(listed.map(({ sym, p }) => [sym.toUpperCase(), parseNumberOrZero(p)]));
    if (px.size > 0) cachedPrices = { at: Date.now(), px };
  } catch {
    // If the request fails, the old list is returned, and the next call tries again.
  }
  return cachedPrices;
}

/**
 * Returns the pairs of a coin with the currencies in `QUOTE_CURRENCIES`; none for USDT. If the list of pairs was never
 * loaded, returns only the pair with USDT, or with `includesUncertain` also those that may not exist.
 */
export function listPairsOfCoin(code: string, prices: PairPrices, includesUncertain = false): TradingPair[] {
  if (code === 'USDT') return [];
  const all = QUOTE_CURRENCIES.filter((q) => q !== code).map((q) => ({ sym: code + q, b: code, q }));
  return all.filter(({ sym, q }) => (prices ? prices.has(sym) : includesUncertain || q === 'USDT'));
}

/**
 * Splits a symbol such as "BTCUSDT" into its two coins. Returns a list with this pair, or an empty list if its quote
 * currency isn't in `QUOTE_CURRENCIES`.
 */
export function parsePairSymbolOrEmpty(symbol: string): TradingPair[] {
  const q = /^[A-Z0-9]+$/.test(symbol) && QUOTE_CURRENCIES.find((quote) => symbol.endsWith(quote) && symbol !== quote);
  return q ? [{ sym: symbol, b: symbol.slice(0, -q.length), q }] : [];
}

/**
 * The price of a coin in dollars, or 0 if `prices` has no suitable pair. Dollar stablecoins always have the price 1.
 */
export function getCoinPriceInDollars(code: string, prices: PairPrices): number {
  if (DOLLAR_LIKE_CURRENCIES.has(code)) return 1;
  const getPrice = (sym: string): number => Math.max(0, prices?.get(sym) ?? 0);
  return (
    getPrice(`${code}USDT`) ||
    getPrice(`${code}USDC`) ||
    getPrice(`${code}FDUSD`) ||
    getPrice(`${code}BTC`) * getPrice('BTCUSDT')
  );
}
