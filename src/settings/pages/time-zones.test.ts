import { expect, test } from 'vitest';
import { formatTimeZone, listTimeZoneOptions } from './time-zones';

const WINTER = Date.UTC(2026, 0, 15);

test.each([
  ['UTC', /^UTC\+00:00 · UTC$/],
  ['America/St_Johns', /^UTC−03:30 · .+ \(St Johns\)$/],
  ['Asia/Kolkata', /^UTC\+05:30 · /],
  ['Mars/Olympus_Mons', / · Olympus Mons$/],
])('%s is labelled', (zone, label) => {
  expect(formatTimeZone(zone, WINTER)).toMatch(label);
});

test('a stored time zone that the list lacks is inserted by its offset', () => {
  const zones = listTimeZoneOptions('America/St_Johns', WINTER).map(([zone]) => zone);
  expect(zones).toHaveLength(49);
  expect(zones.slice(4, 8)).toEqual(['America/New_York', 'America/St_Johns', 'America/Sao_Paulo', 'UTC']);
});
