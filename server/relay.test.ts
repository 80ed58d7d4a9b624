import Fastify from 'fastify';
import { afterEach, describe, expect, test, vi } from 'vitest';
import { MINUTE } from '../src/foundation/time/durations';
import { runRequestsAsServerTasks } from './requests/load-control/server-task';
import { addErrorHandlers } from './requests/responses/error-handlers';
import { relayRoutes } from './relay';
import type { DataSourceFetcher, DataSourceResponse, DataSourceRequest } from './data-sources/source';

afterEach(() => void vi.useRealTimers());

const TICKER = 'https://api.mexc.com/api/v3/ticker/price?symbol=BTCUSDT';

function relayOver(answer: Partial<DataSourceResponse> | Error = {}) {
  const asked: DataSourceRequest[] = [];
  const server = Fastify();
  void server.register(
    relayRoutes(async (request) => {
      asked.push(request);
      if (answer instanceof Error) throw answer;
      return { status: 200, type: 'application/json', body: Buffer.from('{"price":"1"}'), ...answer };
    }),
  );
  const get = (url: string, query = '', headers = {}) =>
    server.inject({ url: `/relay?u=${encodeURIComponent(url)}${query}`, headers });
  return { server, asked, get };
}

test.each([
  'http://api.mexc.com/',
  'https://example.com/',
  'https://api.mexc.com.example.com/',
  'https://example.com/https://api.mexc.com/',
  'https://api.mexc.com@example.com/',
  'https://example.com#https://api.mexc.com/',
  'https://user:word@api.mexc.com/',
  'https://api.mexc.com:8443/',
  'https://api.mexc.com./',
  'https://api.mexc.com\\@example.com/',
  'https://127.0.0.1/',
  'https://localhost/',
  '//api.mexc.com/',
  'file:///etc/passwd',
  '',
])('never sends a request to %s', async (url) => {
  const { asked, get } = relayOver();
  const answer = await get(url);
  expect(answer.statusCode).toBe(400);
  expect(answer.json()).toMatchObject({ code: 'bad_address' });
  expect(asked).toEqual([]);
});

test('returns the response unchanged, and prevents scripts in it from running', async () => {
  const body = Buffer.from('<svg onload="steal()"/>');
  const answer = await relayOver({ type: 'image/svg+xml', body }).get(TICKER);
  expect(answer.rawPayload).toEqual(body);
  expect(answer.headers).toMatchObject({ 'content-type': 'image/svg+xml', 'content-security-policy': 'sandbox' });
});

test('sends the source only the headers that the client wants to send', async () => {
  const { asked, get } = relayOver();
  await get(TICKER, '', {
    authorization: 'Bearer secret',
    cookie: 'session=secret',
    'x-forwarded-for': '203.0.113.7',
    'x-relay-headers': JSON.stringify({
      Referer: 'https://www.mexc.com/',
      accept: 'text/xml',
      Cookie: 'a=b',
      Authorization: 'x',
      Origin: 'a\r\nb: c',
    }),
  });
  expect(asked[0]?.headers).toEqual({ referer: 'https://www.mexc.com/', accept: 'text/xml' });
});

test('a POST request forwards its body to the source', async () => {
  const { server, asked } = relayOver();
  await server.inject({
    method: 'POST',
    url: `/relay?u=${encodeURIComponent('https://scanner.tradingview.com/global/scan')}`,
    headers: { 'content-type': 'text/plain; charset=utf-8' },
    payload: '{"columns":["close"]}',
  });
  expect(asked[0]).toMatchObject({ method: 'POST', body: '{"columns":["close"]}' });
});

describe('what a client could mistake for a failure of the relay itself', () => {
  test.each([404, 405, 429, 502, 503, 504])('a source’s status %i is returned in the body', async (status) => {
    const answer = await relayOver({ status, type: 'text/html', body: Buffer.from('<html>') }).get(TICKER);
    expect(answer.statusCode).toBe(502);
    expect(answer.json()).toMatchObject({ code: 'source', status });
  });

  test.each([400, 403, 451])('a source’s status %i is returned unchanged', async (status) => {
    const answer = await relayOver({ status, body: Buffer.from('{"msg":"no"}') }).get(TICKER);
    expect(answer.statusCode).toBe(status);
    expect(answer.json()).toEqual({ msg: 'no' });
  });

  test('no answer at all is a failure of the source', async () => {
    const answer = await relayOver(new Error('ECONNREFUSED')).get(TICKER);
    expect(answer.statusCode).toBe(502);
    expect(answer.json()).toMatchObject({ code: 'source' });
  });

  test('a source that takes too long fails before the client gives up on the server', async () => {
    const server = Fastify();
    void server.register(relayRoutes(() => new Promise(() => {}), {}, { timeoutMs: 30 }));
    const answer = await server.inject(`/relay?u=${encodeURIComponent(TICKER)}`);
    expect([answer.statusCode, answer.json().code]).toEqual([502, 'source']);
  });
});

test('caches a response for a moment, unless it was an error or a new one is requested', async () => {
  const good = relayOver();
  await Promise.all([good.get(TICKER), good.get(TICKER)]);
  await good.get(TICKER);
  expect(good.asked).toHaveLength(1);
  await good.get(TICKER, '&fresh=1');
  await good.get(TICKER, '', { 'x-relay-headers': '{"Accept":"text/xml"}' });
  expect(good.asked).toHaveLength(3);

  const bad = relayOver({ status: 400 });
  await bad.get(TICKER);
  await bad.get(TICKER);
  expect(bad.asked).toHaveLength(2);
});

test('the candles of Yahoo Finance that every opened app needs are requested once a minute', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const { asked, get } = relayOver();
  const chart = 'https://query1.finance.yahoo.com/v8/finance/chart/AAPL?period1=1&period2=2&interval=';
  for (let second = 0; second < 60; second += 10) {
    vi.setSystemTime(Date.now() + 10_000);
    for (const interval of ['15m', '1d', '1m']) await get(chart + interval);
  }
  expect(['15m', '1d', '1m'].map((one) => asked.filter(({ url }) => url.endsWith(`=${one}`)).length)).toEqual([
    1, 1, 6,
  ]);
});

function guestsAt(source: DataSourceFetcher) {
  const server = Fastify({ trustProxy: true });
  runRequestsAsServerTasks(server);
  addErrorHandlers(server);
  void server.register(relayRoutes(source));
  let turn = 0;
  return async (guest: string, url: string, method: 'GET' | 'POST' = 'GET') => {
    const path = `/relay?u=${encodeURIComponent(`${url}&turn=${turn++}`)}`;
    return (await server.inject({ method, url: path, headers: { 'x-forwarded-for': guest } })).statusCode;
  };
}

test('one client can’t use all connections to an exchange', async () => {
  const open: (() => void)[] = [];
  const get = guestsAt(async () => {
    await new Promise<void>((answer) => open.push(answer));
    return { status: 200, type: 'application/json', body: Buffer.from('{}') };
  });
  const greedy = Array.from({ length: 6 }, () => get('198.51.100.1', TICKER));
  await expect.poll(() => open.length).toBe(4);
  const other = get('198.51.100.2', TICKER);
  await expect.poll(() => open.length).toBe(5);
  for (const answer of open.splice(0)) answer();
  expect(await other).toBe(200);
  await expect.poll(() => open.length).toBe(2);
  for (const answer of open.splice(0)) answer();
  expect(await Promise.all(greedy)).toEqual(Array(6).fill(200));
});

test('a request that is still queued at the timeout gets “busy”, and only a missing response counts as a failure of the source', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  const get = guestsAt(() => new Promise(() => {}));
  const answers = Promise.all(Array.from({ length: 6 }, () => get('198.51.100.1', TICKER)));
  await vi.advanceTimersByTimeAsync(8000);
  expect((await answers).toSorted()).toEqual([429, 429, 502, 502, 502, 502]);
});

/** Simulates a data source that responds with status 429 once the total weight of all requests exceeds `bears`. */
function touchy(bears: number, weigh: (url: URL) => number) {
  let left = bears;
  const ask: DataSourceFetcher = async ({ url }) => {
    left -= weigh(new URL(url));
    return { status: left < 0 ? 429 : 200, type: 'application/json', body: Buffer.from('{}') };
  };
  return { ask, left: () => left };
}

const BINANCE = 'https://api.binance.com/api/v3';
const YAHOO = 'https://query1.finance.yahoo.com/v8/finance/chart/AAPL?range=1d';

test.each([
  ['the deepest order books', `${BINANCE}/depth?symbol=BTCUSDT&limit=5000`, 6000, 250],
  ['order books in a disguise', `${BINANCE}/%64epth?symbol=BTCUSDT&limit=5&limit=5000`, 6000, 250],
  ['whole lists', `${BINANCE}/ticker/24hr?type=FULL`, 6000, 80],
  ['prices of shares', YAHOO, 1200, 1],
])(
  'clients that request %s can’t use up a source’s rate limit, and a new client is served',
  async (_, url, bears, weight) => {
    vi.useFakeTimers({ toFake: ['Date'] });
    const source = touchy(bears, ({ searchParams }) => (searchParams.has('modest') ? 1 : weight));
    const get = guestsAt(source.ask);
    for (const guest of ['198.51.100.1', '198.51.100.2', '198.51.100.3']) {
      const answers = new Set<number>();
      for (let burst = 0; burst < 5; burst++) {
        for (const answer of await Promise.all(Array.from({ length: 90 }, () => get(guest, url)))) answers.add(answer);
      }
      expect([...answers]).toEqual([200, 429]);
    }
    expect(await get('198.51.100.4', url.startsWith(YAHOO) ? YAHOO : `${BINANCE}/klines?symbol=BTCUSDT&modest=1`)).toBe(
      200,
    );
    expect(source.left()).toBeGreaterThan(bears / 10);
    vi.setSystemTime(Date.now() + MINUTE);
    expect(await get('198.51.100.1', url)).toBe(200);
  },
);
