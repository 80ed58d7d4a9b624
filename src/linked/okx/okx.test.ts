import { afterEach, expect, test, vi } from 'vitest';
import { sum } from '../../foundation/lists';
import { DAY, HOUR } from '../../foundation/time/durations';
import { getNoonOfDay, createLinkedDiary, createFakeOkx, HttpReply } from '../fixture';
import { applyAccountSnapshot } from '../history/apply-snapshot';
import { ExchangeAccountError } from '../connection/errors';
import { fetchOkxKeyPermissions, fetchOkxHoldings } from './account';
import { fetchOkxSnapshot } from './okx-snapshot';

afterEach(() => void vi.useRealTimers());

const refusal = (code: string, status = 200) => new HttpReply(status, { code, msg: 'no' });

test('a response without the key’s permissions is an error, not a key without permissions', async () => {
  await expect(fetchOkxKeyPermissions(createFakeOkx({ config: () => [{ uid: '1' }] }).ask)).rejects.toMatchObject({
    code: 'bad',
  });
});

test('the balances of the trading, funding and savings accounts are added up and priced by the trading account', async () => {
  const details = [
    { ccy: 'btc', eq: '', cashBal: '2', eqUsd: '200', openAvgPx: '', accAvgPx: '70' },
    { ccy: 'USDT', eq: '5', eqUsd: '4.9', openAvgPx: '1.1' },
    { ccy: 'ETH', eq: '0' },
  ];
  const { ask: signedFetch } = createFakeOkx({
    'account/balance': () => [{ details }],
    'asset/balances': () => [{ ccy: 'BTC', bal: '1' }],
    'savings/balance': () => [{ ccy: 'BTC', amt: '0.5' }],
  });
  expect(await fetchOkxHoldings(signedFetch)).toMatchObject([
    { code: 'BTC', qty: 3.5, px: 100, avg: 70, sym: 'BTC-USDT' },
    { code: 'USDT', qty: 5, px: 1, avg: null },
  ]);
});

test.each<[path: string, answer: unknown, fails: string | null]>([
  ['savings/balance', refusal('50030'), null],
  ['savings/balance', refusal('50100'), 'okx50100'],
  ['savings/balance', refusal('50011', 429), 'okx50011'],
  ['savings/balance', new ExchangeAccountError('', 'timeout'), 'timeout'],
  ['savings/balance', new HttpReply(403, { message: 'Forbidden' }), 'okx'],
  ['convert/history', refusal('52901'), null],
  ['convert/history', refusal('50001', 503), 'okx50001'],
  ['convert/history', new HttpReply(200), 'bad'],
  ['asset/balances', new HttpReply(200, { code: '0' }), 'bad'],
  ['account/balance', [], 'bad'],
])('a failed request isn’t taken for an empty list: %s responding %j fails with %s', async (path, answer, fails) => {
  const reading = fetchOkxSnapshot(createFakeOkx({ [path]: () => answer }).ask, getNoonOfDay(5), false, {
    ex: 'okx',
    since: getNoonOfDay(3),
  });
  expect(
    await reading.then(
      () => null,
      (error: ExchangeAccountError) => error.code,
    ),
  ).toBe(fails);
});

test('only completed spot trades and credited transfers are read, also those dated after the device’s clock', async () => {
  const ts = String(getNoonOfDay(2));
  const fill = {
    instId: 'BTC-USDT',
    tradeId: '7',
    side: 'sell',
    fillSz: '1',
    fillPx: '80',
    fee: '-0.08',
    feeCcy: 'usdt',
    ts,
  };
  const conversion = { tradeId: '8', baseCcy: 'ETH', quoteCcy: 'USDT', fillBaseSz: '2', fillQuoteSz: '30', ts };
  const { ask: signedFetch } = createFakeOkx({
    'fills-history': () => [
      fill,
      { ...fill, instId: 'BTC-USDT-SWAP' },
      { ...fill, tradeId: '9', ts: String(getNoonOfDay(6)) },
    ],
    'convert/history': () => [conversion, { ...conversion, state: 'rejected' }],
    'deposit-history': () => [
      ...['0', '1', '2', '12'].map((state) => ({ depId: state, ccy: 'BTC', amt: '1', state, ts })),
      { depId: 'friend', ccy: 'EUR', amt: '70', state: '2', ts },
      { depId: 'checked', ccy: 'EUR', amt: '90', state: '2', ts },
      { depId: 'earlier', ccy: 'EUR', amt: '5000', state: '2', ts: String(getNoonOfDay(-5)) },
    ],
    'withdrawal-history': () =>
      ['-2', '-1', '0', '2'].map((state) => ({ wdId: '', txId: state, ccy: 'BTC', amt: '1', fee: '0.1', state, ts })),
    'asset/bills': () => [
      { billId: '1', ccy: 'BTC', balChg: '1', type: '1', ts },
      { billId: '2', ccy: 'USDT', balChg: '0.2', type: '89', ts },
      { billId: '3', ccy: 'USDT', balChg: '500', type: '117', ts },
      { billId: '4', ccy: 'ETH', balChg: '-2', type: '20', ts },
      { billId: '5', ccy: 'EUR', balChg: '5000', type: '1', ts },
      { billId: '6', ccy: 'EUR', balChg: '70', type: '1', ts: String(Number(ts) + 9) },
      { billId: '7', ccy: 'EUR', balChg: '70', type: '1', ts },
      { billId: '8', ccy: 'EUR', balChg: '90', type: '1', ts: String(getNoonOfDay(4)) },
    ],
  });
  expect(await fetchOkxSnapshot(signedFetch, getNoonOfDay(5), true, { ex: 'okx' })).toMatchObject({
    trades: [
      { id: 'f7-BTCUSDT', side: 'sell', fee: 0.08, feeCcy: 'USDT' },
      { id: 'f9-BTCUSDT', ts: getNoonOfDay(5) },
      { id: 'c8', px: 15, convert: true },
    ],
    moves: [
      { id: 'd1', kind: 'in', qty: 1 },
      { id: 'd2' },
      { id: 'dfriend', code: 'EUR' },
      { id: 'dchecked' },
      { id: 'dearlier' },
      { id: 'w0', kind: 'out', qty: 1, fee: 0.1 },
      { id: 'w2' },
      { id: 'b3', kind: 'in', code: 'USDT', qty: 500 },
      { id: 'b4', kind: 'out', code: 'ETH', qty: 2 },
      { id: 'b5', kind: 'in', code: 'EUR', qty: 5000 },
      { id: 'b6', kind: 'in', code: 'EUR', qty: 70 },
    ],
    refused: [{ id: 'w-2' }, { id: 'w-1' }],
  });
});

test('an order dated after the reading, because the device’s clock is slow, gives one purchase and no correction', async () => {
  const doc = createLinkedDiary('okx');
  const units = { USDT: 1000, BTC: 0 };
  const fills: Record<string, unknown>[] = [];
  const { ask: signedFetch } = createFakeOkx({
    'account/balance': () => [{ details: Object.entries(units).map(([ccy, eq]) => ({ ccy, eq })) }],
    fills: () => fills,
    'fills-history': () => fills,
  });
  const read = async (at: number) =>
    applyAccountSnapshot(doc, doc.api, await fetchOkxSnapshot(signedFetch, at, !doc.api.since, doc.api));
  await read(getNoonOfDay(5));
  Object.assign(units, { USDT: 900, BTC: 1 });
  fills.push({ instId: 'BTC-USDT', tradeId: '7', side: 'buy', fillSz: '1', fillPx: '100', ts: getNoonOfDay(6) + 5000 });
  for (const at of [getNoonOfDay(6), getNoonOfDay(6) + 300_000]) await read(at);
  expect(doc.ops.map(({ api }) => api)).toEqual(['open', 'trade']);
});

/** An OKX account whose entries can't be read at first. OKX lists the entries of the last month. */
function createAccountWithEntries(rows: readonly { day: number; ccy: string; balChg: number; type: string }[]) {
  const doc = createLinkedDiary('okx');
  const entries = rows.map((row, billId) => ({ ...row, billId, ts: getNoonOfDay(row.day) - HOUR }));
  return {
    async read(day: number, areEntriesListed: boolean): Promise<void> {
      const at = getNoonOfDay(day);
      const booked = entries.filter(({ ts }) => ts < at);
      const getUnits = (code: string): number => sum(booked, ({ ccy, balChg }) => (ccy === code ? balChg : 0));
      const listed = booked.filter(({ ts }) => ts > at - 30 * DAY).toReversed();
      const { ask: signedFetch } = createFakeOkx({
        'asset/balances': () => [
          { ccy: 'USDT', bal: 1000 + getUnits('USDT') },
          { ccy: 'EUR', bal: getUnits('EUR') },
        ],
        'asset/bills': () => (areEntriesListed ? listed : new ExchangeAccountError('', 'denied')),
      });
      applyAccountSnapshot(doc, doc.api, await fetchOkxSnapshot(signedFetch, at, !doc.api.since, doc.api));
      doc.api.lastOk = at;
    },
    listChanges: () =>
      doc.ops.flatMap(({ api, type, asset, qty, asFlow }) =>
        api === 'open' ? [] : [[type, asset, qty, ...(asFlow ? ['as a flow'] : [])]],
      ),
  };
}

test('bank transfers and savings that were recorded as corrections become deposits and withdrawals', async () => {
  const { read, listChanges } = createAccountWithEntries([
    { day: 10, ccy: 'EUR', balChg: 5000, type: '1' },
    { day: 12, ccy: 'USDT', balChg: -600, type: '339' },
    { day: 12, ccy: 'USDT', balChg: 0.1, type: '89' },
    { day: 18, ccy: 'USDT', balChg: 600, type: '342' },
    { day: 18, ccy: 'USDT', balChg: 0.9, type: '343' },
  ]);
  for (const day of [1, 11, 15, 20]) await read(day, false);
  expect(listChanges()).toEqual([
    ['adjust', 'EUR', 5000],
    ['adjust', 'USDT', expect.closeTo(-599.9)],
    ['adjust', 'USDT', expect.closeTo(600.9)],
  ]);
  for (const day of [25, 31]) await read(day, true);
  expect(listChanges()).toEqual([
    ['adjust', 'USDT', expect.closeTo(0.1)],
    ['adjust', 'USDT', expect.closeTo(0.9)],
    ['deposit', 'EUR', 5000],
    ['withdraw', 'USDT', 600],
    ['deposit', 'USDT', 600],
  ]);
});

test('a stake that was recorded as a loss becomes a withdrawal when the coins are back', async () => {
  const { read, listChanges } = createAccountWithEntries([
    { day: 3, ccy: 'USDT', balChg: -250, type: '89' },
    { day: 5, ccy: 'USDT', balChg: -300, type: '339' },
    { day: 48, ccy: 'USDT', balChg: -300, type: '339' },
    { day: 57, ccy: 'USDT', balChg: 300, type: '342' },
    { day: 60, ccy: 'USDT', balChg: 300, type: '342' },
    { day: 62, ccy: 'USDT', balChg: -250, type: '339' },
    { day: 70, ccy: 'USDT', balChg: 250, type: '342' },
  ]);
  for (const day of [1, 4, 8]) await read(day, false);
  for (const day of [50, 61, 65, 71]) await read(day, true);
  expect(listChanges()).toEqual([
    ['adjust', 'USDT', -250],
    ['adjust', 'USDT', -300, 'as a flow'],
    ['withdraw', 'USDT', 300],
    ['deposit', 'USDT', 300],
    ['deposit', 'USDT', 300],
    ['withdraw', 'USDT', 250],
    ['deposit', 'USDT', 250],
  ]);
});

test.each([
  {
    loss: 'a recent loss',
    entries: [{ day: 10, balChg: -250, type: '89' }],
    listedOn: 29,
    recorded: [-250],
  },
  {
    loss: 'a loss that a gain offsets',
    entries: [
      { day: 5, balChg: -250, type: '339' },
      { day: 15, balChg: 250, type: '342' },
    ],
    listedOn: 50,
    recorded: [-250, 250],
  },
])(
  '$loss stays when a stake is back that began before the connection',
  async ({ entries: earlier, listedOn, recorded }) => {
    const entries = [...earlier, { day: 28, balChg: 250, type: '342' }];
    const { read, listChanges } = createAccountWithEntries(entries.map((entry) => ({ ...entry, ccy: 'USDT' })));
    for (const day of [1, 8, 11, 16]) await read(day, false);
    await read(listedOn, true);
    expect(listChanges()).toEqual([...recorded.map((qty) => ['adjust', 'USDT', qty]), ['deposit', 'USDT', 250]]);
  },
);

test.each([
  { rows: 700, deep: false, taken: 700, from: undefined },
  { rows: 6000, deep: true, taken: 5000, from: getNoonOfDay(5) - 5000 },
])(
  'of $rows deposits $taken are read, and a shortened history says from when it is complete',
  async ({ rows, deep, taken, from }) => {
    vi.useFakeTimers();
    const all = Array.from({ length: rows }, (_, i) => ({
      depId: i + 1,
      ccy: 'BTC',
      amt: 1,
      state: '2',
      ts: getNoonOfDay(5) - 1 - i,
    }));
    const page = (query: URLSearchParams) =>
      all.filter(({ ts }) => ts < Number(query.get('after') ?? Infinity)).slice(0, 100);
    const reading = fetchOkxSnapshot(createFakeOkx({ 'deposit-history': page }).ask, getNoonOfDay(5), deep, {
      ex: 'okx',
      since: getNoonOfDay(3),
    });
    await vi.runAllTimersAsync();
    const read = await reading;
    expect([read.moves.length, read.from]).toEqual([taken, from]);
  },
);
