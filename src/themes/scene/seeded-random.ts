import type { Random } from '../stage/random';

/**
 * Creates a generator of random numbers. The same seed gives the same numbers, so stars, windows and crowds keep their
 * places when a scene is painted again.
 */
export function createSeededRandom(seed: number): Random {
  let state = seed >>> 0 || 1;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}
