import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { HOUR } from '../../foundation/time/durations';
import { cb } from '../../market/rates/cb';
import { yahoo, type YahooRows } from '../../market/shares/yahoo';
import { marketRates } from './market-rates';

/** The close of an hour tells which one it is: the day of the month and the hour, UTC. */
function hours(from: string, to: string): YahooRows {
  const rows: YahooRows = [];
  for (let t = Date.parse(from); t < Date.parse(to); t += HOUR) {
    const date = new Date(t);
    if ([0, 6].includes(date.getUTCDay())) continue;
    rows.push([t, 1, 1, 1, date.getUTCDate() + date.getUTCHours() / 100, 0]);
  }
  return rows;
}

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2024-03-12T09:00Z') });
  vi.stubEnv('TZ', 'Europe/Moscow');
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

test('a day ends with the person’s own midnight; a weekend keeps Friday’s last price', async () => {
  vi.spyOn(yahoo, 'history').mockResolvedValue(hours('2024-03-06T00:00Z', '2024-03-12T09:00Z'));
  const rates = await marketRates('EUR', ['2024-03-07', '2024-03-08', '2024-03-09', '2024-03-10', '2024-03-11']);
  expect([...rates.values()].map(({ rate, away }) => [rate, away])).toEqual([
    [7.2, 0],
    [8.2, 0],
    [8.23, 0],
    [8.23, 0],
    [11.2, 0],
  ]);
});

test('where the hours break off a day may be told better later; where there are none it takes London’s close', async () => {
  vi.spyOn(yahoo, 'history').mockResolvedValueOnce(hours('2024-03-06T00:00Z', '2024-03-07T12:00Z'));
  expect(await marketRates('EUR', ['2024-03-07'])).toEqual(new Map([['2024-03-07', { rate: 7.11, away: 0.5 }]]));
  vi.spyOn(yahoo, 'history').mockRejectedValue(new Error('silent'));
  vi.spyOn(cb, 'closes').mockResolvedValue([{ d: '2024-03-08', v: 0.9 }]);
  expect(await marketRates('EUR', ['2024-03-10', '2024-03-12'])).toEqual(
    new Map([
      ['2024-03-10', { rate: 0.9, away: 0 }],
      ['2024-03-12', { rate: 0.9, away: 0.5 }],
    ]),
  );
});
