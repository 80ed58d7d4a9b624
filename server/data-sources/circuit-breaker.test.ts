import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MINUTE, SECOND } from '../../src/foundation/time/durations';
import { createJsonFetcher } from '../market/json-fetcher';
import { runAsPartOfTask, WriteRequestTask } from '../requests/load-control/server-task';
import { withCircuitBreaker } from './circuit-breaker';
import type { DataSourceResponse } from './source';

const OKX = 'https://www.okx.com/api/v5/market/ticker';
/** The rate limit of this data source applies per minute, so its first pause after a refusal lasts a minute. */
const BINANCE = 'https://api.binance.com/api/v3/ticker/price';
const answer = (fields: Partial<DataSourceResponse> = {}): DataSourceResponse => ({
  status: 200,
  type: 'application/json',
  body: Buffer.from('{}'),
  ...fields,
});

function sourceOf(reply: () => Promise<DataSourceResponse>) {
  const asked = vi.fn<() => Promise<DataSourceResponse>>(reply);
  const source = withCircuitBreaker(asked);
  const ask = async (url = BINANCE) => (await source({ method: 'GET', url, headers: {} })).status;
  /** Sends a request every minute. Returns the minutes in which it reached the data source. */
  const askedAfter = async (minutes: number) => {
    const times: number[] = [];
    for (let i = 1; i <= minutes; i++) {
      vi.advanceTimersByTime(MINUTE);
      const before = asked.mock.calls.length;
      await ask().catch(() => {});
      if (asked.mock.calls.length > before) times.push(i);
    }
    return times;
  };
  return { asked, ask, askedAfter };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('after a refusal no requests are sent, for longer each time; other sources aren’t affected', async () => {
  const { asked, ask, askedAfter } = sourceOf(async () => answer({ status: 429 }));
  expect([await ask(), await ask(), await ask(`${BINANCE}?symbol=BTCUSDT`)]).toEqual([429, 429, 429]);
  expect(asked).toHaveBeenCalledTimes(1);
  await ask('https://api.mexc.com/api/v3/time');
  expect(asked).toHaveBeenCalledTimes(2);
  expect(await askedAfter(70)).toEqual([1, 3, 7, 15, 31, 61]);
  asked.mockImplementation(async () => answer());
  vi.advanceTimersByTime(30 * MINUTE);
  expect([await ask(), await ask()]).toEqual([200, 200]);
  expect(asked).toHaveBeenCalledTimes(10);
});

test('a refused client waits for as long as the source asks; once several were refused, all clients wait', async () => {
  const { asked, ask } = sourceOf(async () => answer({ status: 403, retryAfterMs: 10 * MINUTE }));
  const as = (guest: string) => runAsPartOfTask(new WriteRequestTask(guest), ask);
  for (let minute = 0; minute < 10; minute++) {
    expect(await as('a')).toBe(403);
    vi.advanceTimersByTime(MINUTE - 1);
  }
  expect(asked).toHaveBeenCalledTimes(1);
  for (const guest of ['b', 'c', 'd', 'e', 'f']) expect(await as(guest)).toBe(403);
  expect(asked).toHaveBeenCalledTimes(4);
});

test('a ban by Binance applies to all clients at once, whoever has caused it, and for as long as it says', async () => {
  const { asked, ask } = sourceOf(async () => answer({ status: 418, retryAfterMs: 10 * MINUTE }));
  const as = (guest: string, url?: string) => runAsPartOfTask(new WriteRequestTask(guest), () => ask(url));
  const average = createJsonFetcher(asked);
  const averageAs = (guest: string) =>
    runAsPartOfTask(new WriteRequestTask(guest), () => average(BINANCE, 1000)).catch(() => {});
  expect(await as('a')).toBe(418);
  await averageAs('a');
  vi.advanceTimersByTime(10 * MINUTE - 1);
  expect([await as('b'), await as('c', 'https://api.binance.com/sapi/v1/other'), await ask()]).toEqual([418, 418, 418]);
  await averageAs('b');
  expect(asked).toHaveBeenCalledTimes(2);
  vi.advanceTimersByTime(1);
  asked.mockImplementation(async () => answer());
  expect(await as('b')).toBe(200);
});

test('at another exchange the same status only applies to the client that has received it, and not to others or their averages', async () => {
  const KUCOIN = 'https://api.kucoin.com/api';
  const { asked, ask } = sourceOf(async () => answer({ status: 418 }));
  const as = (guest: string) => runAsPartOfTask(new WriteRequestTask(guest), () => ask(`${KUCOIN}/v1/symbols`));
  const average = createJsonFetcher(asked);
  const averageAs = (guest: string) => runAsPartOfTask(new WriteRequestTask(guest), () => average(KUCOIN, 1000));
  expect(await as('a')).toBe(418);
  await expect(averageAs('a')).rejects.toThrow('418');
  asked.mockImplementation(async () => answer());
  expect([await as('a'), await as('b'), await averageAs('b')]).toEqual([418, 200, {}]);
});

test('of many simultaneous requests the refused ones count as one, and the successful ones don’t end the back-off', async () => {
  let left = 3;
  const { asked, ask, askedAfter } = sourceOf(async () => {
    if (left-- > 0) return answer({ status: 429 });
    await Promise.resolve();
    return answer();
  });
  await Promise.all(Array.from({ length: 6 }, () => ask()));
  expect([asked.mock.calls.length, await ask()]).toEqual([6, 429]);
  asked.mockImplementation(async () => answer({ status: 429 }));
  expect(await askedAfter(7)).toEqual([1, 3, 7]);
});

test('a source sets the length of its back-off, and a later request gets the time that is left', async () => {
  const { ask, askedAfter, asked } = sourceOf(async () => answer({ status: 429, retryAfterMs: 5 * MINUTE }));
  await ask();
  expect(await askedAfter(11)).toEqual([5, 10]);
  const late = withCircuitBreaker(asked);
  await late({ method: 'GET', url: OKX, headers: {} });
  vi.advanceTimersByTime(4 * MINUTE);
  expect((await late({ method: 'GET', url: OKX, headers: {} })).retryAfterMs).toBe(MINUTE);
});

test.each([
  [
    'that limits requests by seconds is paused for seconds, and only for the refused path',
    429,
    OKX,
    5,
    [200, 429, 429],
  ],
  [
    'that bans for ten minutes is paused for as long',
    403,
    'https://api.bybit.com/v5/market/kline',
    600,
    [403, 403, 403],
  ],
])('a source %s', async (_, status, url, seconds, meanwhile) => {
  const { asked, ask } = sourceOf(async () => answer({ status }));
  await ask(url);
  asked.mockImplementation(async () => answer());
  const other = await ask(new URL('history-candles', url).href);
  vi.advanceTimersByTime(seconds * SECOND - 1);
  expect([other, await ask(url), await ask(url)]).toEqual(meanwhile);
  vi.advanceTimersByTime(1);
  expect(await ask(url)).toBe(200);
});

const [YAHOO, BYBIT] = ['https://query1.finance.yahoo.com', 'https://api.bybit.com'];
test.each([
  [
    'refuses one of its services still gets requests for the others',
    { status: 429 },
    `${YAHOO}/v1/none`,
    `${YAHOO}/v8/a`,
    2,
  ],
  [
    'says how long to wait gets no other requests',
    { status: 403, retryAfterMs: MINUTE },
    `${OKX}`,
    'https://www.okx.com/',
    1,
  ],
  [
    'bans an address with a status of its own gets no other requests',
    { status: 403 },
    `${BYBIT}/v5/a`,
    `${BYBIT}/v5/b`,
    1,
  ],
  ['forbids one request still gets others', { status: 403 }, OKX, OKX, 2],
])('a source that %s', async (_, reply, first, second, times) => {
  const { asked, ask } = sourceOf(async () => answer(reply));
  expect([await ask(first), await ask(second)]).toEqual([reply.status, reply.status]);
  expect(asked).toHaveBeenCalledTimes(times);
});

test('a source that accepts connections and never responds delays one request only', async () => {
  const { asked, ask } = sourceOf(() => new Promise(() => {}));
  void ask();
  vi.advanceTimersByTime(5000);
  await expect(ask()).rejects.toThrow('silent');
  expect(asked).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(MINUTE);
  void ask();
  expect(asked).toHaveBeenCalledTimes(2);
});

test('a response that is slow or too large doesn’t keep others from a source that responds to them', async () => {
  const { asked, ask } = sourceOf(async () => answer());
  asked.mockImplementationOnce(() => new Promise(() => {}));
  void ask();
  for (let second = 0; second < 10; second++) {
    await vi.advanceTimersByTimeAsync(1000);
    expect(await ask()).toBe(200);
  }
  asked.mockImplementationOnce(async () => {
    await vi.advanceTimersByTimeAsync(6000);
    throw new Error('The answer is too large');
  });
  await expect(ask()).rejects.toThrow('large');
  expect(await ask()).toBe(200);
});
