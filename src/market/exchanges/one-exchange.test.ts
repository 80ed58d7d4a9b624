import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { HOUR } from '../../foundation/time/durations';
import type { Candle } from '../types';

const NOW = Date.UTC(2025, 5, 2, 12);
const hours = (from: number, to: number): Candle[] =>
  Array.from({ length: Math.ceil((to - from) / HOUR) }, (_, i) => ({
    t: from + i * HOUR,
    o: 1,
    h: 1,
    l: 1,
    c: 1,
    v: 1,
  }));

async function start() {
  vi.resetModules();
  const [{ ex }, { QZ }] = await Promise.all([import('../ex'), import('../../foundation/qz')]);
  return { ex, QZ };
}

beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

describe('a range of candles from one exchange', () => {
  const from = NOW - 250 * HOUR;

  it('is requested in pages, and continued where a page was incomplete', async () => {
    const { ex } = await start();
    const cut = vi
      .spyOn(ex.adapters.okx, 'klines')
      .mockImplementation(async (_symbol, _tf, a, b) => hours(a, Math.min(b, a + 60 * HOUR)).toReversed());
    const candles = await ex.klinesRange('okx:BTC-USDT', '60m', from, NOW);
    expect(candles.map(({ t }) => t)).toEqual(hours(from, NOW).map(({ t }) => t));
    expect(candles.partial).toBeUndefined();
    expect(cut.mock.calls.slice(0, 3).map(([, , a, b]) => (b - a) / HOUR)).toEqual([100, 100, 50]);
    expect(cut).toHaveBeenCalledTimes(5);
    // This range is slightly longer than a full page. No candle begins in the rest, so the rest isn't requested.
    await ex.klinesRange('okx:BTC-USDT', '1h', NOW - 99.9 * HOUR, NOW + 0.1 * HOUR + 1);
    expect(cut).toHaveBeenCalledTimes(7);
  });

  it('is marked as partial when a page is missing, and fails only when all are', async () => {
    const { ex } = await start();
    const klines = vi.spyOn(ex.adapters.okx, 'klines').mockImplementation(async (_symbol, _tf, a, b) => {
      if (a === from) throw new Error('first');
      return hours(a, b);
    });
    const candles = await ex.klinesRange('okx:BTC-USDT', '1h', from, NOW);
    expect([candles.length, candles.partial]).toEqual([150, true]);

    klines.mockImplementation(async (_symbol, _tf, a) => Promise.reject(new Error(a === from ? 'first' : 'other')));
    await expect(ex.klinesRange('okx:BTC-USDT', '1h', from, NOW)).rejects.toThrow('first');
    await expect(ex.klinesRange('okx:BTC-USDT', '1s', from, NOW)).rejects.toThrow('OKX: 1s');
    expect(await ex.klinesRange('okx:BTC-USDT', '1h', NOW, NOW)).toEqual([]);
  });
});

it('a job pool runs no more jobs at once than allowed, and returns a failed job’s error in its place', async () => {
  const { runJobsInParallel } = await import('../requests/job-pool');
  let running = 0;
  let most = 0;
  const all = runJobsInParallel([5, 4, 3, 2, 1], 2, async (item, index) => {
    most = Math.max(most, ++running);
    await new Promise((next) => setTimeout(next, item));
    running -= 1;
    if (item === 3) throw new Error('three');
    return item * 10 + index;
  });
  await vi.runAllTimersAsync();
  expect(await all).toEqual([50, 41, { error: new Error('three') }, 23, 14]);
  expect(most).toBe(2);
});

it('only pairs with USDT are listed, and tokenised stocks are marked', async () => {
  const { ex } = await start();
  vi.spyOn(ex.adapters.okx, 'symbols').mockResolvedValue(
    ['BTC-USDT', 'BTC-USDC', 'TSLAON-USDT', 'ON-USDT'].map((sym) => ({ sym, p: 1 })),
  );
  expect(await ex.symbols('okx')).toEqual([
    { sym: 'BTC-USDT', base: 'BTC', p: 1, stock: false },
    { sym: 'TSLAON-USDT', base: 'TSLAON', p: 1, stock: true },
    { sym: 'ON-USDT', base: 'ON', p: 1, stock: false },
  ]);
});

it('the change of a day is known only if the exchange reports the opening price', async () => {
  const { ex } = await start();
  const ticker = vi.spyOn(ex.adapters.bybit, 'ticker').mockResolvedValue({ p: 11, open: 10 });
  expect((await ex.ticker24('bybit:BTCUSDT')).ch24).toBeCloseTo(0.1);
  ticker.mockResolvedValue({ p: 11, open: null });
  expect(await ex.ticker24('bybit:BTCUSDT')).toEqual({ sym: 'bybit:BTCUSDT', p: 11, open: null, ch24: null });
});

describe('an exchange that refuses the user’s country', () => {
  it('gives a clear error, which is remembered after a restart, and isn’t requested again for six hours', async () => {
    const stored = new Map<string, string>();
    vi.stubGlobal('localStorage', {
      getItem: (name: string) => stored.get(name) ?? null,
      setItem: (name: string, text: string) => void stored.set(name, text),
    });
    const first = await start();
    const heard = vi.fn<(exchange?: unknown) => void>();
    first.QZ.on('ex:blocked', heard);
    const refuse = Object.assign(new Error('Service unavailable'), { status: 451 });
    vi.spyOn(first.ex.adapters.binance, 'ticker').mockRejectedValue(refuse);
    const words = {
      message: 'Binance не отдаёт данные в вашем регионе — это ограничение самой биржи',
      status: 451,
      geo: true,
    };
    await expect(first.ex.price('binance:BTCUSDT')).rejects.toMatchObject(words);
    expect(heard).toHaveBeenCalledExactlyOnceWith('binance');

    const { ex } = await start();
    const ticker = vi.spyOn(ex.adapters.binance, 'ticker').mockResolvedValue({ p: 1, open: 1 });
    vi.setSystemTime(NOW + 6 * HOUR - 1);
    await expect(ex.price('binance:BTCUSDT')).rejects.toMatchObject(words);
    expect(ticker).not.toHaveBeenCalled();
    vi.setSystemTime(NOW + 6 * HOUR);
    expect(await ex.price('binance:BTCUSDT')).toBe(1);
  });

  it('is requested again in another network, for example after a VPN was switched off', async () => {
    const { ex, QZ } = await start();
    ex.block('binance');
    vi.spyOn(ex.adapters.binance, 'ticker').mockResolvedValue({ p: 1, open: 1 });
    QZ.emit('net:changed', 'vpn');
    expect(await ex.price('binance:BTCUSDT')).toBe(1);
  });

  it('is recognised by the status, the flag or the text of its error', async () => {
    const { ex } = await start();
    const errors = [
      { status: 451 },
      { geo: true },
      new Error("according to 'B. ELIGIBILITY'"),
      { status: 403 },
      null,
      'x',
    ];
    expect(errors.map(ex.geoErr)).toEqual([true, true, true, false, false, false]);
  });
});
