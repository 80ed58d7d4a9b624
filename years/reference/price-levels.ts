/** Tells whether a coin's simulated price has reached the level of an alert or an order. */
import { getCoinPrice } from '../world/prices';

export interface PriceLevel {
  coin: string;
  /** Whether the price has to rise to reach the level. Otherwise it has to fall. */
  above: boolean;
  price: number;
}

const STEP_MS = 5000;
/** The greatest age of a price that the app still uses. */
const MAX_PRICE_AGE_MS = 30_000;
const TOLERANCE = 0.001;

/**
 * Returns how far the price was past the level, as a share of the level, once for every five seconds of a period. A
 * negative value means that the price hadn't reached the level.
 */
function listDistances({ coin, above, price }: PriceLevel, from: number, to: number): number[] {
  const shares: number[] = [];
  for (let at = from; at <= to; at += STEP_MS) shares.push((getCoinPrice(coin, at) / price - 1) * (above ? 1 : -1));
  return shares;
}

/**
 * Returns whether the price reached the level, or came within 0.1 % of it, at any time in the 30 seconds before `at`.
 * The app may still use a price of that age.
 */
export function canHaveReached(level: PriceLevel, at: number): boolean {
  return listDistances(level, at - MAX_PRICE_AGE_MS, at).some((share) => share >= -TOLERANCE);
}

/**
 * Returns whether the price was past the level by more than 0.1 % during the whole period, so that the app must have
 * noticed it.
 */
export function mustHaveReached(level: PriceLevel, from: number, to: number): boolean {
  return listDistances(level, from, to).every((share) => share > TOLERANCE);
}
