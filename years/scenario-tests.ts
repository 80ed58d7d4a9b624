import { expect, test } from 'vitest';
import { playScenario } from './life/play-scenario';
import { createScenario } from './user/scenario';

/**
 * Defines one test for each seed. The seeds are divided among several test files, which can run at the same time,
 * because a process has only one time zone at a time.
 */
export function testScenarios(seeds: readonly number[]): void {
  test.each(seeds)('scenario %i: three weeks in which all figures of the app are right', async (seed) => {
    const { difference, story } = await playScenario(createScenario(seed, 21));
    expect(difference && [...story, difference]).toBeNull();
  });
}
