// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import { withCurrentClosingRules } from '../../diary/days/merge-day-records';
import { createClosedDay, createDiary, createOperation } from '../../diary/fixture';
import { addDays, getToday } from '../../foundation/time/days';
import { SECOND } from '../../foundation/time/durations';
import { startTestApp } from '../test-app-fixture';

afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('days with estimated exchanger rates keep them when the user switches to the bank’s rate', async () => {
  vi.useFakeTimers({ now: new Date('2024-03-12T09:00') });
  const doc = createDiary({
    ops: [createOperation('2024-03-04', 'deposit', { asset: 'USDT', qty: 1000, price: 1 })],
    days: [
      createClosedDay('2024-03-04', {}, { fx: 76, fxBuy: 77 }),
      createClosedDay('2024-03-05', {}, { fx: 76.2, fxAway: { RUB: 1 } }),
      createClosedDay('2024-03-06', {}, { fx: 76.4, fxBuy: 77.4 }),
      // On this day the market's rate was stored instead of the bank's, so the bank's rate replaces it later.
      createClosedDay('2024-03-07', {}, { fx: 77.3, fxAway: { RUB: 0.5 } }),
    ],
  });
  Object.assign(doc.settings, { fxMode: 'cbr' });
  const { app, market } = await startTestApp(doc);
  market.rates = ['04', '05', '06', '07'].map((day) => ({ d: `2024-03-${day}`, v: 78 }));
  await app.backfillFx();
  expect(doc.days.map(({ fx }) => fx)).toEqual([76, 76.2, 76.4, 78]);
});

/**
 * Each case has a time zone, two times at which the user looks at amounts in rubles, the bank’s rate at the second time
 * (95 at the first), the rates that the app uses, and its number of requests. The rates are pairs: that of last
 * midnight and the current one.
 */
it.each<[string, string, string, string, number, string[], number]>([
  [
    'a bank that speaks after midnight changes yesterday, and today begins with that',
    'Asia/Kamchatka',
    '05T12:10Z',
    '05T13:00Z',
    97,
    ['95, 95', '97, 97'],
    2,
  ],
  [
    'over a weekend it says nothing new: by then the day has its rate',
    'Asia/Kamchatka',
    '09T12:10Z',
    '10T00:10Z',
    95,
    ['95, 95'],
    2,
  ],
  ['at the bank’s own midnight it has one at once', 'Europe/Moscow', '09T21:10Z', '10T00:10Z', 95, ['95, 95'], 1],
])('%s', async (_, zone, first, second, rate, expected, requests) => {
  vi.stubEnv('TZ', zone);
  vi.useFakeTimers({ now: new Date(`2024-03-${first}`) });
  const day = addDays(getToday(), -2);
  const doc = createDiary({
    ops: [createOperation(day, 'deposit', { asset: 'USDT', qty: 1000, price: 1 })],
    days: [withCurrentClosingRules(createClosedDay(day, {}, { fx: 95 }))],
  });
  Object.assign(doc.settings, { fxMode: 'cbr', displayCur: 'RUB', curList: ['RUB', 'USD'] });
  const { app, engine, market, rateRequests } = await startTestApp(doc);
  const { cb } = await import('../../market/rates/cb');
  let value = 95;
  vi.mocked(cb.today).mockImplementation(async () => ({ value, date: '', src: 'cbr', ts: Date.now() }));
  market.rates = [{ d: addDays(day, -1), v: value }];
  app.startLoop();
  /**
   * The pairs of exchange rates, of last midnight and of now, from which the displayed change of today was computed.
   */
  const seen = new Set<string>();
  const look = async (): Promise<void> => {
    await vi.advanceTimersByTimeAsync(5 * SECOND);
    for (let turns = 0; turns < 60; turns++) {
      await vi.advanceTimersByTimeAsync(5 * SECOND);
      if (!app.catchingUp) seen.add(`${engine.lastClosed()?.fx}, ${engine.fxNow()}`);
    }
  };
  await look();
  vi.setSystemTime(new Date(`2024-03-${second}`));
  if (rate !== value) market.rates.push({ d: addDays(day, 1), v: (value = rate) });
  void app.refreshFx(true);
  await look();
  expect([[...seen], rateRequests(), doc.days.at(-1)?.fxAway]).toEqual([expected, requests, undefined]);
});
