import { afterEach, expect, test, vi } from 'vitest';
import type { AccountConnection } from '../../diary/types';
import { getNoonOfDay, createFakeExchange, type Reply, HttpReply, createTrade } from '../fixture';
import { ExchangeAccountError } from '../connection/errors';
import { fetchBinanceKeyPermissions, fetchBinanceSpotHoldings } from './account';
import { createTradePageLimiter, fetchBinanceSnapshot } from './snapshot';
import { calculateAverageCost } from './trades';

afterEach(() => void vi.useRealTimers());

const prices = new Map(Object.entries({ BTCUSDT: 100, ETHUSDT: 10, ETHBTC: 0.1, LDOUSDT: 2, ODDBTC: 0.5 }));
const REFUSED = new HttpReply(401, { code: -2015 });
const balances = (units: Record<string, number>) => () => ({
  balances: Object.entries(units).map(([asset, free]) => ({ asset, free })),
});
const deposit = (more = {}) => ({ id: 'a', coin: 'BTC', amount: '1', status: 1, insertTime: getNoonOfDay(9), ...more });

function account(replies: Record<string, Reply>) {
  const { ask: signedFetch, asked } = createFakeExchange({ 'v3/account': balances({ USDT: 5 }), ...replies });
  const source = { signedFetch, prices, refusedLists: {}, waitForPage: createTradePageLimiter() };
  async function read(connection: AccountConnection, deep = false, at = getNoonOfDay(10)) {
    const found = await fetchBinanceSnapshot(source, connection, at, deep);
    found.commit?.(connection);
    return found;
  }
  return { ask: signedFetch, asked, read };
}

const synced = (more: Partial<AccountConnection> = {}): AccountConnection => ({
  ex: 'binance',
  since: getNoonOfDay(1),
  lastOk: getNoonOfDay(5),
  bal: { USDT: 4 },
  ...more,
});

test.each<[answer: unknown, outcome: unknown]>([
  [
    { enableWithdrawals: false, enableFutures: true },
    { known: true, withdraw: false, trade: true },
  ],
  [REFUSED, { known: false }],
  [new ExchangeAccountError('', 'timeout'), { code: 'timeout' }],
  [new HttpReply(403), { code: 'bad' }],
  [new HttpReply(403, { message: 'Forbidden' }), { code: 'binance' }],
  [new HttpReply(408, { code: -1007 }), { code: 'binance-1007' }],
  [new HttpReply(200, {}), { code: 'bad' }],
  [new HttpReply(429, { code: -1003 }), { code: 'binance-1003' }],
])('the response %j to a request for the key’s permissions gives %j', async (answer, outcome) => {
  expect(
    await fetchBinanceKeyPermissions(account({ apiRestrictions: () => answer }).ask).catch((error: unknown) => error),
  ).toMatchObject(outcome as object);
});

test('a coin in Binance Earn is added to the same coin’s balance, and a response without balances is an error', async () => {
  const { ask: signedFetch } = account({ 'v3/account': balances({ BTC: 1, LDBTC: 2, LDO: 3, LDUSDT: 4, ODD: 1 }) });
  const found = (await fetchBinanceSpotHoldings(signedFetch, prices)).map(({ code, qty, px }) => [code, qty, px]);
  expect(found).toEqual([
    ['BTC', 3, 100],
    ['LDO', 3, 2],
    ['USDT', 4, 1],
    ['ODD', 1, 50],
  ]);
  await expect(fetchBinanceSpotHoldings(account({ 'v3/account': () => ({}) }).ask)).rejects.toMatchObject({
    code: 'bad',
  });
});

test('a withdrawal is dated by its request; deposits to the funding wallet are left out, and all transfers if withdrawals can’t be read', async () => {
  const out = {
    id: 'b',
    coin: 'BTC',
    amount: '1',
    status: 6,
    applyTime: '2026-01-08 10:00:00',
    completeTime: '2026-01-09 10:00:00',
  };
  const deposits = [deposit(), deposit({ id: 'f', walletType: 1 })];
  const both = await account({ hisrec: () => deposits, 'withdraw/history': () => [out] }).read(synced());
  expect(both.moves).toMatchObject([{ id: 'da' }, { id: 'wb', ts: Date.UTC(2026, 0, 8, 10) }]);
  expect(
    await account({ hisrec: () => deposits, 'withdraw/history': () => REFUSED }).read(synced(), true),
  ).toMatchObject({
    moves: [],
    movesOk: false,
  });
});

test('unavailable transfers make a whole-history reading fail, while a regular one requests their period again next time', async () => {
  let down = true;
  const { read } = account({ hisrec: () => (down ? new HttpReply(503) : [deposit({ insertTime: getNoonOfDay(4) })]) });
  const connection = synced();
  await expect(read(connection, true)).rejects.toMatchObject({ status: 503 });
  await read(connection);
  expect(connection.bal).toEqual({ USDT: 4 });
  down = false;
  connection.lastOk = getNoonOfDay(10);
  expect((await read(connection, false, getNoonOfDay(11))).moves).toHaveLength(1);
  expect([connection.bal, connection.unread]).toEqual([{ USDT: 5 }, undefined]);
});

test('a refused list of transfers isn’t requested again soon, and no transfers are requested while the balances stay the same', async () => {
  const { read, asked } = account({ subUserHistory: () => REFUSED });
  const connection = synced();
  await read(connection);
  connection.lastOk = getNoonOfDay(10);
  await read(connection);
  expect(asked('hisrec')).toHaveLength(1);
  await read(synced());
  expect([asked('hisrec').length, asked('subUserHistory').length]).toEqual([2, 1]);
});

test('a coin bought and sold between two readings is found, and a trade made during the reading is included', async () => {
  const rows = [8, 11].map((n) => ({ id: n, time: getNoonOfDay(n), qty: '1', price: '10', isBuyer: n === 8 }));
  const myTrades: Reply = (query) => (query.get('symbol') === 'ETHUSDT' ? rows : new HttpReply(400, { code: -1121 }));
  const { read, asked } = account({ myTrades });
  const connection = synced({ cur: { ETHUSDT: 7, ETHBTC: 3, BTCUSDT: -1, LDOUSDT: 1 } });
  expect((await read(connection)).trades.map(({ ts }) => ts)).toEqual([getNoonOfDay(8), getNoonOfDay(10)]);
  expect(asked('myTrades').map((request) => /symbol=(\w+&fromId=\d+)/.exec(request)?.[1])).toEqual([
    'ETHUSDT&fromId=8',
    'LDOUSDT&fromId=2',
  ]);
  expect([connection.cur?.['ETHUSDT'], connection.bad]).toEqual([11, ['LDOUSDT']]);
});

test('a coin that was first bought and then withdrawn between two readings has its purchase', async () => {
  const bought = { id: 1, time: getNoonOfDay(7), qty: '1', price: '10', isBuyer: true };
  const { read } = account({
    myTrades: (query) => (query.get('symbol') === 'ETHUSDT' ? [bought] : []),
    'withdraw/history': () => [{ id: 'w', coin: 'ETH', amount: '1', status: 6, applyTime: getNoonOfDay(8) }],
  });
  const { trades, moves } = await read(synced());
  expect([trades, moves]).toMatchObject([
    [{ base: 'ETH', ts: getNoonOfDay(7) }],
    [{ code: 'ETH', ts: getNoonOfDay(8) }],
  ]);
});

test('a deposit, a trade and a withdrawal since the last reading are found although the balances are the same', async () => {
  const bought = { id: 1, time: getNoonOfDay(7), qty: '1', price: '10', isBuyer: true };
  const { read } = account({
    hisrec: () => [deposit({ coin: 'USDT', amount: '10', insertTime: getNoonOfDay(6) })],
    myTrades: (query) => (query.get('symbol') === 'ETHUSDT' ? [bought] : []),
    'withdraw/history': () => [{ id: 'w', coin: 'ETH', amount: '1', status: 6, applyTime: getNoonOfDay(8) }],
  });
  const { trades, moves } = await read(synced({ bal: { USDT: 5 } }));
  expect([trades, moves]).toMatchObject([[{ base: 'ETH' }], [{ code: 'USDT' }, { code: 'ETH' }]]);
});

test('trades of a coin that was sold before the account was connected are read if another list names that coin', async () => {
  const row = { time: getNoonOfDay(2), qty: '1', price: '10' };
  const { read } = account({
    dribblet: () => ({ userAssetDribblets: [{ userAssetDribbletDetails: [{ fromAsset: 'ETH' }] }] }),
    assetDividend: () => REFUSED,
    myTrades: (query) =>
      query.get('symbol') === 'ETHUSDT'
        ? [
            { ...row, id: 1, isBuyer: true },
            { ...row, id: 2, isBuyer: false },
          ]
        : [],
  });
  expect((await read({ ex: 'binance' }, true)).trades.map(({ base, side }) => [base, side])).toEqual([
    ['ETH', 'buy'],
    ['ETH', 'sell'],
  ]);
});

test('a whole history has the trades in all pairs, also if the public list of pairs couldn’t be loaded', async () => {
  const bought = { id: 1, time: getNoonOfDay(2), qty: '1', price: '10', isBuyer: true };
  const { ask: signedFetch } = account({
    'v3/account': balances({ ETH: 1 }),
    myTrades: (query) => (query.get('symbol') === 'ETHFDUSD' ? [bought] : new HttpReply(400, { code: -1121 })),
  });
  const connection: AccountConnection = { ex: 'binance' };
  const { trades, commit } = await fetchBinanceSnapshot(
    { signedFetch, prices: null },
    connection,
    getNoonOfDay(10),
    true,
  );
  commit?.(connection);
  expect([trades, connection.bad]).toMatchObject([[{ base: 'ETH', quote: 'FDUSD' }], undefined]);
});

test('a whole history has the newest trades of a bot that made tens of thousands in one pair', async () => {
  const { read } = account({
    'v3/account': balances({ BTC: 1 }),
    myTrades: (query) => {
      const from = Math.max(1, Number(query.get('fromId')));
      const length = query.get('symbol') === 'BTCUSDT' ? Math.min(1000, 30_002 - from) : 0;
      return Array.from({ length }, (_, i) => ({ id: from + i, time: getNoonOfDay(2), qty: '1', price: '10' }));
    },
  });
  expect((await read({ ex: 'binance' }, true)).trades.at(-1)).toMatchObject({ n: 30_001 });
});

test('a one-year history starts with the average cost of earlier trades', async () => {
  const row = { qty: '1', isBuyer: true };
  const trades = [
    { ...row, id: 1, time: getNoonOfDay(-500), price: '30' },
    { ...row, id: 2, time: getNoonOfDay(5), price: '90' },
  ];
  const { read } = account({
    myTrades: (query) => (query.get('symbol') === 'BTCUSDT' ? trades : []),
    'v3/account': balances({ BTC: 2 }),
  });
  expect((await read({ ex: 'binance' }, true)).costs).toEqual(new Map([['BTC', 30]]));
});

test('reading many pairs stays within the rate limit, also in two readings, and stops after a 429', async () => {
  vi.useFakeTimers();
  const cur = Object.fromEntries(Array.from({ length: 180 }, (_, i) => [`C${i}USDT`, 1]));
  const calm = account({});
  const readings = calm.read(synced({ cur })).then(() => calm.read(synced({ cur })));
  await vi.advanceTimersByTimeAsync(59_000);
  expect(calm.asked('myTrades').length * 20).toBeLessThan(6000);
  await vi.runAllTimersAsync();
  await readings;
  expect(calm.asked('myTrades')).toHaveLength(360);

  const busy = account({ myTrades: () => new HttpReply(429) });
  await expect(busy.read(synced({ cur }))).rejects.toMatchObject({ status: 429 });
  await vi.runAllTimersAsync();
  expect(busy.asked('myTrades')).toHaveLength(3);
});

test('the average cost stays the same after a sale and includes fees', () => {
  const trades = [
    createTrade('', 1, { px: 100 }),
    createTrade('', 3, { side: 'sell' }),
    createTrade('', 2, { px: 200 }),
  ];
  expect(calculateAverageCost(trades, 'BTC')).toBe(150);
  expect(calculateAverageCost([createTrade('', 1, { px: 100, fee: 0.001, feeCcy: 'BTC' })], 'BTC')).toBeCloseTo(
    100 / 0.999,
  );
  expect(calculateAverageCost([createTrade('', 1, { side: 'sell' })], 'BTC')).toBeNull();
});
