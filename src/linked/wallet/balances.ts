import { hold } from '../link/coins';
import { numberOf, textOf } from '../link/fields';
import type { Snapshot } from '../link/types';

/** A wrapped coin is priced as the one that it wraps. */
export type Balance = readonly [code: string, units: number, pricedAs?: string | null];

/** What a network's reader finds; the rest of a snapshot is the same for all. */
export interface NetworkReading extends Partial<Pick<Snapshot, 'moves' | 'commit'>> {
  balances: readonly Balance[];
}

/** An answer without the coin's figure doesn't say that there is nothing. */
export function isFigure(value: unknown): boolean {
  return /^\d/.test(textOf(value)) && Number.isFinite(Number(value));
}

/** From the smallest unit, written in decimal or after "0x". Fifteen digits are enough for a balance. */
export function unitsOf(amount: unknown, decimals: unknown): number {
  return numberOf(amount) / 10 ** numberOf(decimals);
}

/** One for each code. A coin at zero is no asset. */
export function holdingsOf(balances: readonly Balance[]): Snapshot['holdings'] {
  const holdings = new Map<string, Snapshot['holdings'][number]>();
  for (const [code, units, pricedAs] of balances) {
    if (units > 0)
      holdings.set(code, hold(code, (holdings.get(code)?.qty ?? 0) + units, `${pricedAs ?? code}USDT`, 'mexc'));
  }
  return [...holdings.values()];
}
