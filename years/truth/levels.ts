/** Whether a coin's price has reached a level, for alerts and orders. */
import { coinAt } from '../world/prices';

export interface Level {
  coin: string;
  /** Whether the level is reached from below. */
  above: boolean;
  price: number;
}

const STEP = 5000;
/** The greatest age of a price that the app still uses. */
const SEEN_MS = 30_000;
const HAIR = 0.001;

/** By how much the price was past the level at each step, as a share of the level. Negative values lie before it. */
function past({ coin, above, price }: Level, from: number, to: number): number[] {
  const shares: number[] = [];
  for (let at = from; at <= to; at += STEP) shares.push((coinAt(coin, at) / price - 1) * (above ? 1 : -1));
  return shares;
}

/** Whether the app can have seen the price reach the level by this time. */
export function mayBeReached(level: Level, at: number): boolean {
  return past(level, at - SEEN_MS, at).some((share) => share >= -HAIR);
}

/** Whether the price was past the level the whole time, so that the app must have noticed it. */
export function mustBeReached(level: Level, from: number, to: number): boolean {
  return past(level, from, to).every((share) => share > HAIR);
}
