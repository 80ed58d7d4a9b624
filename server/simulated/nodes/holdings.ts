/**
 * Generates the transfers and balances of wallet addresses from the address, the coin and the time, so nothing has to
 * be stored.
 */
import { DAY } from '../../../src/foundation/time/durations';
import { getCoinPriceSeries } from '../coins';
import { createSeededRandomSource } from '../random';

const FIRST_TRANSFER_AT = Date.UTC(2025, 0, 1);
const TRANSFER_INTERVAL = 9 * DAY;

export interface CoinTransfer {
  ts: number;
  /** The number of transferred units; negative for an outgoing transfer. */
  units: number;
}

/**
 * The transfers of a coin, oldest first. `wallet` is the wallet's address. If one address has several holdings of the
 * same coin, the caller adds a different text to the address for each.
 */
export function generateTransfers(wallet: string, coin: string, now: number): CoinTransfer[] {
  const px = coin === 'USDT' ? 1 : getCoinPriceSeries(coin).at(FIRST_TRANSFER_AT);
  const all: CoinTransfer[] = [];
  for (let index = 0, held = 0; ; index++) {
    const next = createSeededRandomSource(`${wallet}/${coin}/${index}`);
    const ts = FIRST_TRANSFER_AT + Math.floor((index + next()) * TRANSFER_INTERVAL);
    if (ts > now) return all;
    const size = Number(((20 + next() * 200) / px).toPrecision(3));
    const units = next() < 0.4 && held > 2 * size ? -size : size;
    held += units;
    all.push({ ts, units });
  }
}

/**
 * Returns the address's balance of a coin at the time `now`. The result is an integer, so with 8 `decimals` one coin is
 * 100,000,000.
 */
export function calculateBalanceInSmallestUnits(wallet: string, coin: string, decimals: number, now: number): bigint {
  const units = generateTransfers(wallet, coin, now).reduce((sum, one) => sum + one.units, 0);
  return (BigInt(Math.round(units * 1e6)) * 10n ** BigInt(decimals)) / 1_000_000n;
}

/** Whether the address holds a token. Each address has only some of a network's tokens. */
export function holdsToken(wallet: string, coin: string): boolean {
  return createSeededRandomSource(`${wallet}/${coin}`)() < (coin === 'USDT' ? 0.7 : 0.25);
}
