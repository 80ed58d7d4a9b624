import type { Random } from '../stage/chance';

/** The same seed gives the same draws, so stars, windows and crowds stay where they were when a scene is baked again. */
export function seeded(seed: number): Random {
  let state = seed >>> 0 || 1;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}
