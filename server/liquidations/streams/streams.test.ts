/*
 * Feeds sample messages to the `read` function of each stream, without a network. The samples
 * describe the same liquidation in the format of each exchange, so one expected result checks all
 * conversions to sides and dollars.
 */
import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { LIQUIDATION_STREAMS } from './index';
import { parseCoinAndContractName } from './liquidation-stream';

/**
 * The sizes are chosen so that the samples come to 600 dollars. `NEW_USDT` must stay out of this
 * map, because a test below needs an unknown contract.
 */
const CONTRACTS = new Map([
  ['SOL-USDT-SWAP', { size: 0.1 }],
  ['SOL-USD-SWAP', { size: 10, inverse: true }],
  ['SOL_USDT', { size: 0.5 }],
]);

/**
 * Encodes a message as its exchange would send it: strings stay bare, objects become JSON, and
 * only HTX frames are compressed.
 */
function heard(ex: string, message: unknown) {
  const frame = Buffer.from(typeof message === 'string' ? message : JSON.stringify(message));
  return LIQUIDATION_STREAMS.find((stream) => stream.ex === ex)?.read(
    ex === 'htx' ? gzipSync(frame) : frame,
    CONTRACTS,
  );
}

/**
 * `q` and `p` differ from `z` and `ap` on purpose: only 3 * 200 gives the expected 600 dollars.
 */
const order = { s: 'SOLUSDT', S: 'SELL', q: '9', p: '190', ap: '200', z: '3', T: 7 };
const okx = (instId: string, sz: string) => ({
  data: [{ instId, details: [{ side: 'sell', sz, bkPx: '200', ts: '7' }] }],
});
const gate = (result: unknown) => ({ channel: 'futures.public_liquidates', event: 'update', result });
/**
 * The size is a string here and a number in a later case, so both forms are covered.
 */
const closed = { contract: 'SOL_USDT', price: '200', time: 7, size: '-6' };
const bitget = [{ symbol: 'SOLUSDT', side: 'buy', price: '200', amount: '600', ts: '7' }];
const htx = {
  contract_code: 'SOL-USDT',
  direction: 'sell',
  volume: 30,
  price: 200,
  created_at: 7,
  trade_turnover: 600,
};

test.each([
  ['binance', { o: order }],
  ['binance', { stream: 'solusdt@forceOrder', data: { o: order } }],
  ['bybit', { data: [{ T: 7, s: 'SOLUSDT', S: 'Buy', v: '3', p: '200' }] }],
  ['okx', okx('SOL-USDT-SWAP', '30')],
  ['okx', okx('SOL-USD-SWAP', '60')],
  ['bitget', { action: 'update', data: bitget }],
  ['htx', { op: 'notify', data: [htx] }],
  ['gate', gate(closed)],
  ['gate', gate([{ ...closed, size: -6 }])],
])('%s reports the liquidation of a long position of 600 dollars: %j', (ex, message) => {
  // `toMatchObject` ignores `pair`, which differs between exchanges.
  expect(heard(ex, message)?.rows).toMatchObject([{ sym: 'SOL', side: 'long', usd: 600, price: 200, at: 7 }]);
});

// An empty `rows` and a missing one are different results here, because `toEqual` compares the
// whole object. The unknown contract still gives a row, but its amount is NaN.
test.each([
  ['okx', 'pong', { rows: [] }],
  ['okx', { event: 'error', code: '60012' }, { refused: 'refused: 60012' }],
  ['bitget', { action: 'snapshot', data: bitget }, {}],
  ['htx', { op: 'ping', ts: '15' }, { reply: { op: 'pong', ts: '15' } }],
  ['htx', { op: 'sub', 'err-code': 0 }, { rows: [] }],
  ['gate', { ...gate({ status: 'success' }), event: 'subscribe' }, {}],
  ['gate', gate({ ...closed, contract: 'NEW_USDT' }), { rows: [expect.objectContaining({ usd: NaN })] }],
  ['binance', { o: { ...order, s: 'SOLUSD_PERP' } }, {}],
])('other messages of %s contain no liquidation: %j', (ex, message, expected) => {
  expect(heard(ex, message)).toEqual(expected);
});

// `USDCUSDT` and `FDUSDUSDT` check that a coin with USD in its own name isn't cut short. `ETHBTC`
// has no dollar price and therefore no coin.
test('a contract names its coin', () => {
  const contracts = ['1000PEPEUSDT', 'USDCUSDT', 'BTCUSDT_260327', 'ETHPERP', 'FDUSDUSDT', 'BTCUSDT-26DEC25', 'ETHBTC'];
  expect(contracts.map((name) => parseCoinAndContractName(name).sym)).toEqual([
    '1000PEPE',
    'USDC',
    'BTC',
    'ETH',
    'FDUSD',
    'BTC',
    '',
  ]);
});
