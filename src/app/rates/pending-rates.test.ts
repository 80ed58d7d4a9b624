// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { DAYS_AWAY_WITHOUT_QUOTE } from '../../diary/days/merge-day-records';
import { createClosedDay, createCoin, createDiary, createOperation } from '../../diary/fixture';
import type { Diary } from '../../diary/types';
import { HOUR, MINUTE } from '../../foundation/time/durations';
import { sleep } from '../../foundation/time/waiting';
import { startTestApp } from '../test-app-fixture';

const SECOND = 1000;
const EVENING = new Date('2024-03-05T20:00').getTime();

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2024-03-06T08:30') });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Starts the app in the morning. Yesterday is closed, and a dollar cost 95 rubles in the evening and 97 at midnight.
 */
async function morning(settings: object = {}, days = ['2024-03-04', '2024-03-05']) {
  const doc: Diary = createDiary({
    ops: [createOperation(days[0] ?? '', 'deposit', { asset: 'USDT', qty: 1000, price: 1 })],
    days: days.map((day, i) => createClosedDay(day, {}, i === 0 ? { fx: 95 } : { fx: 97, fxBuy: 98 })),
  });
  const best = { at: EVENING, day: '2024-03-05', sell: { rate: 95 } };
  const heard = { '2024-03-05': { RUB: { rate: 97, market: 95, over: true } } };
  Object.assign(
    doc.settings,
    { fxMode: 'bestchange', fxBestOffered: true, displayCur: 'RUB', curList: ['RUB', 'USD'], fxBest: best, heard },
    settings,
  );
  const started = await startTestApp(doc);
  const { currency } = await import('../../market/currency');
  const { cb } = await import('../../market/rates/cb');
  /** Moves the clock forward by `ms` and returns whether today's change is pending. */
  const waits = (ms = 0): boolean => {
    vi.setSystemTime(Date.now() + ms);
    started.app.refreshLive();
    return started.app.catchingUp;
  };
  const exchangers = vi.spyOn(currency, 'bestRate');
  return { ...started, doc, waits, exchangers, prices: started.market, market: vi.mocked(cb.onMarket) };
}

const never = (): Promise<never> => new Promise(() => {});

it('today’s change waits a minute for today’s exchange rate, then uses the one of midnight instead of an older quote', async () => {
  const { app, waits, engine, exchangers } = await morning();
  exchangers.mockImplementation(never);
  void app.refreshFx();
  expect([waits(), waits(30 * SECOND), waits(29 * SECOND)]).toEqual([true, true, true]);
  expect([waits(SECOND), waits(HOUR / 20), engine.fxNow()]).toEqual([false, false, 97]);
});

it('after a switch of the display currency today’s change is pending until that currency’s exchange rate arrives', async () => {
  const { app } = await morning({ displayCur: 'USD' });
  const { vc } = await import('../vc');
  app.refreshLive();
  expect(app.catchingUp).toBe(false);
  vc.cycleCur();
  expect([app.displayCur(), app.catchingUp]).toEqual(['RUB', true]);
});

it.each([
  ['the first euros have', { id: 'EUR', cur: 'EUR', tv: 'FX_IDC:EURUSD' }],
  ['the first share in euros has', { id: 'SAP', cur: 'EUR', tv: 'XETR:SAP' }],
])('%s no need for midnight’s exchange rate', async (_, { id, ...fields }) => {
  const { app, waits, doc, engine } = await morning({ fxMode: 'manual', fxManual: 97, displayCur: 'USD' });
  doc.assets.push(createCoin(id, { source: 'tv', sym: null, ...fields }));
  engine.addOp(createOperation('2024-03-06', 'buy', { asset: id, qty: 5, price: 1.1, time: '08:00' }));
  app.refreshLive();
  expect(waits()).toBe(false);
});

it('after weeks away, midnight’s exchange rate is estimated from today’s exchanger quote, not from the old one', async () => {
  const heard = { '2024-01-05': { RUB: { rate: 97, market: 95, over: true } } };
  const { app, market, waits, engine, exchangers, prices } = await morning({ heard, fxBest: null }, ['2024-01-05']);
  prices.rates = ['2024-01-04', '2024-03-04', '2024-03-05'].map((d) => ({ d, v: 95 }));
  // Past rates take two seconds and the exchangers' quotes only one, so the quotes arrive while the missed days are
  // being closed.
  prices.delay = 2 * SECOND;
  market.mockImplementation(async () => ({ value: 95, date: '', src: 'yahoo', ts: Date.now() }));
  exchangers.mockImplementation(() => sleep(SECOND).then(() => ({ at: Date.now(), sell: { rate: 100 } })));
  app.startLoop();
  const seen = new Set<number | null>();
  for (let second = 0; second < 20; second++) {
    await vi.advanceTimersByTimeAsync(SECOND);
    if (!waits()) seen.add(engine.lastClosed()?.fx ?? null);
  }
  expect([engine.lastClosed()?.d, [...seen]]).toEqual(['2024-03-05', [100]]);
});

it.each([
  ['answers late', { delay: 4 * SECOND }],
  ['answers only at the second try', { rates: [] }],
])(
  'after a weekend away late exchanger quotes neither hide today’s change nor show a false one, even if the source of past rates %s',
  async (_, line) => {
    const heard = { '2024-03-02': { RUB: { rate: 97, market: 95, over: true } } };
    const { app, market, engine, exchangers, prices } = await morning({ heard, fxBest: null }, ['2024-03-02']);
    const rates = ['2024-03-01', '2024-03-04', '2024-03-05'].map((d) => ({ d, v: 95 }));
    prices.rates = rates;
    market.mockImplementation(async () => ({ value: 95, date: '', src: 'yahoo', ts: Date.now() }));
    exchangers.mockImplementation(() => sleep(12 * SECOND).then(() => ({ at: Date.now(), sell: { rate: 100 } })));
    app.startLoop();
    await vi.advanceTimersByTimeAsync(9 * SECOND);
    Object.assign(prices, line);
    const seen = new Set<string>();
    for (let second = 0; second < 30; second++) {
      if (second === 6) prices.rates = rates;
      await vi.advanceTimersByTimeAsync(SECOND);
      seen.add(app.catchingUp ? '—' : (engine.pnlIn(app.live, 'RUB') ?? NaN).toFixed(2));
    }
    expect([engine.lastClosed()?.fx, engine.fxNow(), [...seen]]).toEqual([100, 100, ['0.00']]);
  },
);

it('a user without exchanger quotes who enters a manual rate sees the total at this rate at once', async () => {
  const fxCbr = { value: 98, beside: 98, src: 'yahoo', ts: Date.now(), date: '' };
  const { app, waits, doc, engine, QZ } = await morning({ fxBest: null, fxCbr });
  doc.settings.heard = {};
  doc.days = doc.days.map(({ fxBuy: _, ...day }) => ({ ...day, fxAway: { RUB: DAYS_AWAY_WITHOUT_QUOTE } }));
  expect([waits(), app.live?.fx]).toEqual([false, 98]);
  engine.setFiatCfg('RUB', { src: 'manual', manual: 200 });
  QZ.emit('fx:changed');
  expect(app.live?.fx).toBe(200);
});

it('on a bad connection midnight’s exchange rate is requested again within seconds, and today’s change waits for it', async () => {
  const { app, market, waits, doc, prices } = await morning({ displayCur: 'AUD', curList: ['AUD', 'USD'] }, [
    '2024-02-24',
  ]);
  market.mockImplementation(async () => ({ value: 1.5, date: '', src: 'yahoo', ts: Date.now() }));
  app.startLoop();
  await vi.advanceTimersByTimeAsync(3 * SECOND);
  expect([doc.days.at(-1)?.d, doc.days.at(-1)?.fxs, waits()]).toEqual(['2024-03-05', undefined, true]);
  prices.rates = [{ d: '2024-03-04', v: 1.5 }];
  await vi.advanceTimersByTimeAsync(20 * SECOND);
  expect([doc.days.at(-1)?.fxs, waits()]).toEqual([{ AUD: 1.5 }, false]);
});

it('the wait for today’s exchange rate starts again after the device slept', async () => {
  const { waits } = await morning();
  expect([waits(), waits(2 * MINUTE), waits(5 * HOUR), waits(2 * MINUTE)]).toEqual([true, false, true, false]);
});

it('the first price update requests exchange rates, without waiting for the loop of the rates', async () => {
  const { app, waits, exchangers } = await morning();
  exchangers.mockImplementation(async () => ({ at: Date.now(), sell: { rate: 98 } }));
  void app.tick(true);
  await vi.advanceTimersByTimeAsync(SECOND);
  expect([exchangers.mock.calls.length, waits()]).toEqual([1, false]);
});

it('the wait for today’s exchange rate continues when another portfolio is opened', async () => {
  const { waits, engine, doc } = await morning();
  expect([waits(), waits(40 * SECOND)]).toEqual([true, true]);
  engine.set({ ...structuredClone(doc), pfId: 'other' });
  expect([waits(), waits(20 * SECOND)]).toEqual([true, false]);
});

it('right after midnight, an exchanger quote from shortly before it is recent enough', async () => {
  vi.setSystemTime(new Date('2024-03-06T00:05'));
  const { waits } = await morning({ fxBest: { at: Date.now() - 15 * MINUTE, sell: { rate: 97 } } });
  expect(waits()).toBe(false);
});

it.each<[string, object, boolean[]]>([
  ['the exchangers’ word of hours ago waits a moment for a newer one', {}, [true, true, false]],
  ['what a bank has set holds on', { fxMode: 'cbr' }, [false, false, false]],
])('in the afternoon %s', async (_, settings, expected) => {
  const at = Date.now();
  vi.setSystemTime(new Date('2024-03-06T18:00'));
  const told = { fxBest: { at, sell: { rate: 96 } }, fxCbr: { value: 96, ts: at, src: 'cbr', date: '' } };
  const { waits } = await morning({ ...told, ...settings });
  expect([waits(), waits(10 * SECOND), waits(5 * SECOND)]).toEqual(expected);
});

it('the wait for today’s exchange rate ends sooner if all data sources refuse', async () => {
  const { app, waits, exchangers } = await morning();
  exchangers.mockRejectedValue(new Error('silent'));
  expect(waits()).toBe(true);
  await app.refreshFx();
  expect([waits(5 * SECOND), waits(5 * SECOND)]).toEqual([true, false]);
});

it('while the server still waits for the exchangers, their rate is estimated from the market within seconds', async () => {
  const { app, waits, engine, exchangers, market } = await morning();
  exchangers.mockImplementation(never);
  market.mockImplementation(async () => ({ value: 96, date: '', src: 'yahoo', ts: Date.now() }));
  void app.refreshFx();
  expect(waits()).toBe(true);
  await vi.advanceTimersByTimeAsync(3 * SECOND);
  expect([waits(), engine.fxNow(), engine.fxSrc('RUB')]).toEqual([false, expect.closeTo((96 * 97) / 95), 'bestchange']);
});

it.each<[string, object]>([
  ['the rate is the person’s own', { fxMode: 'manual', fxManual: 91 }],
  ['nothing is shown or held in that money', { displayCur: 'USD' }],
  ['nobody has ever told one', { fxBest: null }],
])('today’s change doesn’t wait for an exchange rate where %s', async (_, settings) => {
  const { waits } = await morning(settings);
  expect(waits()).toBe(false);
});
