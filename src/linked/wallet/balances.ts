import { hold } from '../link/coins';
import { parseNumberOrZero, toText } from '../link/parse-fields';
import type { LinkedAccountSnapshot } from '../link/types';

/** A wrapped coin is priced as the one that it wraps. */
export type CoinBalance = readonly [code: string, units: number, pricedAs?: string | null];

/** What a network's reader finds; the rest of a snapshot is the same for all. */
export interface NetworkReading extends Partial<Pick<LinkedAccountSnapshot, 'moves' | 'commit'>> {
  balances: readonly CoinBalance[];
}

/** An answer without the coin's figure doesn't say that there is nothing. */
export function isNumericText(value: unknown): boolean {
  return /^\d/.test(toText(value)) && Number.isFinite(Number(value));
}

/** From the smallest unit, written in decimal or after "0x". Fifteen digits are enough for a balance. */
export function fromSmallestUnits(amount: unknown, decimals: unknown): number {
  return parseNumberOrZero(amount) / 10 ** parseNumberOrZero(decimals);
}

/** One for each code. A coin at zero is no asset. */
export function toHoldings(balances: readonly CoinBalance[]): LinkedAccountSnapshot['holdings'] {
  const holdings = new Map<string, LinkedAccountSnapshot['holdings'][number]>();
  for (const [code, units, pricedAs] of balances) {
    if (units > 0)
      holdings.set(code, hold(code, (holdings.get(code)?.qty ?? 0) + units, `${pricedAs ?? code}USDT`, 'mexc'));
  }
  return [...holdings.values()];
}
