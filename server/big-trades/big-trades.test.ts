import Fastify from 'fastify';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SECOND } from '../../src/foundation/time/durations';
import { openDatabase } from '../database';
import { runRequestsAsServerTasks } from '../requests/load-control/server-task';
import { simulatedBigTrades } from '../simulated/futures/big-trades';
import { type BigTrade, bigTradeRoutes, type BigTradeSource } from './index';
import { BigFuturesTradeRecorder } from './big-futures-trade-recorder';
import { BigTradeStore } from './big-trade-store';

const HOUR = 3600 * SECOND;
const NOON = Date.UTC(2026, 11, 23, 12);

let db = openDatabase(':memory:');
/** The trades of the simulated exchange. The index of a trade in this list is its id. */
let traded: { T: number; p: string; q: string; m: boolean }[] = [];
let reachable = true;

beforeEach(() => {
  vi.useFakeTimers({ now: NOON, toFake: ['Date'] });
  db = openDatabase(':memory:');
  traded = [];
  reachable = true;
  trade(-60_000, 1);
  trade(-1000, 1);
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Adds `fills` trades of `usd` dollars each, all at the same time, like one order that was filled in parts. `after` is
 * their time in milliseconds from now, and negative for the past.
 */
function trade(after: number, usd: number, fills = 1): void {
  for (let i = 0; i < fills; i++) traded.push({ T: Date.now() + after, p: '100', q: String(usd / 100), m: true });
}

function record(): BigFuturesTradeRecorder {
  return new BigFuturesTradeRecorder(db, async (address) => {
    if (!reachable) throw new Error('ECONNREFUSED');
    const query = new URL(address).searchParams;
    if (!/^(?:BTC|C\d+)USDT$/.test(query.get('symbol') ?? ''))
      throw Object.assign(new Error('Invalid symbol.'), { status: 400 });
    const limit = Number(query.get('limit'));
    const from = Number(query.get('fromId') ?? Math.max(0, traded.length - limit));
    return traded.slice(from, from + limit).map((one, i) => ({ a: from + i, f: from + i, l: from + i, ...one }));
  });
}

async function ask(source: BigTradeSource, query: string) {
  const api = Fastify();
  void api.register(bigTradeRoutes(source));
  const answer = await api.inject(`/bigtrades?${query}`);
  return {
    status: answer.statusCode,
    ...(answer.json() as { items: BigTrade[]; min: number; since: number | null; code?: string }),
  };
}

async function later(ms: number, source: BigFuturesTradeRecorder): Promise<void> {
  vi.setSystemTime(Date.now() + ms);
  await source.readNextPage();
}

const sizes = (items: readonly BigTrade[]) => items.map(([, , , usd, n]) => [usd, n]);

test('an order is recorded once and completely, also across two responses and a restart', async () => {
  const first = record();
  expect(await ask(first, 'sym=BTC')).toMatchObject({ items: [], min: 100_000, since: NOON - 60_000 + 1 });
  trade(0, 10, 990);
  trade(1, 20_000, 20);
  trade(2, 150_000);
  trade(3, 99_000);
  await later(6 * SECOND, first);
  await first.stop();

  const second = record();
  second.start();
  await later(6 * SECOND, second);
  trade(0, 10);
  await later(6 * SECOND, second);
  await second.stop();
  const { items, since } = await ask(second, `sym=BTC&from=${NOON}`);
  expect(items).toEqual([
    [NOON + 1, 'sell', 100, 400_000, 20],
    [NOON + 2, 'sell', 100, 150_000, 1],
  ]);
  expect(since).toBe(NOON - 60_000 + 1);
  expect(sizes((await ask(second, 'sym=BTC&min=200000')).items)).toEqual([[400_000, 20]]);
});

test('after a long interruption the recording begins again and says so; earlier trades stay for two weeks', async () => {
  const source = record();
  await ask(source, 'sym=BTC');
  trade(0, 500_000);
  trade(1, 1);
  await later(6 * SECOND, source);
  vi.setSystemTime(NOON + 2 * HOUR);
  traded = [];
  trade(-9, 1);
  trade(-5, 700_000);
  trade(0, 1);
  const { items, since } = await ask(source, 'sym=BTC');
  expect([sizes(items), since]).toEqual([
    [
      [500_000, 1],
      [700_000, 1],
    ],
    NOON + 2 * HOUR - 8,
  ]);

  vi.setSystemTime(Date.now() + 15 * 24 * HOUR);
  traded = [];
  trade(-9, 1);
  trade(-5, 800_000);
  trade(0, 1);
  expect(sizes((await ask(source, 'sym=BTC')).items)).toEqual([[800_000, 1]]);
});

test('a client that requests many coins loses the first of these, and not those that others follow', async () => {
  const source = record();
  const since = await source.getRecordedSince('BTC', '198.51.100.1');
  vi.setSystemTime(NOON + 9000);
  for (let i = 0; i < 40; i++) await source.getRecordedSince(`C${i}`, '198.51.100.2');
  vi.setSystemTime(NOON + 18_000);
  traded = [];
  trade(-1, 1);
  trade(0, 1);
  expect(await source.getRecordedSince('BTC', '198.51.100.3')).toBe(since);
  expect(await source.getRecordedSince('C39', '198.51.100.2')).toBe(since);
  expect(await source.getRecordedSince('C0', '198.51.100.2')).toBeGreaterThan(since ?? 0);
});

test('a coin without futures has an empty list, but an exchange that doesn’t respond causes an error', async () => {
  expect(await ask(record(), 'sym=NOSUCH')).toMatchObject({ status: 200, items: [], since: null });
  expect(await ask(record(), 'sym=S')).toMatchObject({ status: 200 });
  reachable = false;
  expect(await ask(record(), 'sym=BTC')).toMatchObject({ status: 502, code: 'source' });
  expect(await ask(record(), 'sym=b')).toMatchObject({ status: 400, code: 'bad_symbol' });
});

test('of too many trades the largest are returned, with the size from which on they are complete', async () => {
  const store = new BigTradeStore(db, 1);
  // Each millisecond has several trades, and some of these groups are split between two parts of the database query.
  const trades = Array.from({ length: 16_000 }, (_, i): BigTrade => [NOON - Math.floor(i / 7), 'buy', 1, i + 1, 1]);
  store.save(new Map(), 'BTC', trades);
  const many: BigTradeSource = { ...simulatedBigTrades, minUsd: 1, readTrades: (...wanted) => store.read(...wanted) };
  const { items, min } = await ask(many, 'sym=BTC');
  expect([items.length, items.at(-1)?.[3], min]).toEqual([5000, 11_004, 11_001]);
});

test('the simulated trades match the requested size and period', async () => {
  const from = NOON - 6 * HOUR;
  const { items } = await ask(simulatedBigTrades, `sym=BTC&from=${from}&to=${NOON}&min=150000`);
  expect(items.length).toBeGreaterThan(5);
  expect(items.every(([t, , , usd]) => t >= from && t <= NOON && usd >= 150_000)).toBe(true);
});

test('a client that requests ever new coins leaves some of the exchange’s rate limit for the next one', async () => {
  let asked = 0;
  const trades = new BigFuturesTradeRecorder(db, async () => {
    asked += 1;
    return [{ a: 1, f: 1, l: 1, T: Date.now(), p: '1', q: '1', m: true }];
  });
  const api = Fastify({ trustProxy: true });
  runRequestsAsServerTasks(api);
  void api.register(bigTradeRoutes(trades));
  const get = async (guest: string, coin: string) =>
    (await api.inject({ url: `/bigtrades?sym=${coin}`, headers: { 'x-forwarded-for': guest } })).statusCode;
  const answers = [];
  for (let coin = 0; coin < 100; coin++) answers.push(await get('198.51.100.1', `C${coin}`));
  // The exchange allows 120 requests per minute. The server needs 60 of them for its recorded coins, so a single client
  // may cause only a few.
  expect([answers[0], answers.at(-1), asked < 30]).toEqual([200, 429, true]);
  expect(await get('198.51.100.2', 'BTC')).toBe(200);
});

test('every coin is recorded on after the server’s clock was set back', async () => {
  const source = record();
  for (const coin of ['BTC', 'C1']) await ask(source, `sym=${coin}`);
  vi.setSystemTime(NOON - 3 * HOUR);
  trade(0, 150_000);
  trade(1, 10);
  for (let i = 0; i < 3; i++) await later(6 * SECOND, source);
  for (const coin of ['BTC', 'C1'])
    expect(sizes((await ask(source, `sym=${coin}&from=0`)).items)).toEqual([[150_000, 1]]);
});
