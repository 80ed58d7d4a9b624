/*
 * Checks the sun's position, the lamps' strength, the sky's colours, the bridge and the yearly
 * traditions at chosen moments in Petersburg. Moments are written as a month, day and time in the
 * city, and `inTheCity` turns them into milliseconds, so the results don't depend on the device's
 * time zone.
 */
import { getPosition } from 'suncalc';
import { expect, test } from 'vitest';
import { parseHexColour, mixColours } from '../scene/colours';
import { type CityTradition, takeDueTraditions } from './life/traditions';
import { getSkyColours } from './sky';
import { isBridgeRaised, getEveningLight, getPetersburgSun, getCityTime } from './time';

const inTheCity = (moment: string): number => Date.parse(`2026-${moment.replace(' ', 'T')}:00+03:00`);

test('the sun’s height differs by less than a degree from what another library computes, all year', () => {
  // 2400 steps of 221 minutes cover a little over 368 days. Because 221 and 1440 have no common
  // divisor, the samples also reach every minute of the day.
  const moments = Array.from({ length: 2400 }, (_, n) => inTheCity('01-01 00:00') + n * 221 * 60_000);
  const errors = moments.map((ms) =>
    Math.abs(getPetersburgSun(ms).alt - getPosition(new Date(ms), 59.94, 30.31).altitude),
  );
  expect(Math.max(...errors)).toBeLessThan(1);
});

// 'constructor' stands for an unknown setting: it must change nothing. In the last row the
// altitude is 1.5, so the lamps get (2 - 1.5) / 8 = 0.0625.
test.each<[string, string, boolean, number]>([
  ['06-21 01:00', 'auto', true, 0.55],
  ['06-21 13:00', 'auto', false, 0],
  ['12-21 01:00', 'auto', false, 1],
  ['03-21 20:30', 'constructor', false, 1],
  ['12-21 13:00', 'white', true, 0.55],
  ['06-21 01:00', 'night', false, 1],
  ['06-21 01:00', 'evening', false, 0.0625],
])('%s under the setting "%s": white night %s, lights at %d', (moment, setting, white, lit) => {
  const time = getCityTime(inTheCity(moment), setting);
  // The hour is compared with the one in `moment`, because a fixed setting must leave the clock
  // alone.
  expect([time.white, getEveningLight(time), time.h]).toEqual([white, lit, Number(moment.slice(6, 8))]);
});

test('sky colours don’t change beyond the ends of their table, stay pale in a white night, and turn grey from the horizon up', () => {
  expect(getSkyColours(-30, false, 0)).toEqual(['#060A14', '#0B1222', '#151D33'].map(parseHexColour));
  expect(getSkyColours(60, false, 0)).toEqual(['#5D8AC1', '#A3BEDB', '#D2DFEC'].map(parseHexColour));
  expect(getSkyColours(-10, true, 0)).toEqual(getSkyColours(-7.5, false, 0));
  // At half greyness the three bands are mixed by 0.275, 0.4 and 0.525.
  const greyed = getSkyColours(10, false, 0).map((colour, band) => mixColours(colour, '#8E97A4', 0.275 + 0.125 * band));
  expect(getSkyColours(10, false, 0.5).flat().map(Math.round)).toEqual(greyed.flat().map(Math.round));
});

test('the bridge is raised twice a night, only in the shipping season', () => {
  const up = ['07-14 01:10', '07-14 04:54', '04-15 01:30', '11-30 01:30'];
  const down = ['07-14 01:09', '07-14 02:50', '07-14 03:09', '07-14 04:55', '04-14 01:30', '12-01 01:30'];
  // `filter` keeps the order, so the result equals `up` only if all of `up` pass and all of `down`
  // fail.
  expect([...up, ...down].filter((moment) => isBridgeRaised(getPetersburgSun(inTheCity(moment))))).toEqual(up);
});

test('the noon gun fires once a day unless the time of day is fixed, and the birthday salute once, from nine in the evening', () => {
  // The calls share this map, so their order matters: a tradition taken once must not be due again
  // that day.
  const kept = new Map<CityTradition, number>();
  const due = (moment: string, byTheClock = true) =>
    takeDueTraditions(kept, getPetersburgSun(inTheCity(moment)), byTheClock).join();
  expect([due('05-26 12:00', false), due('05-26 12:00'), due('05-26 12:00'), due('05-27 12:00')]).toEqual([
    '',
    'noon',
    '',
    'noon',
  ]);
  expect([due('05-27 20:59'), due('05-27 21:00', false), due('05-27 22:00')]).toEqual(['', 'birthday', '']);
});
