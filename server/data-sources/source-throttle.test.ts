/*
 * Runs the throttle behind the circuit breaker against a simulated source, with fake timers that
 * drive both the waiting and the source's clock. Client requests run inside a guest's task, so
 * that their weight counts towards that guest. A request outside any task counts as the server's
 * own.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SECOND } from '../../src/foundation/time/durations';
import { createJsonFetcher } from '../market/json-fetcher';
import { ServerTask, runAsPartOfTask } from '../requests/load-control/server-task';
import { withCircuitBreaker } from './circuit-breaker';
import type { DataSourceFetcher } from './source';
import { DataSourceThrottle } from './source-throttle';

class Guest extends ServerTask {
  hasHungUp = false;
  constructor(private readonly site: string) {
    super();
  }
  getWaiters(): string[] {
    return this.hasHungUp ? [] : [this.site];
  }
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Simulates a data source that allows `most` requests within `spanMs` milliseconds, and calls `refused` for each
 * further one. `ask` sends it requests through the server's throttle. They take a random time to arrive.
 */
function strict(most: number, spanMs: number) {
  let began: number[] = [];
  const refused = vi.fn<() => void>();
  const source: DataSourceFetcher = async () => {
    // The delay can bring requests closer together: one sent at 0 ms may arrive at 400, and one
    // sent at 2000 may arrive at once, only 1600 ms later. The throttle's extra half second covers
    // this.
    await new Promise((arrived) => setTimeout(arrived, 400 * Math.random()));
    began = began.filter((at) => at > Date.now() - spanMs);
    if (began.push(Date.now()) > most) refused();
    return { status: 200, type: 'application/json', body: Buffer.from('{}') };
  };
  // Each call gets a new throttle, so no test inherits used-up limits from another.
  return { refused, ask: withCircuitBreaker(source, { throttle: new DataSourceThrottle() }) };
}

const OKX = 'https://www.okx.com/api/v5/market';
const BITGET = 'https://api.bitget.com/api/v2/spot/market/candles';

// The third value counts requests, not weight: 2000 / 3 gives 666 for KuCoin, and 6000 / 5 gives
// 1200 for Binance.
test.each<[string, string, number, number]>([
  ['OKX', `${OKX}/history-candles?instId=BTC-USDT`, 20, 2],
  ['Bitget', BITGET, 20, 1],
  ['Gate', 'https://api.gateio.ws/api/v4/spot/candlesticks', 200, 10],
  ['MEXC', 'https://api.mexc.com/api/v3/klines', 500, 10],
  ['Bybit', 'https://api.bybit.com/v5/market/kline', 600, 5],
  ['KuCoin, with a weight of three,', 'https://api.kucoin.com/api/v1/market/candles', 666, 30],
  ['Binance, with a weight of five,', 'https://api.binance.com/api/v3/depth', 1200, 60],
])('many simultaneous requests to %s never exceed its rate limit', async (_, url, most, seconds) => {
  const { refused, ask } = strict(most, seconds * SECOND);
  let served = 0;
  let turnedAway = 0;
  const get = (site: string) =>
    runAsPartOfTask(new Guest(site), () => ask({ method: 'GET', url, headers: {} })).then(
      () => served++,
      ({ code }: { code: string }) => code === 'busy' && turnedAway++,
    );
  const all = Array.from({ length: most + 60 }, (_, i) => get(`10.0.0.${i % 40}`));
  await vi.advanceTimersByTimeAsync(SECOND);
  // Clients may use 0.8 of a limit. For OKX that is 16 of 20 requests, and the test asks for at
  // least 15.
  expect(served).toBeGreaterThanOrEqual(Math.floor(0.79 * most));
  const began = Date.now();
  // Sent outside a task, this request may use the fifth that clients can't, so it gets through
  // although they have used up their share.
  const gathered = ask({ method: 'GET', url, headers: {} }).then(() => Date.now() - began);
  await vi.advanceTimersByTimeAsync(9 * SECOND);
  expect(await gathered).toBeLessThan(SECOND);
  // An error other than `busy` raises neither counter, so the sum would fall short.
  expect([served + turnedAway, refused.mock.calls.length]).toEqual([all.length, 0]);
});

test('a client that disconnects or has waited too long doesn’t make the source look unreachable', async () => {
  const asked = createJsonFetcher(strict(Infinity, SECOND).ask);
  const get = (guest: Guest) =>
    runAsPartOfTask(guest, () => asked(`${OKX}/history-candles`, 10 * SECOND)).then(
      () => 'served',
      ({ name, code }: { name: string; code?: string }) => code ?? name,
    );
  const [patient, gone] = [new Guest('patient'), new Guest('gone')];
  gone.hasHungUp = true;
  const all = [gone, ...Array<Guest>(90).fill(patient)].map(get);
  await vi.advanceTimersByTimeAsync(6 * SECOND);
  // All three outcomes must occur, or the next request would prove nothing about them.
  expect(new Set(await Promise.all(all))).toEqual(new Set(['AbortError', 'served', 'busy']));
  const next = get(new Guest('next'));
  await vi.advanceTimersByTimeAsync(SECOND);
  expect(await next).toBe('served');
});

test('a client with many requests doesn’t delay others, and each path has a limit of its own', async () => {
  const { ask } = strict(Infinity, SECOND);
  const ended: string[] = [];
  const get = (site: string, path = 'history-candles') =>
    runAsPartOfTask(new Guest(site), () => ask({ method: 'GET', url: `${OKX}/${path}`, headers: {} })).then(
      () => ended.push(`${site} ${path}`),
      () => {},
    );
  for (let i = 0; i < 60; i++) void get('greedy');
  await vi.advanceTimersByTimeAsync(SECOND);
  // After its first few requests, the client may only fill 0.6 of the limit: 12 of 20.
  expect(ended).toHaveLength(12);
  void get('modest');
  void get('modest', 'tickers');
  // Too short for the first 12 requests to leave the 2.5-second window, so nothing more from the
  // greedy client can end here.
  await vi.advanceTimersByTimeAsync(SECOND / 2);
  expect(ended.slice(12).toSorted()).toEqual(['modest history-candles', 'modest tickers']);
});
