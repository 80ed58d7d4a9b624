import { describe, expect, test } from 'vitest';
import { getTypicalChange } from '../mood/moods';
import { runSteps, createStillAir } from '../sky/still-air-fixture';
import { renderGarland } from './decorations/garland';
import { getWinterWeather } from './winter-weather';
import { createFlight, getSleighPosition, stepFlight, stepGifts, tapSleigh, type FlightTrail } from './sleigh/flight';
import { addFlakes, meltNearest, stepFlakes, type Flake, type WinterAir } from './snow/flakes';
import { createSnow, stepSnow, getWhiteness } from './snow/snowfall';

const winter = (mood: string, changes: Partial<WinterAir> = {}): WinterAir =>
  createStillAir(getWinterWeather(mood, getTypicalChange(mood)), changes);

/** Creates a flake at each of these horizontal positions, right above the tab bar. The flakes don't sway. */
function flakesAt(air: WinterAir, ...places: number[]): Flake[] {
  const flakes: Flake[] = [];
  addFlakes(flakes, air, places.length);
  return flakes.map((flake, at) => Object.assign(flake, { x: places[at] ?? 0, y: 720, swayReach: 0 }));
}

describe('near snowflakes', () => {
  test.each([
    ['in a snowfall one lands', winter('clouds'), 200, 1],
    ['at the end of the bar none', winter('clouds'), 10, 0],
    ['in a blizzard none', winter('storm'), 200, 0],
    ['over the splash none', winter('none', { splash: true }), 200, 0],
  ])('%s, and all disappear in the end', (_, air, x, lands) => {
    const flakes = flakesAt(air, x);
    let landed = 0;
    runSteps(11, (dt) => (landed += stepFlakes(flakes, air, dt)));
    expect([landed, flakes]).toEqual([lands, []]);
  });

  test('a touch melts the nearest flake within reach, once, and its drop runs down and disappears', () => {
    const air = winter('clouds');
    const flakes = flakesAt(air, 180, 205, 300);
    const [second, nearest] = flakes;
    expect([1, 2, 3].map(() => meltNearest(flakes, 200, 720))).toEqual([nearest, second, null]);
    runSteps(0.5, (dt) => stepFlakes(flakes, air, dt));
    expect(nearest).toMatchObject({ x: 205, y: 720, run: 0 });
    runSteps(0.9, (dt) => stepFlakes(flakes, air, dt));
    expect(nearest?.run).toBeGreaterThan(40);
    runSteps(0.1, (dt) => stepFlakes(flakes, air, dt));
    expect(flakes.map(({ x }) => x)).toEqual([300]);
  });
});

test.each([
  ['a blizzard', winter('storm', { mood: 'storm' }), { near: true, far: 220, white: true }],
  ['the snow switched off', winter('clouds', { fallOn: false }), { near: false, far: 66, white: false }],
  ['the weather switched off', winter('storm', { weatherOn: false }), { near: true, far: 66, white: false }],
  ['the splash, snow off', winter('none', { splash: true, fallOn: false }), { near: true, far: 60, white: false }],
])('the near flakes, distant flakes and whiteouts during %s', (_, air, expected) => {
  const snow = createSnow({ landed: 0, whiteouts: 0 });
  const seen = { near: false, far: 0, white: false };
  let most = 0;
  runSteps(15, (dt, now) => {
    stepSnow(snow, air, dt, now);
    most = Math.max(most, snow.flakes.length);
    Object.assign(seen, { near: most > 0, far: snow.dots.length, white: seen.white || getWhiteness(snow, now) > 0.5 });
  });
  expect(seen).toEqual(expected);
  expect(most).toBeLessThanOrEqual(58);
});

describe('the sleigh', () => {
  test.each([390, 1440])('crosses a window of %d px from edge to edge, and all its gifts burst', (width) => {
    const air = winter('gold', { width });
    const flight = createFlight(air, 427, 1000);
    const ends = [1000, 1000 + flight.dur].map((now) => getSleighPosition(flight, now).x);
    expect([Math.min(...ends) + flight.width, Math.max(...ends)].map(Math.round)).toEqual([-20, width + 20]);
    const wake: FlightTrail = { gifts: [], sparks: [] };
    const dropped = new Set();
    runSteps(15, (dt, now) => {
      stepGifts(wake, air.random, dt);
      stepFlight(flight, wake, air.random, now);
      for (const gift of wake.gifts) dropped.add(gift);
    });
    expect(dropped.size).toBeGreaterThanOrEqual(2);
    expect(wake.gifts).toEqual([]);
  });

  test('reacts to the first press on it, and to no other', () => {
    const air = winter('gold');
    const flight = createFlight(air, 427, 0);
    const { x, y } = getSleighPosition(flight, 3000);
    const wake: FlightTrail = { gifts: [], sparks: [] };
    const presses = [-1, 30, 30].map((right) => tapSleigh(flight, wake, air.random, [x + right, y + 30], 3000));
    expect([presses, wake.gifts.length]).toEqual([[false, true, false], 4]);
  });
});

test.each([
  [390, 12],
  [1200, 32],
])('a garland of %d px has %d bulbs', (width, bulbs) => {
  expect(String(renderGarland(width)).match(/class="b"/g)).toHaveLength(bulbs);
});
