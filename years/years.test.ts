/*
 * Plays a life of 21 days for each seed, with one shared measure, and expects no difference.
 */
import { expect, test } from 'vitest';
import { play } from './life/play';
import { Measure } from './life/waiting';
import { madeLife } from './person/life';

const measure = new Measure();

test.each([1, 2, 3, 4, 5, 6, 7, 8])(
  'life %i: three weeks in which the app says nothing that is not true',
  async (seed) => {
    const { difference, story } = await play(madeLife(seed, 21, measure), measure);
    // Null passes through; otherwise the failure output shows the story before the difference.
    expect(difference && [...story, difference]).toBeNull();
  },
);
