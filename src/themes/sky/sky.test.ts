import { expect, test } from 'vitest';
import { getAutumnWeather } from '../mood/autumn-weather';
import { createXorshiftRandom } from '../stage/random';
import { driftClouds, createClouds } from './clouds';
import { createThemeClock, getDaytime, getMoonPhase, getSunAltitude } from './daytime';
import { stepWind, type Gusts, type GustKind } from './gusts';
import { getMoonShadow } from './night';
import { computePageOutlines, placeSunOrMoon } from './page-outlines';
import { runSteps, createStillAir } from './still-air-fixture';

test.each([
  ['2024-06-21T09:00Z', 57.7],
  ['2024-12-21T09:00Z', 10.8],
  ['2024-12-21T14:00Z', -11.3],
])('at %s the sun stands at %d°', (moment, degrees) => {
  expect(getSunAltitude(Date.parse(moment), 55.75, 45)).toBeCloseTo(degrees, 1);
});

test('the sun’s height gives the time of day, and a fixed time of day ignores the clock', () => {
  expect([-4.1, -3.5, 5.5, 5.6].map((alt) => getDaytime(alt).name)).toEqual(['night', 'evening', 'evening', 'day']);
  let time = 'day';
  const hours = createThemeClock(14, () => time);
  hours.clock = new Date(2024, 11, 21, 1).getTime();
  expect(hours.at()).toEqual({ alt: 14, night: 0, dusk: 0, name: 'day' });
  time = 'constructor';
  expect([hours.at().name, hours.at(new Date(2024, 5, 21, 13).getTime()).name]).toEqual(['night', 'day']);
});

test.each([
  ['new', '2024-04-08T12:00Z', 1, 1],
  ['half, its right side lit', '2024-04-15T19:00Z', -1, 0.5],
  ['more than half, and bulges', '2024-04-20T01:00Z', -1, 0.15],
  ['full', '2024-04-23T12:00Z', -1, 0],
  ['half, its left side lit', '2024-05-01T11:00Z', 1, 0.5],
])('the moon is %s on %s', (_, day, side, covered) => {
  const shadow = getMoonShadow(getMoonPhase(Date.parse(day)));
  expect(shadow.side).toBe(side);
  expect(Math.abs((1 - side * shadow.edge) / 2 - covered)).toBeLessThan(0.08);
});

test('leaves and snow lie on the tab bar, or at the bottom of the window when the tab bar is hidden', () => {
  const bar = { top: 740, left: 0, right: 390, height: 60 };
  expect(computePageOutlines(390, 800, { tabBar: bar })).toMatchObject({ ground: 742, gx0: 8, gx1: 382, sky: 70 });
  expect(computePageOutlines(1440, 900, { tabBar: { ...bar, height: 0 } })).toMatchObject({
    ground: 897,
    gx0: 0,
    gx1: 1440,
  });
});

test.each([
  ['the market’s state is shown', 60, 1096],
  ['the market’s state is hidden', 0, 1209.6],
])('the sun has a free place when %s', (_, height, x) => {
  const status = { top: 50, left: 1180, right: 1356, height };
  expect(placeSunOrMoon(computePageOutlines(1440, 900, { status }), 0.84, 30)).toEqual({ x, y: 30 });
});

test('a gust starts at its time, grows with the wind and dies down', () => {
  const air = createStillAir(getAutumnWeather('clouds'), { windDirection: -1 });
  const gusts: Gusts = { blowing: null, next: 0 };
  const temper: GustKind = { lasts: [4, 4], peak: [100, 100], pause: [10, 10], swell: 1, ebb: 1 };
  const winds: number[] = [];
  runSteps(15, (_, now) => {
    stepWind(gusts, air, temper, now);
    winds.push(air.wind);
  });
  expect(new Set(winds.slice(0, 300))).toEqual(new Set([-20]));
  expect(winds[303]).toBeGreaterThan(-35);
  expect(Math.min(...winds)).toBeCloseTo(-120, 0);
  expect([winds.at(-1), gusts.blowing]).toEqual([-20, null]);
});

test.each([400, -400])('a wind of %d never leaves clouds outside the window', (wind) => {
  const air = createStillAir(getAutumnWeather('storm'), { wind });
  const clouds = createClouds(createXorshiftRandom(1), air.width, [5, 13]);
  runSteps(300, (dt) => driftClouds(clouds, air, 0.06, dt));
  expect(clouds.filter(({ x, scale }) => x > air.width + 40 || x + 420 * scale < -60)).toEqual([]);
});
