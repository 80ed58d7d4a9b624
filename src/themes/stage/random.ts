/**
 * Random numbers for animations. Functions take the generator as a parameter, so that a test can repeat the same run.
 */

/** Returns a number from 0 up to, but not including, 1, like `Math.random`. */
export type Random = () => number;
export type NumberRange = readonly [low: number, high: number];

/** A full turn in radians. */
export const FULL_TURN = 2 * Math.PI;

export const randomBetween = (random: Random, low: number, high: number): number => low + random() * (high - low);

export function pickRandom<Item>(random: Random, items: readonly [Item, ...Item[]]): Item {
  return items[Math.floor(random() * items.length)] ?? items[0];
}

/** Creates a generator that returns the same numbers for the same seed (Marsaglia's xorshift). */
export function createXorshiftRandom(seed: number): Random {
  let state = seed >>> 0 || 1;
  return () => {
    state ^= state << 13;
    state ^= state >>> 17;
    state ^= state << 5;
    return (state >>> 0) / 2 ** 32;
  };
}
