/**
 * Checks the balances that blockchain nodes report for a wallet, converts them from a coin's smallest unit, such as
 * satoshi, to coins, and creates the wallet's holdings.
 */
import { DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { createHolding } from '../connection/coins';
import { parseNumberOrZero, getFirstNonEmptyText } from '../connection/parse-fields';
import type { LinkedAccountSnapshot } from '../connection/types';

/**
 * The number of units of a coin. `pricedAs` is another coin whose price is used, for example BTC for a wrapped bitcoin.
 */
export type CoinBalance = readonly [code: string, units: number, pricedAs?: string | null];

/**
 * What is read from a blockchain for a wallet address. The other fields of the wallet's snapshot are the same for all
 * blockchains.
 */
export interface NetworkReading extends Partial<Pick<LinkedAccountSnapshot, 'moves' | 'commit'>> {
  balances: readonly CoinBalance[];
}

/**
 * Whether a value is a number or a text with a number, and isn't negative. A missing balance must not be read as zero.
 */
export function isNonNegativeNumeric(value: unknown): boolean {
  return /^\d/.test(getFirstNonEmptyText(value)) && Number.isFinite(Number(value));
}

/**
 * Converts an amount from the smallest unit of a coin, such as satoshi, to whole coins. `amount` is a decimal number,
 * or a hex number that begins with "0x". The result is exact to about fifteen digits.
 */
export function convertFromSmallestUnits(amount: unknown, decimals: unknown): number {
  return parseNumberOrZero(amount) / 10 ** parseNumberOrZero(decimals);
}

/** Creates one holding for each code and leaves out coins with a balance of zero. */
export function createHoldingsFromBalances(balances: readonly CoinBalance[]): LinkedAccountSnapshot['holdings'] {
  const holdings = new Map<string, LinkedAccountSnapshot['holdings'][number]>();
  for (const [code, units, pricedAs] of balances) {
    if (units > 0)
      holdings.set(
        code,
        createHolding(code, (holdings.get(code)?.qty ?? 0) + units, `${pricedAs ?? code}USDT`, DEFAULT_EXCHANGE),
      );
  }
  return [...holdings.values()];
}
