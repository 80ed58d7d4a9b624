import { expect, test } from 'vitest';
import type { BlockchainNodeClient } from '../../../src/linked/wallet/node-client';
import { fetchWalletSnapshot } from '../../../src/linked/wallet/snapshot';
import { querySimulatedNode } from '.';

const NOW = Date.UTC(2026, 5, 10);

const ask = async (url: string, body?: unknown): Promise<unknown> =>
  JSON.parse(String(querySimulatedNode(url, body, NOW).body));
const nodes: BlockchainNodeClient = { getNodes: (id) => [id], get: ask, post: ask };
const read = (chain: string, addr: string) => fetchWalletSnapshot({ chain, addr }, NOW, true, 0, nodes);

test.each([
  ['evm', `0x${'1'.repeat(40)}`, ['ETH', 'BNB', 'POL']],
  ['tron', `T${'1'.repeat(33)}`, ['TRX', 'USDT']],
  ['sol', '1'.repeat(32), ['SOL', 'USDC', 'RAY']],
  ['ton', `0:${'1'.repeat(64)}`, ['TON', 'USDT', 'NOT']],
])('the wallet reader finds holdings on %s', async (chain, addr, codes) => {
  expect((await read(chain, addr)).holdings.map(({ code }) => code)).toEqual(expect.arrayContaining(codes));
});

test.each(['btc', 'ltc'])('the pages of a %s address add up to its balance', async (chain) => {
  const { holdings, moves } = await read(chain, `${chain === 'btc' ? 'bc' : chain}1qdem0dem0dem0dem0`);
  expect(moves.length).toBeGreaterThan(50);
  const left = moves.reduce((sum, { kind, qty, fee }) => sum + (kind === 'in' ? qty : -qty - fee), 0);
  expect(holdings[0]?.qty).toBeCloseTo(left, 8);
});
