import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { HOUR } from '../../foundation/time/durations';
import { cb } from '../../market/rates/cb';
import { yahoo, type YahooCandleRows } from '../../market/shares/yahoo';
import { fetchMarketExchangeRates, addMarketRatesToExchangerQuotes } from './market-rates';

/**
 * Creates candles for weekdays, one hour long by default. Each closing price encodes the candle's time in UTC: 7.1345
 * is the 7th at 13:45.
 */
function hours(from: string, to: string, length = HOUR): YahooCandleRows {
  const rows: YahooCandleRows = [];
  for (let t = Date.parse(from); t < Date.parse(to); t += length) {
    const date = new Date(t);
    if ([0, 6].includes(date.getUTCDay())) continue;
    rows.push([t, 1, 1, 1, date.getUTCDate() + date.getUTCHours() / 100 + date.getUTCMinutes() / 10_000, 0]);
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

test.each([
  ['Europe/Moscow', 0.2],
  ['Asia/Kolkata', 0.1815],
])('in %s a day ends at the user’s own midnight, and a weekend has Friday’s last exchange rate', async (zone, last) => {
  vi.stubEnv('TZ', zone);
  const [from, to] = ['2024-03-06T00:00Z', '2024-03-12T09:00Z'];
  vi.spyOn(yahoo, 'history').mockImplementation(async (_, tf) => hours(from, to, tf === '1h' ? HOUR : HOUR / 4));
  const rates = await fetchMarketExchangeRates('EUR', ['2024-03-07', '2024-03-08', '2024-03-09', '2024-03-11']);
  const friday = expect.closeTo(8.23, 2);
  expect([...rates.values()]).toEqual([7 + last, 8 + last, friday, 11 + last].map((rate) => ({ rate, away: 0 })));
});

test('a day of months ago also ends at the user’s own midnight, which in Sydney is ten hours before London’s', async () => {
  vi.stubEnv('TZ', 'Australia/Sydney');
  vi.spyOn(yahoo, 'history').mockResolvedValue(hours('2023-04-10T00:00Z', '2024-03-12T09:00Z'));
  vi.spyOn(cb, 'closes').mockResolvedValue([{ d: '2023-06-21', v: 21.23 }]);
  expect(await fetchMarketExchangeRates('AUD', ['2023-06-21'])).toEqual(
    new Map([['2023-06-21', { rate: 21.13, away: 0 }]]),
  );
});

test('a day with incomplete hourly rates may get a better rate later, and one without any gets London’s close', async () => {
  vi.spyOn(yahoo, 'history').mockResolvedValueOnce(hours('2024-03-06T00:00Z', '2024-03-07T12:00Z'));
  expect(await fetchMarketExchangeRates('EUR', ['2024-03-07'])).toEqual(
    new Map([['2024-03-07', { rate: 7.11, away: 0.5 }]]),
  );
  vi.spyOn(yahoo, 'history').mockRejectedValue(new Error('silent'));
  vi.spyOn(cb, 'closes').mockResolvedValue([{ d: '2024-03-08', v: 0.9 }]);
  expect(await fetchMarketExchangeRates('EUR', ['2024-03-10', '2024-03-12'])).toEqual(
    new Map([
      ['2024-03-10', { rate: 0.9, away: 0 }],
      ['2024-03-12', { rate: 0.9, away: 0.5 }],
    ]),
  );
});

test('a Friday that another device further east has closed isn’t over here, so its exchange rate isn’t final', async () => {
  vi.stubEnv('TZ', 'America/Sao_Paulo');
  vi.setSystemTime('2024-03-08T15:00Z');
  vi.spyOn(yahoo, 'history').mockResolvedValue(hours('2024-03-06T00:00Z', '2024-03-08T15:00Z'));
  expect(await fetchMarketExchangeRates('BRL', ['2024-03-08'])).toEqual(
    new Map([['2024-03-08', { rate: 8.14, away: 0.5 }]]),
  );
});

test.each([
  ['a quarter of an hour', '2024-03-11T20:52Z', 11.203],
  ['an hour, after months', '2024-01-11T20:52Z', 11.2],
])('the market rate at the moment of an exchanger quote is known to %s', async (_, at, market) => {
  vi.spyOn(yahoo, 'history').mockImplementation(async (_, tf, from, to) =>
    hours(new Date(from).toISOString(), new Date(to ?? 0).toISOString(), tf === '1h' ? HOUR : HOUR / 4),
  );
  const word = { rate: 100, at: Date.parse(at) };
  expect(await addMarketRatesToExchangerQuotes('RUB', [word])).toEqual([{ ...word, market: expect.closeTo(market) }]);
});
