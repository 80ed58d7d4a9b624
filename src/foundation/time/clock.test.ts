import { afterEach, beforeEach, expect, test } from 'vitest';
import { formatTime, getDayOfMoment, getTimeZoneOffset, createZonedDate } from './clock';
import { QZ } from '../qz';

const device = process.env['TZ'];
const engine = QZ.engine;

function choose(zone: unknown): void {
  Object.assign(QZ, { engine: { get: () => ({ settings: { tz: zone } }) } });
}

beforeEach(() => {
  process.env['TZ'] = 'Europe/Berlin';
});
afterEach(() => {
  QZ.engine = engine;
  if (device === undefined) delete process.env['TZ'];
  else process.env['TZ'] = device;
});

const SUMMER = Date.UTC(2024, 6, 1, 12);

test('getTimeZoneOffset returns the offset of the given or chosen time zone, or of the device’s zone if there is no valid one', () => {
  choose('Europe/Moscow');
  expect([
    getTimeZoneOffset(SUMMER),
    getTimeZoneOffset(SUMMER, 'America/New_York'),
    getTimeZoneOffset(SUMMER, 'Asia/Kolkata'),
  ]).toEqual([180, -240, 330]);
  expect([getTimeZoneOffset(SUMMER, ''), getTimeZoneOffset(SUMMER, 'No/Such_Zone')]).toEqual([120, 120]);
  choose(5);
  expect(getTimeZoneOffset(SUMMER)).toBe(120);
});

test('times in the chosen time zone are right when the device’s own clock changes to summer time', () => {
  choose('America/New_York');
  const night = Date.UTC(2024, 2, 31, 2);
  expect([formatTime(night), getDayOfMoment(night), createZonedDate(night).getDay()]).toEqual([
    '22:00:00',
    '2024-03-30',
    6,
  ]);

  // The time 02:30 doesn't exist on the device's own clock on this day, because the clock changes to summer time.
  choose('UTC');
  const skipped = Date.UTC(2024, 2, 31, 2, 30);
  expect([formatTime(skipped, false), createZonedDate(skipped).getHours()]).toEqual(['02:30', 2]);
});
