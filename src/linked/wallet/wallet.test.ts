import { beforeAll, expect, test, vi } from 'vitest';
import type { AccountConnection } from '../../diary/types';
import { detectChain } from '../connection/chains';
import { parseTransactionAsTransfer } from './esplora';
import type { BlockchainNodeClient } from './node-client';
import { fetchWalletSnapshot } from './snapshot';

const BTC = 'bc1qw508d6qejxtdg4y5r3zarvary0c5xw7kv8f3t4';
const EVM = `0x${'aB'.repeat(20)}`;
const TRON = `T${'a'.repeat(33)}`;
const TON = `0:${'f'.repeat(64)}`;
const SOL = 'S'.repeat(44);

/**
 * Creates a client for blockchain nodes that gets all responses from `answer`. Every network has two nodes, "<id>1" and
 * "<id>2".
 */
function nodes(answer: (url: string, body: never) => unknown): BlockchainNodeClient {
  const signedFetch = async (url: string, body?: unknown) => answer(url, body as never);
  return { getNodes: (id) => [`${id}1`, `${id}2`], get: signedFetch, post: signedFetch };
}

// Pauses between requests end at once.
beforeAll(() => void vi.useFakeTimers().setTimerTickMode('nextTimerAsync'));

function down(): never {
  throw new Error('down');
}

async function unitsOf(connection: AccountConnection, given: BlockchainNodeClient) {
  const read = await fetchWalletSnapshot(connection, 1, false, 0, given);
  read.commit?.(connection);
  return Object.fromEntries(read.holdings.map(({ code, qty }) => [code, qty]));
}

test.each([
  [` ${BTC.toUpperCase().replace('D', 'D ')}`, 'btc'],
  [`3${'a'.repeat(33)}`, 'btc'],
  [`M${'a'.repeat(33)}`, 'ltc'],
  [TRON, 'tron'],
  [EVM, 'evm'],
  [TON, 'ton'],
  [SOL, 'sol'],
  [`${BTC}/../x`, null],
])('the address %s belongs to the network %s', (address, chain) => expect(detectChain(address)).toBe(chain));

const output = (value: number, owner = BTC) => ({ value, scriptpubkey_address: owner });
const tx = (inputs: object[], vout: object[], seconds = 5) => ({
  txid: `t${seconds}`,
  fee: 1000,
  vin: inputs.map((prevout) => ({ prevout })),
  vout,
  status: { confirmed: true, block_time: seconds },
});

test.each([
  ['with change', tx([output(1e8)], [output(6e7, 'other'), output(4e7 - 1000)]), { kind: 'out', qty: 0.6, fee: 1e-5 }],
  ['to itself', tx([output(1e8)], [output(1e8 - 1000)]), { kind: 'out', qty: 0, fee: 1e-5 }],
  ['shared with another owner', tx([output(1e8), output(5, 'other')], []), { kind: 'out', qty: 1, fee: 0 }],
  ['from outside', tx([output(2e8, 'other')], [output(1e8)]), { kind: 'in', qty: 1, fee: 0, ts: 5000 }],
])('the transfer of a Bitcoin transaction %s', (_, transaction, move) =>
  expect(parseTransactionAsTransfer(transaction, BTC, 'BTC')).toMatchObject(move),
);

test('Bitcoin transactions are read back to the last sync, and one dated after the device’s clock counts as of now', async () => {
  const all = Array.from({ length: 1100 }, (_, i) => tx([], [output(1e8)], 2000 - i));
  const given = nodes((url) => {
    if (url.startsWith('btc1')) down();
    const [, listed, last] = /(\/txs\/chain)\/?(.*)/.exec(url) ?? [];
    if (!listed) return { chain_stats: { funded_txo_sum: 1100e8, spent_txo_sum: 0, tx_count: 1100 } };
    const from = all.findIndex(({ txid }) => txid === last) + 1;
    return all.slice(from, from + 25);
  });
  const connection: AccountConnection = { ex: 'wallet', chain: 'btc', addr: BTC };
  const recent = await fetchWalletSnapshot(connection, 1_999_500, false, 1_800_000, given);
  expect([recent.moves.length, recent.moves.at(-1)?.ts]).toEqual([200, 1_999_500]);
  recent.commit?.(connection);
  expect((await fetchWalletSnapshot(connection, 3e6, false, 1_800_000, given)).moves).toEqual([]);
  expect(await fetchWalletSnapshot(connection, 3e6, true, 0, given)).toMatchObject({
    from: 1_001_000,
    holdings: [{ qty: 1100 }],
  });
});

test('an EVM network or token that doesn’t respond keeps its last amounts, unless no network responds', async () => {
  const ONE = '0xde0b6b3a7640000';
  const evm = (failing: RegExp, token: object) =>
    nodes((url, calls: { id: number }[]) => {
      if (failing.test(url)) down();
      const connection = (id: number) =>
        id === 0 ? { result: ONE } : url.startsWith('eth') && id === 5 ? token : { result: '0x' };
      return calls.map(({ id }) => ({ id, ...connection(id) })).toReversed();
    });
  const link: AccountConnection = { ex: 'wallet', chain: 'evm', addr: EVM };
  const all = { ETH: 4, WETH: 1, BNB: 1, POL: 1 };
  await expect(unitsOf(link, evm(/bsc/, { result: ONE }))).rejects.toThrow('down');
  expect(await unitsOf(link, evm(/1$/, { result: ONE }))).toEqual(all);
  expect(await unitsOf(link, evm(/bsc/, { error: {} }))).toEqual(all);
  await expect(unitsOf(link, evm(/./, {}))).rejects.toThrow('down');
});

const token = (mint: string) => ({
  account: { data: { parsed: { info: { mint, tokenAmount: { amount: '250', decimals: 2 } } } } },
});
const jetton = (verification: string) => ({
  balance: '7000000',
  jetton: { symbol: 'USD₮', decimals: 6, verification },
});

test('Tron balances include staked coins, and Solana and TON balances only known tokens', async () => {
  const tron = {
    balance: 1e6,
    frozenV2: [{ amount: 2e6 }, {}],
    delegated_frozenV2_balance_for_bandwidth: 3e6,
    account_resource: { delegated_frozenV2_balance_for_energy: 4e6 },
    trc20: [{ TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t: '5000000' }, { Tother: '1' }],
  };
  expect(
    await unitsOf(
      { ex: 'wallet', chain: 'tron', addr: TRON },
      nodes(() => ({ data: [tron] })),
    ),
  ).toEqual({ TRX: 10, USDT: 5 });

  const accounts = [token('JUPyiwrYJFskUPiHa7hkeR8VUtAeFoSYbKedZNsDvCN'), token('spam')];
  const solana = nodes((url, { method }: { method: string }) => {
    if (method === 'getBalance') return { result: { value: 0 } };
    return url === 'sol2' ? { result: { value: accounts } } : down();
  });
  expect(await unitsOf({ ex: 'wallet', chain: 'sol', addr: SOL }, solana)).toEqual({ JUP: 2.5 });

  expect(
    await unitsOf(
      { ex: 'wallet', chain: 'ton', addr: TON },
      nodes(() => ({ balance: 1e9, balances: [jetton('whitelist'), jetton('none')] })),
    ),
  ).toEqual({ TON: 1, USDT: 7 });
});

test('the tokens of a Solana wallet are read although no node lists its accounts, also those of an unusual account', async () => {
  const owner = 'vines1vzrYbzLMRdu58ou5XTby4qAqVRLmqo36NKPTg';
  const usdc = '9jrTvdU2Am3UmgSAX8EKS9wwrSufkWRbZzEukDogqpQg';
  const accounts = new Map([
    [usdc, token('EPjFWdd5AufqSSqeM2qN1xzybapC8G4wEGGkZwyTDt1v').account],
    ['unusual', token('JUPyiwrYJFskUPiHa7hkeR8VUtAeFoSYbKedZNsDvCN').account],
  ]);
  let isListed = false;
  const solana = nodes((_, { method, params }: { method: string; params: [string[]] }) => {
    if (method === 'getBalance') return { result: { value: 1e9 } };
    if (method === 'getMultipleAccounts')
      return { result: { value: params[0].map((address) => accounts.get(address) ?? null) } };
    return isListed ? { result: { value: [...accounts].map(([pubkey, account]) => ({ pubkey, account })) } } : down();
  });
  const connection: AccountConnection = { ex: 'wallet', chain: 'sol', addr: owner };
  expect(await unitsOf(connection, solana)).toEqual({ SOL: 1, USDC: 2.5 });
  isListed = true;
  await unitsOf(connection, solana);
  isListed = false;
  expect(await unitsOf(connection, solana)).toEqual({ SOL: 1, USDC: 2.5, JUP: 2.5 });
});

test('a TON wallet is read although its node accepts one request in four seconds, and keeps its tokens in an outage', async () => {
  let acceptedAt = 0;
  let failing = /^$/;
  const limited = nodes((url) => {
    if (failing.test(url)) down();
    if (url.startsWith('tonReserve')) return { ok: true, result: '2000000000' };
    if (Date.now() - acceptedAt < 4000) down();
    acceptedAt = Date.now();
    return { balance: 2e9, balances: [jetton('whitelist')] };
  });
  const read = (connection = {}) => unitsOf({ ex: 'wallet', chain: 'ton', addr: TON, ...connection }, limited);
  const all = { TON: 2, USDT: 7 };
  // Connecting a wallet reads it twice: first to check the address.
  expect([await read(), await read()]).toEqual([all, all]);
  await vi.advanceTimersByTimeAsync(5000);
  failing = /^tonReserve/;
  expect(await read()).toEqual(all);
  failing = /^ton\d/;
  expect(await read()).toEqual({ TON: 2 });
  expect(await read({ wb: { ton: { USDT: 7 } } })).toEqual(all);
  failing = /./;
  await expect(read()).rejects.toThrow('down');
});

test.each([
  ['btc', BTC, { chain_stats: {} }],
  ['ton', TON, { ok: true, balance: '', balances: [] }],
  ['sol', SOL, { result: { value: {} } }],
])('a response of the network %s without a balance is an error, not a balance of zero', async (chain, addr, answer) => {
  const reading = unitsOf(
    { ex: 'wallet', chain, addr },
    nodes(() => answer),
  );
  await expect(reading).rejects.toThrow('Некорректный ответ сервера');
});
