// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createCoin, createDiary, createOperation } from '../../diary/fixture';
import type { Diary } from '../../diary/types';
import { MINUTE } from '../../foundation/time/durations';
import { sleep } from '../../foundation/time/waiting';
import type { TradingViewQuote } from '../../market/types';
import { startTestApp } from '../test-app-fixture';

const NOON = new Date('2024-03-06T12:00').getTime();

function bitcoin(): Diary {
  return createDiary({ ops: [createOperation('2024-03-06', 'deposit', { asset: 'BTC', qty: 1, price: 50_000 })] });
}

function fail(): never {
  throw new Error('failed on purpose');
}

async function run(doc: Diary) {
  const started = await startTestApp(doc);
  void started.app.tick(true);
  await vi.advanceTimersByTimeAsync(1);
  return started;
}

beforeEach(() => {
  vi.useFakeTimers({ now: NOON });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

describe('the price loop', () => {
  it('updates other prices when one market never responds', async () => {
    const doc = bitcoin();
    doc.ops.push(createOperation('2024-03-06', 'deposit', { asset: 'ETH', qty: 1, price: 2000 }));
    const { app, ex, market } = await run(doc);
    vi.spyOn(ex, 'price').mockImplementation((key) =>
      key.includes('ETH') ? new Promise(() => {}) : Promise.resolve(market.getCoinPrice('BTCUSDT', 0)),
    );
    market.prices['BTC'] = 51_000;
    await vi.advanceTimersByTimeAsync(MINUTE);
    expect([app.prices['BTC']?.p, app.prices['ETH']?.p, app.online]).toEqual([51_000, 2000, true]);
    market.prices['BTC'] = 52_000;
    await vi.advanceTimersByTimeAsync(MINUTE);
    expect(app.live?.a['BTC']?.p).toBe(52_000);
  });

  it('continues after an error in any of its steps', async () => {
    const told = vi.spyOn(console, 'error').mockReturnValue();
    const { QZ, app, engine, market } = await run(bitcoin());
    const evaluate = vi.fn<() => void>();
    Object.assign(QZ, { alerts: { watchedAssets: () => [], sample: fail, evaluate, heartbeat: fail } });
    const liveView = vi.spyOn(engine, 'liveView').mockImplementation(fail);
    await vi.advanceTimersByTimeAsync(20_000);
    expect(evaluate).toHaveBeenCalled();
    liveView.mockRestore();
    market.prices['BTC'] = 51_000;
    await vi.advanceTimersByTimeAsync(6000);
    expect(app.live?.usd).toBe(51_000);
    expect(told).toHaveBeenCalled();
  });

  it('notices an unreachable market at its first failure and keeps the last prices', async () => {
    const { app, market } = await run(bitcoin());
    market.isReachable = false;
    await vi.advanceTimersByTimeAsync(6000);
    expect(app).toMatchObject({
      online: false,
      lastErr: expect.stringContaining('BTCUSDT'),
      live: { usd: 50_000, a: { BTC: { live: true } } },
    });
    await vi.advanceTimersByTimeAsync(4 * 60 * MINUTE);
    // After four hours without a response, the last price no longer counts as live.
    expect(app.live?.a['BTC']).toMatchObject({ p: 50_000, live: false });
    market.isReachable = true;
    await vi.advanceTimersByTimeAsync(30_000);
    expect([app.online, app.live?.a['BTC']?.live]).toEqual([true, true]);
  });

  it.each([
    [1, 2],
    [undefined, 5],
    [10, 10],
  ])('with the interval %s runs every %s seconds, however slow responses are', async (pollSec, seconds) => {
    const doc = bitcoin();
    Object.assign(doc.settings, { pollSec });
    const { ex } = await run(doc);
    vi.mocked(ex.prefetch)
      .mockClear()
      .mockImplementation(() => sleep(900).then(() => 1));
    await vi.advanceTimersByTimeAsync(60_000);
    expect(vi.mocked(ex.prefetch).mock.calls.length).toBe(60 / seconds);
  });
});

it('the loop waits while the app is paused, and only one update runs at a time', async () => {
  const { app, ex } = await run(bitcoin());
  app.paused = true;
  vi.mocked(ex.prefetch).mockClear();
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(ex.prefetch).not.toHaveBeenCalled();
  app.paused = false;
  vi.mocked(ex.prefetch).mockReturnValueOnce(new Promise((done) => setTimeout(done, 100)));
  const ended = vi.fn<() => void>();
  void app.tick(true);
  void app.tick(true).then(ended);
  await vi.advanceTimersByTimeAsync(99);
  expect(ended).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(ended).toHaveBeenCalled();
  expect(ex.prefetch).toHaveBeenCalledOnce();
});

it('yesterday’s change disappears at midnight, not with the next price update', async () => {
  vi.setSystemTime(new Date('2024-03-06T23:59:50'));
  const doc = bitcoin();
  doc.settings.pollSec = 60;
  const { app } = await run(doc);
  await vi.advanceTimersByTimeAsync(5000);
  expect([app.live?.d, app.catchingUp]).toEqual(['2024-03-06', false]);
  await vi.advanceTimersByTimeAsync(5100);
  expect([app.live?.d, app.catchingUp]).toEqual(['2024-03-07', true]);
});

it('quotes of shares are requested at once after the app was inactive for hours', async () => {
  const doc = createDiary({ ops: [createOperation('2024-03-06', 'deposit', { asset: 'AAPL', qty: 1, price: 190 })] });
  doc.assets.push(createCoin('AAPL', { source: 'tv', tv: 'NASDAQ:AAPL', cur: 'USD', sym: null }));
  const { app, market } = await startTestApp(doc);
  await app.tvTick();
  vi.setSystemTime(NOON + 240 * MINUTE);
  market.sharePrice = 210;
  await app.tick(true);
  expect(app.live?.a['AAPL']).toMatchObject({ p: 210, live: true });
});

it('quotes of another portfolio’s shares are requested at once when it is opened', async () => {
  const doc = createDiary({ ops: [createOperation('2024-03-06', 'deposit', { asset: 'AAPL', qty: 1, price: 190 })] });
  doc.assets.push(createCoin('AAPL', { source: 'tv', tv: 'NASDAQ:AAPL', cur: 'USD', sym: null }));
  const { app, engine, market } = await startTestApp(doc);
  const { tv } = await import('../../market/shares/tv');
  const { 'NASDAQ:AAPL': apple } = await tv.quotes([]);
  vi.mocked(tv.quotes).mockImplementation(async (tickers) =>
    Object.fromEntries(
      tickers.map((ticker) => [ticker, { ...apple, p: market.sharePrice, ts: Date.now() } as TradingViewQuote]),
    ),
  );
  await app.tvTick();
  engine.set(bitcoin());
  vi.setSystemTime(NOON + 60 * MINUTE);
  await app.tvTick();
  market.sharePrice = 210;
  engine.set(doc);
  void app.afterDataChange();
  await vi.advanceTimersByTimeAsync(1000);
  expect(app.live?.a['AAPL']).toMatchObject({ p: 210, live: true });
});

it('without new quotes, a share is valued at its last closing price instead of an older quote', async () => {
  const doc = createDiary({ ops: [createOperation('2024-03-05', 'deposit', { asset: 'AAPL', qty: 1, price: 190 })] });
  doc.assets.push(createCoin('AAPL', { source: 'tv', tv: 'NASDAQ:AAPL', cur: 'USD', sym: null }));
  const { app, engine } = await startTestApp(doc);
  await app.tick(true);
  const { tv } = await import('../../market/shares/tv');
  vi.mocked(tv.quotes).mockResolvedValue({});
  vi.setSystemTime(NOON + 48 * 60 * MINUTE);
  for (const [day, p] of Object.entries({ '2024-03-06': 204, '2024-03-07': 230 })) engine.closeDay(day, { AAPL: p });
  await app.tick(true);
  expect(app.live).toMatchObject({ usd: 230, pnl: 0, a: { AAPL: { p: 230, live: false } } });
});

it('today’s change starts from an archived close only if that was stored after its day had ended', async () => {
  vi.stubEnv('TZ', 'UTC');
  const midnight = Date.UTC(2024, 2, 6);
  vi.setSystemTime(midnight + 60 * MINUTE);
  const { app, ex } = await startTestApp(bitcoin());
  const { candleArchive } = await import('../../market/archive/device-archive');
  vi.mocked(ex.klinesRange).mockResolvedValue([{ t: midnight, o: 103, h: 103, l: 103, c: 103, v: 1 }]);
  const cases = { OPEN: [-1, null], FAILED: [1, 'away'], ENDED: [1, null] } as const;
  const keys = Object.entries(cases).map(([name, [minutes, err]]) => {
    const key = `aggregate:${name}USDT`;
    candleArchive.mergeRows(key, '1D', [[midnight - 24 * 60 * MINUTE, 90, 100, 90, 100]]);
    Object.assign(candleArchive.getSeries(key, '1D'), { sync: midnight + minutes * MINUTE, err });
    return key;
  });
  await app.pullDayOpens(keys);
  expect(keys.map(app.dayOpen)).toEqual([103, 103, 100]);
});

it.each(['Asia/Tokyo', 'Asia/Kolkata', 'America/New_York'])(
  'a coin’s change today is the same among the quotes and the assets: %s',
  async (zone) => {
    vi.stubEnv('TZ', zone);
    vi.setSystemTime(new Date('2024-03-06T15:30'));
    const doc = createDiary({
      ops: [createOperation('2024-03-04', 'deposit', { asset: 'BTC', qty: 1, price: 50_000 })],
    });
    const { app, engine, market } = await startTestApp(doc);
    market.hourlyRise = 10;
    await app.tick(true);
    await app.tick(true);
    const keys = ['aggregate:BTCUSDT', 'aggregate:ETHUSDT'];
    await app.pullDayOpens(keys);
    const [held, other] = keys.map((key) => app.dayChange(key, { p: market.getCoinPrice(key, Date.now()) }));
    const [row] = app.live ? engine.assetRows(app.live) : [];
    expect(engine.lastClosed()?.d).toBe('2024-03-05');
    expect(held).toBeCloseTo(row?.pricePct ?? NaN, 12);
    // The simulated price changes once an hour, so the last price before midnight is that of 23:00.
    expect(other).toBeCloseTo(2150 / 2230 - 1, 12);
  },
);

it('a displayed market is polled until the last part of the page that shows it has closed', async () => {
  const { app } = await startTestApp(bitcoin());
  const [one, two] = [app.watchMarket('aggregate:ETHUSDT'), app.watchMarket('aggregate:ETHUSDT')];
  one();
  one();
  expect(app.symbolsToPoll()).toContain('aggregate:ETHUSDT');
  two();
  expect(app.symbolsToPoll()).not.toContain('aggregate:ETHUSDT');
  expect(app.watch).toEqual({});
});
