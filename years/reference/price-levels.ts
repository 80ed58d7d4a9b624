/** Whether a coin's price has reached a level, for alerts and orders. */
import { getCoinPrice } from '../world/prices';

export interface PriceLevel {
  coin: string;
  /** Whether the level is reached from below. */
  above: boolean;
  price: number;
}

const STEP_MS = 5000;
/** The greatest age of a price that the app still uses. */
const MAX_PRICE_AGE_MS = 30_000;
const TOLERANCE = 0.001;

/** By how much the price was past the level at each step, as a share of the level. Negative values lie before it. */
function listDistances({ coin, above, price }: PriceLevel, from: number, to: number): number[] {
  const shares: number[] = [];
  for (let at = from; at <= to; at += STEP_MS) shares.push((getCoinPrice(coin, at) / price - 1) * (above ? 1 : -1));
  return shares;
}

/** Whether the app can have seen the price reach the level by this time. */
export function canHaveReached(level: PriceLevel, at: number): boolean {
  return listDistances(level, at - MAX_PRICE_AGE_MS, at).some((share) => share >= -TOLERANCE);
}

/** Whether the price was past the level the whole time, so that the app must have noticed it. */
export function mustHaveReached(level: PriceLevel, from: number, to: number): boolean {
  return listDistances(level, from, to).every((share) => share > TOLERANCE);
}
