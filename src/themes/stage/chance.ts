/** Whatever falls or drifts draws from a source that it is given, so a test can play the same weather twice. */

/** Answers from 0 up to, but never, 1. */
export type Random = () => number;
export type Range = readonly [low: number, high: number];

export const TURN = 2 * Math.PI;

export const between = (random: Random, low: number, high: number): number => low + random() * (high - low);

export function oneOf<Item>(random: Random, items: readonly [Item, ...Item[]]): Item {
  return items[Math.floor(random() * items.length)] ?? items[0];
}

/** Marsaglia's xorshift: the same seed gives the same draws. */
export function rng(seed: number): Random {
  let state = seed >>> 0 || 1;
  return () => {
    state ^= state << 13;
    state ^= state >>> 17;
    state ^= state << 5;
    return (state >>> 0) / 2 ** 32;
  };
}
