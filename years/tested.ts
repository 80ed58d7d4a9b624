import { expect, test } from 'vitest';
import { play } from './life/play';
import { madeLife } from './person/life';

/** Each core gets a test file of its own, because a process has only one time zone at a time. */
export function livesAreTrue(seeds: readonly number[]): void {
  test.each(seeds)('scenario %i: three weeks in which all figures of the app are right', async (seed) => {
    const { difference, story } = await play(madeLife(seed, 21));
    expect(difference && [...story, difference]).toBeNull();
  });
}
