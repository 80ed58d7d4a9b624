/** Binance's spot pairs with their prices: they tell which pairs a coin has, and stand in for a quote that the app lacks. */
import type { EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { ex } from '../../market/ex';
import { USD_LIKE } from '../link/coins';
import { parseNumberOrZero } from '../link/parse-fields';

/** The coins against which pairs are read. None ends another, so a symbol tells its two coins. */
export const QUOTES = ['USDT', 'USDC', 'FDUSD', 'BTC', 'BNB', 'ETH'];

export interface TradingPair {
  sym: string;
  b: string;
  q: string;
}

/** By symbol; null while the list has never come. */
export type PairPrices = ReadonlyMap<string, number> | null;

const KEPT_MS = 6 * HOUR;
let known: { at: EpochMilliseconds; px: PairPrices } = { at: 0, px: null };

/** Never fails. */
export async function market(): Promise<typeof known> {
  if (known.px && !isOlderThan(known.at, KEPT_MS)) return known;
  try {
    const listed = await ex.guarded('binance', () => ex.adapters.binance.symbols());
    const px = new Map(listed.map(({ sym, p }) => [sym.toUpperCase(), parseNumberOrZero(p)]));
    if (px.size > 0) known = { at: Date.now(), px };
  } catch {
    // The old list is better than none, and the next reading asks again.
  }
  return known;
}

export function pairs(code: string, px: PairPrices): TradingPair[] {
  if (code === 'USDT') return [];
  const all = QUOTES.filter((q) => q !== code).map((q) => ({ sym: code + q, b: code, q }));
  return all.filter(({ sym, q }) => (px ? px.has(sym) : q === 'USDT'));
}

/** None for what is no symbol of a pair that is read. */
export function parsePairSymbol(sym: string): TradingPair[] {
  const q = /^[A-Z0-9]+$/.test(sym) && QUOTES.find((quote) => sym.endsWith(quote) && sym !== quote);
  return q ? [{ sym, b: sym.slice(0, -q.length), q }] : [];
}

/** 0 when the list doesn't tell. */
export function usd(code: string, px: PairPrices): number {
  if (USD_LIKE.has(code)) return 1;
  const of = (sym: string): number => Math.max(0, px?.get(sym) ?? 0);
  return of(`${code}USDT`) || of(`${code}USDC`) || of(`${code}FDUSD`) || of(`${code}BTC`) * of('BTCUSDT');
}
