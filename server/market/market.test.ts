/*
 * Tests the price and candle routes through real HTTP handling, but with a simulated market in
 * place of the exchanges. Most tests build their own server, make some exchanges fail, and then
 * check both the answers and the number of requests that reached the exchanges. Caches and failure
 * trackers live as long as one server, so the order of requests within a test matters, while a new
 * server starts with nothing remembered. Where time matters, the clock is faked, often only
 * `Date`, so that real timeouts still run.
 */
import Fastify from 'fastify';
import { afterEach, expect, test, vi } from 'vitest';
import { HOUR, MINUTE } from '../../src/foundation/time/durations';
import { DATA_SOURCE_HOSTS } from '../../src/foundation/network/hosts';
import { createSimulatedMarket } from '../simulated';
import { listPairsOnExchange } from '../simulated/coins';
import { getMaxRequestWeightPerMinute, getRateLimitWeight } from '../data-sources/source-limits';
import type { DataSourceFetcher } from '../data-sources/source';
import { withCircuitBreaker } from '../data-sources/circuit-breaker';
import { createDataSourceBusyError, DataSourceThrottle } from '../data-sources/source-throttle';
import { runRequestsAsServerTasks } from '../requests/load-control/server-task';
import { createPriceAndCandleApi } from './index';

/**
 * Shared by the tests. It reads the clock through `Date.now()`, so it follows the faked time of a
 * test.
 */
const market = createSimulatedMarket(() => Date.now());

// Without this, a test that fakes the clock would leave it faked for the tests after it.
afterEach(() => void vi.useRealTimers());

/**
 * The ways to fail take different paths through the JSON fetcher. `silent` never settles, so only
 * the timeout ends it. `nonsense` has status 200 but fails to parse, whereas the body of
 * `politely` is valid JSON that contains an error. `refusing` is a failed connection, and `busy`
 * is the error of the server's own throttle.
 */
type Trouble = 'silent' | 'nonsense' | 'refusing' | 'politely' | 'busy';

/**
 * Creates the price and candle API with the simulated market as its data source. `trouble` determines which exchanges
 * fail, and how. `asked` lists the hosts of all requests.
 */
function server(trouble: Partial<Record<keyof typeof DATA_SOURCE_HOSTS, Trouble>> = {}) {
  const asked: string[] = [];
  const source: DataSourceFetcher = async (request) => {
    const { hostname } = new URL(request.url);
    asked.push(hostname);
    const name = (Object.keys(DATA_SOURCE_HOSTS) as (keyof typeof DATA_SOURCE_HOSTS)[]).find(
      (key) => DATA_SOURCE_HOSTS[key] === hostname,
    );
    // Looked up anew for each request, so a test can change its `trouble` object while the server
    // is running.
    switch (name && trouble[name]) {
      case 'silent':
        return new Promise(() => {});
      case 'nonsense':
        return { status: 200, type: 'text/html', body: Buffer.from('<html>') };
      case 'politely':
        return {
          status: 200,
          type: 'application/json',
          body: Buffer.from('{"code":"50011","msg":"Too Many Requests"}'),
        };
      case 'busy':
        throw createDataSourceBusyError();
      case 'refusing':
        throw new Error('ECONNREFUSED');
      default:
        return market(request);
    }
  };
  const data = createPriceAndCandleApi(source);
  const api = Fastify();
  void api.register(data.routes);
  return { data, asked, get: async (url: string) => await api.inject(url) };
}

/**
 * The nine exchanges of an average. The expected numbers of sources and requests below are based
 * on this list.
 */
const EXCHANGES = ['mexc', 'binance', 'bybit', 'bitget', 'okx', 'bingx', 'kucoin', 'gate', 'htx'] as const;
type Exchange = (typeof EXCHANGES)[number];
const everyExchange = (trouble: Trouble) => Object.fromEntries(EXCHANGES.map((ex) => [ex, trouble]));

test('an average lists its exchanges, and leaves out outliers and pairs without a price', async () => {
  const { quotes } = (await server().get('/avg/quotes?s=LUNAUSDT,NOSUCHUSDT,__proto__,BTC-USDT')).json();
  expect(Object.keys(quotes)).toEqual(['LUNAUSDT']);
  const { p, v, f } = quotes.LUNAUSDT;
  // The fourth entry of a venue tells whether its price counts towards the average. An outlier
  // stays in the list, but with `false`.
  const strayed = v.filter((venue: unknown[]) => !venue[3]);
  expect(strayed).toEqual([['bitget', 'LUNAUSDT', expect.any(Number), false]]);
  // The average must stay within 1% of the price of the first venue, which it wouldn't do if the
  // outlier were included with much weight.
  expect(Math.abs(v[0][2] / p - 1)).toBeLessThan(0.01);
  expect(f).toEqual([]);
});

test('an exchange whose last comparable price was an outlier isn’t used alone', async () => {
  const trouble: Partial<Record<Exchange, Trouble>> = {};
  const { get } = server(trouble);
  const prices = async () => (await get('/avg/quotes?s=LUNAUSDT,BTCUSDT')).json().quotes;
  const candles = async () => (await get(`/avg/candles?s=LUNAUSDT&tf=1h&from=${Date.now() - 5 * HOUR}`)).json();
  // This request must come first, while the other exchanges answer. Only by comparison with them
  // can the server learn that the price of Bitget is an outlier for this pair.
  await prices();
  // `undefined` overrides the `silent` from the line's second argument, so Bitget is the only
  // exchange that still answers.
  Object.assign(trouble, everyExchange('silent'), { bitget: undefined });
  vi.useFakeTimers({ now: Date.now() + 7 * HOUR, toFake: ['Date'] });
  const { LUNAUSDT, BTCUSDT } = await prices();
  // Bitget alone is enough for BTCUSDT, where it wasn't an outlier, but not for LUNAUSDT.
  expect([LUNAUSDT, BTCUSDT?.v.length]).toEqual([undefined, 1]);
  expect(await candles()).toMatchObject({ code: 'source' });
});

test('a closed pair adds nothing to an average, and a coin that no exchange trades has no price', async () => {
  const { quotes } = (await server().get('/avg/quotes?s=EOSUSDT,XEMUSDT,WAVESUSDT')).json();
  expect(Object.keys(quotes)).toEqual(['EOSUSDT']);
  expect(quotes.EOSUSDT.v.map(([ex]: [string]) => ex)).not.toContain('binance');
  expect(quotes.EOSUSDT.v.every(([, , , counts]: unknown[]) => counts)).toBe(true);
});

test('past candles are available for a coin that no exchange trades any more', async () => {
  const from = Date.UTC(2025, 0, 10);
  const { candles } = (await server().get(`/avg/candles?s=XEMUSDT&tf=1h&from=${from}&to=${from + 24 * HOUR}`)).json();
  // The end of the range is exclusive. A candle that begins exactly at `to` would be the 25th.
  expect(candles).toHaveLength(24);
});

test('quotes are still returned while some exchanges fail or don’t respond', async () => {
  const { asked, get } = server({ okx: 'silent', gate: 'nonsense', htx: 'refusing' });
  const { quotes } = (await get('/avg/quotes?s=BTCUSDT')).json();
  // Nine exchanges minus the three that fail. Those are listed in `f`, so a client can tell a
  // failed exchange from one that doesn't have the pair.
  expect(quotes.BTCUSDT.v).toHaveLength(6);
  expect(quotes.BTCUSDT.f.toSorted()).toEqual(['gate', 'htx', 'okx']);
  // The next request doesn't wait again for the exchange that didn't respond.
  await get('/avg/quotes?s=ETHUSDT');
  expect(asked.filter((host) => host === DATA_SOURCE_HOSTS.okx)).toHaveLength(1);
});

test.each(['nonsense', 'politely'] as const)(
  'an exchange that refuses with status 200 (%s) doesn’t get a request from every client',
  async (trouble) => {
    const { asked, get } = server({ okx: trouble });
    // The requests run one after another, so the first failure is already known when the second
    // request begins.
    for (let i = 0; i < 5; i++) await get('/avg/quotes?s=BTCUSDT');
    expect(asked.filter((host) => host === DATA_SOURCE_HOSTS.okx)).toHaveLength(1);
  },
);

test('many pairs cost one list of each exchange, not a request for each pair', async () => {
  const { asked, get } = server();
  // Nine pairs on nine exchanges would take 81 requests if each pair were requested separately.
  const { quotes } = (
    await get('/avg/quotes?s=BTCUSDT,ETHUSDT,SOLUSDT,XRPUSDT,BNBUSDT,DOGEUSDT,ADAUSDT,TRXUSDT,TONUSDT')
  ).json();
  expect(Object.keys(quotes)).toHaveLength(9);
  // One more than the number of exchanges, because once a day Binance gets a second request for all pairs, including
  // the closed ones.
  expect(asked).toHaveLength(EXCHANGES.length + 1);
});

test('a client that requests ever new coins causes no more requests than the complete lists would', async () => {
  const { asked, get } = server();
  const coins = listPairsOnExchange('mexc').filter(({ quote }) => quote === 'USDT');
  // Makes the limit at the end meaningful: at least 41 coins on 9 exchanges in 3 rounds would be
  // 1,107 requests if each coin were requested from each exchange.
  expect(coins.length).toBeGreaterThan(40);
  vi.useFakeTimers({ toFake: ['Date'] });
  for (let round = 0; round < 3; round++) {
    for (const { base } of coins) await get(`/avg/quotes?s=${base}USDT`);
    // The faked clock stands still during a round. This jump makes prices that are kept for up to
    // four seconds outdated before the next one.
    vi.setSystemTime(Date.now() + 4001);
  }
  expect(asked.length).toBeLessThan(1000);
});

test('clients that request many different coins at once don’t make any exchange look unreachable', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  // Unlike the other tests, this one puts the circuit breaker and the throttle in front of the
  // market, because the burst has to run into the rate limits.
  const data = createPriceAndCandleApi(withCircuitBreaker(market, { throttle: new DataSourceThrottle() }));
  const api = Fastify();
  void api.register(data.routes);
  await api.ready();
  const coins = listPairsOnExchange('mexc').flatMap(({ base, quote }) => (quote === 'USDT' ? [`${base}USDT`] : []));
  const ask = (pair = '') => api.inject(`/avg/quotes?s=${pair}`);
  const all = coins.map(ask);
  // `setTimeout` is faked too, so waiting requests only continue when the time is advanced.
  // Awaiting them before this line could block forever.
  await vi.advanceTimersByTimeAsync(10_000);
  await Promise.all(all);
  const next = ask('BTCUSDT');
  await vi.advanceTimersByTimeAsync(5000);
  // All nine exchanges contribute and none is listed as failed. Requests that the throttle held
  // back must not count as failures of the exchange.
  expect((await next).json().quotes.BTCUSDT).toMatchObject({ v: { length: EXCHANGES.length }, f: [] });
});

test('one client can load a quarter of the candles at a time, and others are served', async () => {
  const open: (() => void)[] = [];
  const source: DataSourceFetcher = async (request) => {
    // Holds back each candle request until the test calls its function in `open`. The length of
    // `open` thus shows how many requests are running at the same time.
    if (request.url.includes('klines')) await new Promise<void>((answer) => open.push(answer));
    return market(request);
  };
  const api = Fastify({ trustProxy: true });
  runRequestsAsServerTasks(api);
  void api.register(createPriceAndCandleApi(source).routes);
  let end = Math.floor(Date.now() / MINUTE) * MINUTE;
  const get = (guest: string) => {
    // Each request gets its own range, because requests for the same candles could share one load
    // and would then not compete for places.
    end -= MINUTE;
    const url = `/candles?s=BTCUSDT&tf=1m&from=${end - 3 * MINUTE}&to=${end}`;
    return api.inject({ url, headers: { 'x-forwarded-for': guest } });
  };
  const greedy = Array.from({ length: 30 }, () => get('198.51.100.1'));
  // The other client may only start once the first one has filled its four places. Its request
  // must then become the fifth, although 26 are still waiting.
  await expect.poll(() => open.length).toBe(4);
  const other = get('198.51.100.2');
  await expect.poll(() => open.length).toBe(5);
  // Has to repeat, because each answer lets a waiting request start, which adds a new function to
  // `open`. `splice(0)` empties the list, so each function is called once.
  const answering = setInterval(() => open.splice(0).forEach((answer) => answer()));
  expect((await other).statusCode).toBe(200);
  const statuses = (await Promise.all(greedy)).map(({ statusCode }) => statusCode);
  clearInterval(answering);
  // Of the 30 requests, 4 run at once and 20 wait for their turn. The remaining 6 are refused.
  expect(statuses.toSorted()).toEqual([...Array(24).fill(200), ...Array(6).fill(429)]);
});

test('a client that requests ever more candles loses the exchanges with the lowest limits, and others still get all', async () => {
  vi.useFakeTimers({ now: Math.floor(Date.now() / HOUR) * HOUR, toFake: ['Date'] });
  const api = Fastify({ trustProxy: true });
  runRequestsAsServerTasks(api);
  void api.register(createPriceAndCandleApi(market).routes);
  const ask = async (guest: string, path: string, hoursAgo: number, hours: number) => {
    const to = Date.now() - hoursAgo * HOUR;
    const url = `${path}?s=BTCUSDT&tf=1m&from=${to - hours * HOUR}&to=${to}&limit=5000`;
    const answer = await api.inject({ url, headers: { 'x-forwarded-for': guest } });
    // Returns the error code or, for an average, the number of sources of the last candle. Rows of
    // `/candles` have only six columns, so `undefined` means that they were served.
    return answer.json().code ?? answer.json().candles.at(-1)?.[6];
  };
  const [greedy, modest] = ['198.51.100.1', '198.51.100.2'];
  const found: unknown[] = [];
  // The ranges of 15 hours follow each other without overlap, so each turn needs new candles. The
  // last turn covers the time from 300 to 285 hours ago.
  for (let turn = 0; turn < 20; turn++) found.push(await ask(greedy, '/avg/candles', 15 * turn, 15));
  // The same range as in the last turn of the greedy client. The other client must get more
  // sources, so the poorer average isn't simply passed on to it.
  const others = await ask(modest, '/avg/candles', 285, 15);
  expect(found.at(-1)).toBeLessThan(others);

  for (let turn = 0; turn < 650; turn++) found.push(await ask(greedy, '/candles', 1 + turn, 0.1));
  expect([found.at(-1), await ask(modest, '/candles', 1, 2)]).toEqual(['busy', undefined]);
  // The limit applies for a while only: a minute later the greedy client is served again.
  vi.setSystemTime(Date.now() + MINUTE);
  expect(await ask(greedy, '/candles', 1, 3)).toBeUndefined();
});

test('many clients with many queued requests don’t use up the rate limit of an exchange', async () => {
  vi.useFakeTimers({ now: Math.floor(Date.now() / HOUR) * HOUR, toFake: ['Date'] });
  let weight = 0;
  const source: DataSourceFetcher = async (request) => {
    const url = new URL(request.url);
    // Only three exchanges remain, so an average can't easily do without OKX, and the load on it
    // becomes visible.
    if (![DATA_SOURCE_HOSTS.okx, DATA_SOURCE_HOSTS.bybit, DATA_SOURCE_HOSTS.mexc].some((host) => host === url.host))
      throw new Error('ECONNREFUSED');
    // Adds up shares of the limit per minute. A request of weight 2, where 100 are allowed, would
    // add 0.02. The clock stands still, so all requests fall into the same minute.
    if (url.host === DATA_SOURCE_HOSTS.okx) weight += getRateLimitWeight(url) / getMaxRequestWeightPerMinute(url);
    return market(request);
  };
  const api = Fastify({ trustProxy: true });
  runRequestsAsServerTasks(api);
  void api.register(createPriceAndCandleApi(source).routes);
  const asking = Array.from({ length: 100 }, (_, place) => {
    const to = Date.now() - 15 * place * HOUR;
    const url = `/avg/candles?s=BTCUSDT&tf=1m&from=${to - 15 * HOUR}&to=${to}`;
    // Ten clients with ten requests each, so that a limit for each single client isn't enough to
    // protect the exchange.
    return api.inject({ url, headers: { 'x-forwarded-for': `198.51.100.${place % 10}` } });
  });
  await Promise.all(asking);
  // The lower bound makes sure that OKX was really used. Otherwise the upper one would also hold
  // if all requests had failed early.
  expect(weight).toBeGreaterThan(0.3);
  expect(weight).toBeLessThan(0.8);
});

test('an average can do without a busy exchange, but is never made of only two', async () => {
  const trouble: Partial<Record<Exchange, Trouble>> = {};
  const { get } = server(trouble);
  const ask = async (hours: number) =>
    (await get(`/avg/candles?s=BTCUSDT&tf=1h&from=${Date.now() - hours * HOUR}`)).json();
  await ask(1);
  Object.assign(trouble, everyExchange('busy'), { mexc: undefined, bybit: undefined, gate: undefined });
  // Six of the nine exchanges are busy, and the other three are enough. Each request reaches
  // further back than the one before, so it needs candles that weren't requested yet.
  expect((await ask(5)).candles.at(-1)[6]).toBe(3);
  trouble.gate = 'busy';
  expect(await ask(9)).toMatchObject({ code: 'busy' });
});

test('candles of the average lie within the span, each from several venues', async () => {
  const to = Math.floor(Date.now() / HOUR) * HOUR;
  const { candles } = (await server().get(`/avg/candles?s=BTCUSDT&tf=1h&from=${to - 30 * HOUR}&to=${to}`)).json();
  // The 30 candles begin between 30 hours and 1 hour before `to`. The one that begins at `to`
  // isn't included.
  expect(candles.map(([t]: number[]) => t)).toEqual(Array.from({ length: 30 }, (_, i) => to - (30 - i) * HOUR));
  for (const [, o, h, l, c, , sources] of candles) {
    expect(h).toBeGreaterThanOrEqual(Math.max(o, c));
    expect(l).toBeLessThanOrEqual(Math.min(o, c));
    expect(sources).toBeGreaterThan(5);
  }
});

test('past candles are requested once, wherever a chart begins, and later only what has changed', async () => {
  // At this time the cached pages of all exchanges end.
  const pageEnd = Math.floor(Date.now() / (3000 * MINUTE)) * 3000 * MINUTE;
  const shared = server();
  const candles = async (to: number, from = to - 2400 * MINUTE, { get } = shared) =>
    (await get(`/avg/candles?s=BTCUSDT&tf=1m&from=${from}&to=${to}`)).json().candles;
  // Half a minute before the page ends, its last candle is still incomplete. The server has to
  // remember that for the comparison at the end.
  vi.useFakeTimers({ now: pageEnd - MINUTE / 2, toFake: ['Date'] });
  await candles(pageEnd);
  const asked = shared.asked.length;
  // This range begins five minutes earlier than the first one, but lies within the same page of
  // 3,000 minutes. It must therefore be answered without any new request.
  const [first] = await candles(pageEnd - 5 * MINUTE);
  expect([shared.asked.length, first[0]]).toEqual([asked, pageEnd - 2405 * MINUTE]);

  vi.setSystemTime(pageEnd + 3 * MINUTE);
  const [from, to] = [pageEnd - 1600 * MINUTE, pageEnd + 3 * MINUTE];
  // The range crosses the end of the page. The result must equal that of a new server, so the
  // incomplete candle has to be loaded again.
  expect(await candles(to, from)).toEqual(await candles(to, from, server()));
});

test.each([
  ['/avg/candles?s=NOSUCHUSDT&tf=1h&from=1&to=3600000', 400, 'bad_symbol'],
  ['/avg/candles?s=BTCUSDC&tf=1h&from=1&to=3600000', 400, 'bad_symbol'],
  ['/avg/candles?s=BTCUSDT&tf=1s&from=1&to=1000', 400, 'bad_request'],
  ['/avg/candles?s=BTCUSDT&tf=1m&from=1&to=3600000000', 400, 'bad_request'],
  ['/candles?s=NOSUCHUSDT&tf=1h&from=1&to=3600000', 400, 'bad_symbol'],
  // This range isn't shortened, because the client would think that nothing was traded in the rest.
  ['/candles?s=BTCUSDT&tf=1h&from=1&to=36000000&limit=5', 400, 'bad_request'],
])('%s is refused with a code', async (url, status, code) => {
  // The ranges begin at 1, because 0 would count as no beginning. The last case spans about 10
  // hourly candles, more than the limit of 5 and the tolerance of one.
  const answer = await server().get(url);
  expect(answer.statusCode).toBe(status);
  expect(answer.json()).toMatchObject({ code });
});

test('without a beginning come the latest candles', async () => {
  const askedAt = Date.now();
  const { candles } = (await server().get('/candles?s=BTCUSDT&tf=4h&limit=7')).json();
  expect(candles).toHaveLength(7);
  // The last candle is the one still running, so it began less than four hours ago.
  expect(askedAt - candles.at(-1)[0]).toBeLessThan(4 * HOUR);
});

test('a time before the first trade is empty, not an error', async () => {
  const from = Date.UTC(2011, 0, 1);
  const answer = await server().get(`/avg/candles?s=BTCUSDT&tf=1D&from=${from}&to=${from + 48 * HOUR}`);
  expect(answer.json()).toEqual({ candles: [] });
});

test('without any exchange the server returns an error, and never an empty history', async () => {
  const { data, get } = server(everyExchange('refusing'));
  expect(await data.loadFeatures()).toEqual({ avg: false, candles: false });
  const now = Date.now();
  for (const path of ['/avg/candles', '/candles']) {
    const answer = await get(`${path}?s=BTCUSDT&tf=1h&from=${now - 5 * HOUR}&to=${now}`);
    expect([answer.statusCode, answer.json().code]).toEqual([502, 'source']);
  }
  // Unlike candles, quotes are no error here: a pair without a price is just left out.
  expect((await get('/avg/quotes?s=BTCUSDT')).json()).toEqual({ quotes: {} });
});

test('the server soon reports that the exchanges can be reached again', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const trouble = everyExchange('refusing');
  const { data } = server(trouble);
  expect(await data.loadFeatures()).toEqual({ avg: false, candles: false });
  // The server reads the same object, so from now on all exchanges answer.
  for (const ex of EXCHANGES) delete trouble[ex];
  vi.setSystemTime(Date.now() + MINUTE);
  // Starts a new check, because the failed one is only valid for half a minute, but still returns
  // the old result at once. That's why the new result is polled for below.
  await data.loadFeatures();
  await vi.waitFor(async () => expect(await data.loadFeatures()).toEqual({ avg: true, candles: true }));
});
