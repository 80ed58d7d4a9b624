/** Whether a coin's price has reached a level: whoever waits for it is told once it has, and never before. */
import { coinAt } from '../world/prices';

export interface Level {
  coin: string;
  /** It waits for a price that is as high, or else for one as low. */
  above: boolean;
  price: number;
}

const STEP = 5000;
/** A price on the screen is as old at most. */
const SEEN_MS = 30_000;
const HAIR = 0.001;

/** By how much the price was past the level, as a share of it, at each moment of a while. */
function past({ coin, above, price }: Level, from: number, to: number): number[] {
  const shares: number[] = [];
  for (let at = from; at <= to; at += STEP) shares.push((coinAt(coin, at) / price - 1) * (above ? 1 : -1));
  return shares;
}

/** An app that says so at this moment may have seen it. */
export function mayBeReached(level: Level, at: number): boolean {
  return past(level, at - SEEN_MS, at).some((share) => share >= -HAIR);
}

/** No app that was looking the whole time can have missed it. */
export function mustBeReached(level: Level, from: number, to: number): boolean {
  return past(level, from, to).every((share) => share > HAIR);
}
