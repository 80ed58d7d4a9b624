/*
 * Runs the simulation of the city without drawing anything, and checks what appears and which
 * frame rate the result asks for. Seeded random numbers and a clock that is passed in make the
 * simulated minutes repeatable. `minuteOf` fixes the weather of a mood, steps the world through
 * sixty seconds and hands the final state to `getCityFrameRate`. The last test steps the bridge by
 * itself, because its movement depends on the time of day.
 */
import { expect, test } from 'vitest';
import type { Mood } from '../../mood/moods';
import { createSeededRandom } from '../../scene/seeded-random';
import { getCityWeather } from '../city-weather';
import { getCityTime } from '../time';
import { getCityFrameRate } from './frame-rate';
import { stepCityLife } from './step';
import { createCityLife, type CityPlace } from './world';

const NEVA: CityPlace = { wall: 'neva', width: 1400, height: 900, horizon: 360, power: 1 };
/**
 * With all of these off, the frame rate depends only on the world, the wall and the power.
 */
const STILL = { fading: false, turning: false, canal: false, lit: 0 };
const BRIDGE_RAISED = Date.parse('2026-07-01T01:30:00+03:00');

/** Simulates a minute in the city. Returns the names of the things that appeared, and the frame rate at the end. */
function minuteOf(mood: Mood, change: Partial<CityPlace>, hour = 'day') {
  const [world, place] = [
    { ...createCityLife(createSeededRandom(5)), cur: getCityWeather(mood, -0.06) },
    { ...NEVA, ...change },
  ];
  const seen = new Set<string>();
  // The clock advances by 100 milliseconds for each step of 0.1 seconds, so both measures of time
  // agree over the 600 steps.
  for (let now = 0; now < 60_000; now += 100) {
    stepCityLife(world, place, getCityTime(0, hour), 0.1, now);
    const { gulls, drops, sparks, ship, tram, flash } = world;
    const there = { gulls: gulls.length, rain: drops.length, salute: sparks.length, ship, tram, lightning: flash };
    // An empty list, a missing boat and a flash of 0 all count as absent. A name stays in the set
    // even if the thing has gone by the end.
    for (const [name, thing] of Object.entries(there)) if (thing) seen.add(name);
  }
  return { seen: [...seen].toSorted().join(' '), rate: getCityFrameRate(world, place, STILL) };
}

// The expected names must be in alphabetical order, because `minuteOf` sorts them. With power 0
// the gulls, salute, tram and lightning are missing, while the moored ship and the rain remain.
test.each<[Mood, Partial<CityPlace>, string, string]>([
  ['gold', {}, 'day', 'gulls salute ship tram'],
  ['gold', { wall: 'yard' }, 'night', 'salute'],
  ['gold', { power: 0 }, 'day', 'ship'],
  ['clouds', {}, 'night', 'tram'],
  ['storm', {}, 'day', 'lightning rain'],
  ['storm', { power: 0 }, 'day', 'rain'],
])('the mood "%s" with %j by %s shows: %s', (mood, place, hour, seen) => {
  expect(minuteOf(mood, place, hour).seen).toBe(seen);
});

test('with soft animation the loop stops, except for rain and changing weather', () => {
  const soft = { power: 0 };
  expect([minuteOf('gold', soft).rate, minuteOf('rain', soft).rate]).toEqual([0, 16]);
  expect(
    getCityFrameRate(createCityLife(Math.random), { ...NEVA, ...soft }, { ...STILL, turning: true }),
  ).toBeGreaterThan(0);
});

test('the bridge first appears in its scheduled position, later moves there, and the loop runs until it has arrived', () => {
  const [world, place] = [createCityLife(createSeededRandom(1)), { ...NEVA, wall: 'bridge', power: 0 } as const];
  stepCityLife(world, place, getCityTime(BRIDGE_RAISED, 'auto'), 0.1, 0);
  expect(world.bridge).toBe(1);
  let frames = 0;
  // Each step leaves 96% of the way, so the bridge needs about 150 steps to arrive. The limit of
  // 1000 ends the loop if it never does.
  do stepCityLife(world, place, getCityTime(BRIDGE_RAISED + 90 * 60_000, 'auto'), 0.1, ++frames);
  while (getCityFrameRate(world, place, STILL) > 0 && frames < 1000);
  expect([world.bridge, frames > 100]).toEqual([0, true]);
});
