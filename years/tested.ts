import { expect, test } from 'vitest';
import { play } from './life/play';
import { madeLife } from './person/life';

/** A file for each core: a process has one time zone at a time. */
export function livesAreTrue(seeds: readonly number[]): void {
  test.each(seeds)('life %i: three weeks in which the app says nothing that is not true', async (seed) => {
    const { difference, story } = await play(madeLife(seed, 21));
    expect(difference && [...story, difference]).toBeNull();
  });
}
