// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createClosedDay, createDiary, createOperation } from '../../diary/fixture';
import type { BankRate } from '../../diary/types';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { startTestApp } from '../test-app-fixture';

async function start(settings: object) {
  const doc = createDiary();
  Object.assign(
    doc.settings,
    { setup: 'done', curList: ['USD', 'RUB', 'KZT'], fiats: { KZT: { src: 'manual', manual: 500 } } },
    settings,
  );
  const app = await startTestApp(doc);
  const { cb } = await import('../../market/rates/cb');
  const { currency } = await import('../../market/currency');
  return { ...app, doc, official: vi.mocked(cb.today), exchangers: vi.spyOn(currency, 'bestRate') };
}

function offer(rate: number, fields: Partial<BankRate> = {}): BankRate {
  return { at: Date.now(), sell: { rate }, bank: { id: 42 }, ...fields };
}

const late = <Told>(answer: Told) => new Promise<Told>((done) => void setTimeout(() => done(answer), 4000));
const told = (value: number, src: string) => async () => ({ value, date: '', ts: Date.now(), src });

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2024-03-06T12:00') });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('a central bank’s rate is requested every minute until it arrives, then every three hours and on each new day', async () => {
  const { app, engine, official } = await start({ fxMode: 'cbr' });
  expect(await app.refreshFx()).toBeNull();
  expect([official.mock.calls, app.fxError('RUB', 'cb'), engine.fxNow()]).toEqual([[['RUB']], 'silent', null]);
  official.mockImplementation(async () => ({ value: 91, date: '2024-03-06', ts: Date.now(), src: 'cbr' }));
  vi.advanceTimersByTime(MINUTE / 2);
  expect(await app.refreshFx()).toBeNull();
  // A request is allowed slightly less than a minute after the last one. The loop runs once a minute, but sends its
  // request a moment after the run has begun.
  vi.advanceTimersByTime(MINUTE / 2 - 20);
  expect([await app.refreshFx(), engine.fxNow()]).toEqual([true, 91]);
  vi.advanceTimersByTime(170 * MINUTE);
  expect([await app.refreshFx(), official.mock.calls.length]).toEqual([null, 2]);
  official.mockRejectedValueOnce(new Error('none'));
  const again: (true | null)[] = [];
  for (const wait of [11, 9, 2]) {
    vi.advanceTimersByTime(wait * MINUTE);
    again.push(await app.refreshFx());
  }
  expect(again).toEqual([null, null, true]);
  vi.setSystemTime(new Date('2024-03-06T23:55'));
  await app.refreshFx();
  vi.advanceTimersByTime(10 * MINUTE);
  expect(await app.refreshFx()).toBe(true);
  expect([await app.refreshFx(true), app.fxError('RUB', 'cb')]).toEqual([true, null]);
  // The clock is set back by a year. The stored rate is now from the future, so the rate is requested again.
  vi.setSystemTime(new Date('2023-03-06T12:00'));
  expect(await app.refreshFx()).toBe(true);
});

it('yesterday without an exchange rate uses the last received one until today’s arrives, then the one of the day before', async () => {
  const { app, doc, engine, official } = await start({ fxMode: 'cbr' });
  doc.days = [createClosedDay('2024-03-04', {}, { fx: 90 }), createClosedDay('2024-03-05', {}, { fx: null })];
  doc.ops = [createOperation('2024-03-04', 'deposit', { asset: 'USDT', qty: 1 })];
  engine.setFxLive('RUB', 'cb', { value: 92, date: '2024-03-05', ts: new Date('2024-03-05T22:00').getTime() });
  engine.rebuild();
  const rates = () => [engine.lastClosed()?.fx, engine.fxNow()];
  expect(rates()).toEqual([92, 92]);
  official.mockImplementation(told(95, 'cbr'));
  await app.refreshFx();
  expect(rates()).toEqual([90, 95]);
});

it('a bank is asked again after a quarter of an hour while the market’s rate replaces its own', async () => {
  const { app, engine, official } = await start({ fxMode: 'cbr' });
  official.mockImplementation(async () => ({ value: 91, date: '2024-03-06', ts: Date.now(), src: 'yahoo' }));
  await app.refreshFx();
  official.mockImplementation(async () => ({ value: 92, date: '2024-03-06', ts: Date.now(), src: 'cbr' }));
  vi.advanceTimersByTime(16 * MINUTE);
  expect([await app.refreshFx(), engine.fxNow()]).toEqual([true, 92]);
});

it('the market is asked again after a quarter of an hour while a bank’s rate replaces its own', async () => {
  const { app, engine, official } = await start({ curList: ['USD', 'AUD'] });
  const { cb } = await import('../../market/rates/cb');
  official.mockImplementation(told(1.5, 'ecb'));
  await app.refreshFx();
  expect(engine.rate('AUD')).toBe(1.5);
  vi.mocked(cb.onMarket).mockImplementation(told(1.52, 'yahoo'));
  vi.advanceTimersByTime(16 * MINUTE);
  expect([await app.refreshFx(), engine.rate('AUD')]).toEqual([true, 1.52]);
});

it('a bank that didn’t respond last time gets only a few seconds before the market’s rate is used', async () => {
  const { app, engine, official } = await start({ fxMode: 'cbr' });
  const { cb } = await import('../../market/rates/cb');
  engine.setFxLive('RUB', 'cb', { value: 90, src: 'yahoo', ts: Date.now() - HOUR });
  official.mockReturnValue(new Promise(() => {}));
  vi.mocked(cb.onMarket).mockImplementation(told(91, 'yahoo'));
  const asked = app.refreshFx();
  await vi.advanceTimersByTimeAsync(5000);
  expect([await asked, engine.fxNow()]).toEqual([true, 91]);
});

it('a currency whose exchange rate is weeks old gets a new one with a single request', async () => {
  const { engine } = await start({ fxMode: 'cbr' });
  const { cb } = await import('../../market/rates/cb');
  const { ensureExchangeRate } = await import('./fx-rates');
  engine.setFxLive('EUR', 'cb', { value: 0.9, src: 'yahoo', ts: Date.now() - 11 * DAY });
  const market = vi.mocked(cb.onMarket).mockImplementation(told(0.8, 'yahoo'));
  for (const _ of ['old', 'new']) await ensureExchangeRate('EUR');
  expect([engine.rate('EUR'), market.mock.calls.length]).toEqual([0.8, 1]);
});

it('exchange rates are requested at once when the server is reachable again', async () => {
  const { app, engine, official } = await start({ fxMode: 'cbr' });
  await app.refreshFx();
  official.mockImplementation(async () => ({ value: 91, date: '2024-03-06', ts: Date.now(), src: 'cbr' }));
  const { QZ } = await import('../../foundation/qz');
  app.startLoop();
  for (const answers of [false, true]) QZ.emit('server:conn', answers);
  await vi.waitFor(() => expect(engine.fxNow()).toBe(91));
});

it('an exchanger quote stays while the next one is pending, which is requested again after a minute', async () => {
  const { app, engine, exchangers } = await start({ fxMode: 'bestchange' });
  exchangers.mockImplementation(async () => offer(95));
  expect([await app.refreshFx(), engine.fxNow()]).toEqual([true, 95]);
  vi.advanceTimersByTime(16 * MINUTE);
  exchangers.mockImplementation(async () => offer(0, { sell: null, pending: true }));
  expect([await app.refreshFx(), engine.fxNow()]).toEqual([null, 95]);
  vi.advanceTimersByTime(MINUTE + 1);
  exchangers.mockImplementation(async () => offer(96));
  expect([await app.refreshFx(), engine.fxNow()]).toEqual([true, 96]);
});

it('when rates are requested twice at startup, the bank is asked once and the exchanger quote is used', async () => {
  const { app, engine, exchangers, official } = await start({ fxMode: 'bestchange' });
  const { cb } = await import('../../market/rates/cb');
  const { sleep } = await import('../../foundation/time/waiting');
  exchangers.mockImplementation(() => sleep(100).then(() => offer(95)));
  official.mockImplementation(() => sleep(200).then(told(91, 'cbr')));
  // The market's rate arrives last. The app waits up to three seconds for it before it stores the exchanger quote.
  vi.mocked(cb.onMarket).mockImplementation(() => sleep(300).then(told(90, 'yahoo')));
  for (const _ of ['the loop', 'today’s change']) void app.refreshFx();
  await vi.advanceTimersByTimeAsync(5000);
  expect([official.mock.calls.length, engine.fxNow()]).toEqual([1, 95]);
});

it('an exchanger quote without a selling rate changes nothing', async () => {
  const { app, engine, exchangers } = await start({ fxMode: 'bestchange' });
  exchangers.mockImplementationOnce(async () => offer(95)).mockImplementation(async () => offer(0, { sell: null }));
  await app.refreshFx();
  vi.advanceTimersByTime(16 * MINUTE);
  expect([await app.refreshFx(), engine.fxNow()]).toEqual([null, 95]);
});

it('without new exchanger quotes the last one follows the market, or the bank’s rate if the market is silent for long too', async () => {
  const { app, engine, exchangers, official, market } = await start({ fxMode: 'bestchange' });
  const { cb } = await import('../../market/rates/cb');
  const onMarket = vi.mocked(cb.onMarket);
  market.rates = [{ d: '2024-03-05', v: 80 }];
  exchangers.mockImplementationOnce(async () => offer(95, { market: 90 })).mockRejectedValue(new Error('silent'));
  onMarket.mockImplementation(told(90, 'yahoo'));
  official.mockImplementation(told(88, 'cbr'));
  await app.refreshFx();
  const after = async (hours: number) => {
    vi.advanceTimersByTime(hours * HOUR);
    await app.refreshFx();
    return engine.fxNow();
  };
  onMarket.mockImplementation(told(91, 'yahoo'));
  expect(await after(1)).toBeCloseTo((91 * 95) / 90);
  onMarket.mockRejectedValue(new Error('silent'));
  expect(await after(24)).toBeCloseTo((91 * 95) / 90);
  market.rates.push({ d: '2024-03-06', v: 86 });
  expect(await after(24)).toBeCloseTo((88 * 95) / 86);
});

it('the last exchanger quote follows the market from the moment of the quote, also if that market rate is fetched later', async () => {
  const { app, engine, exchangers } = await start({ fxMode: 'bestchange' });
  const { cb } = await import('../../market/rates/cb');
  const { yahoo } = await import('../../market/shares/yahoo');
  exchangers.mockImplementationOnce(async () => offer(95)).mockRejectedValue(new Error('silent'));
  await app.refreshFx();
  const noon = Date.now();
  vi.advanceTimersByTime(5 * HOUR);
  vi.mocked(cb.onMarket).mockImplementation(told(93, 'yahoo'));
  vi.mocked(yahoo.history).mockImplementation(async () =>
    [-1, 0, 1, 2, 3, 4].map((hour) => [noon + hour * HOUR, 0, 0, 0, hour < 0 ? 90 : 93, null]),
  );
  await app.refreshFx();
  expect(engine.fxNow()).toBeCloseTo((93 * 95) / 90);
});

it('a new exchanger quote is used instead of an estimate from the market, however late both arrive', async () => {
  const { app, engine, exchangers } = await start({ fxMode: 'bestchange' });
  const { cb } = await import('../../market/rates/cb');
  exchangers.mockImplementationOnce(async () => offer(95, { market: 90 }));
  await app.refreshFx();
  vi.advanceTimersByTime(5 * HOUR);
  exchangers.mockImplementation(() => late(offer(97)));
  vi.mocked(cb.onMarket).mockImplementation(() => late({ value: 91, date: '', ts: Date.now(), src: 'yahoo' }));
  const asked = app.refreshFx();
  await vi.advanceTimersByTimeAsync(10_000);
  expect([await asked, engine.fxNow()]).toEqual([true, 97]);
});

it('without an exchanger quote since midnight the bank’s rate is used, adjusted by the last difference between the two', async () => {
  const { app, engine, doc, market, official, exchangers } = await start({ fxMode: 'bestchange' });
  engine.addOp(createOperation('2024-03-06', 'deposit', { asset: 'USDT', qty: 100 }));
  let dollar = 91;
  official.mockImplementation(async () => ({ value: dollar, date: '', ts: Date.now(), src: 'cbr' }));
  const after = async (hours: number) => {
    vi.advanceTimersByTime(hours * HOUR);
    await app.refreshFx();
    await app.closeMissing();
    return [engine.fxNow(), engine.fxBuyNow()];
  };
  exchangers.mockRejectedValue(new Error('none'));
  expect(await after(0)).toEqual([91, null]);
  market.rates = [{ d: '2024-03-06', v: 91.5 }];
  dollar = 92;
  expect(await after(24)).toEqual([92, null]);
  expect(doc.days.map(({ fx }) => fx)).toEqual([91.5]);

  exchangers.mockResolvedValueOnce(offer(95, { at: Date.now() + HOUR, buy: { rate: 96 } }));
  expect(await after(1)).toEqual([95, 96]);
  // The exchanger quote is from yesterday now, so it is adjusted by the change of the bank's rate.
  expect(await after(23)).toEqual([expect.closeTo((92 * 95) / 91.5), null]);
  market.rates.push({ d: '2024-03-07', v: 92 });
  dollar = 93;
  expect(await after(2)).toEqual([expect.closeTo((93 * 95) / 92), null]);
  expect(engine.fiatCfg('RUB').src).toBe('bestchange');
});

it('an exchanger quote keeps the day on which it was received when the user travels to another time zone', async () => {
  vi.stubEnv('TZ', 'Europe/London');
  vi.setSystemTime(new Date('2024-03-06T21:00'));
  const { app, engine, exchangers } = await start({ fxMode: 'bestchange' });
  exchangers.mockImplementation(async () => offer(95));
  await app.refreshFx();
  vi.stubEnv('TZ', 'Asia/Vladivostok');
  vi.setSystemTime(new Date('2024-03-08T09:00'));
  engine.keepHeard();
  vi.unstubAllEnvs();
  expect(engine.heardSoFar()).toMatchObject({ '2024-03-06': { RUB: { rate: 95 } } });
});

it('yesterday’s exchanger quote is saved together with that day’s close, or by itself if no day is to be closed', async () => {
  const { app, engine, changes, exchangers } = await start({ fxMode: 'bestchange' });
  exchangers.mockImplementation(async () => offer(95));
  const nextMorning = async () => {
    await app.refreshFx();
    vi.advanceTimersByTime(24 * HOUR);
    const before = changes();
    await app.refreshFx();
    return changes() - before;
  };
  expect(await nextMorning()).toBe(1);
  engine.addOp(createOperation('2024-03-07', 'deposit', { asset: 'USDT', qty: 100 }));
  expect(await nextMorning()).toBe(0);
  const before = changes();
  vi.advanceTimersByTime(MINUTE);
  expect(changes() - before).toBe(1);
});
