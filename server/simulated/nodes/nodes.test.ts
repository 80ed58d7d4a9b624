/*
 * Checks the app's own wallet reader against the simulated nodes without a network. `read` hands
 * `fetchWalletSnapshot` the function `ask` for both kinds of request, and `ask` passes each one to
 * `querySimulatedNode`. The expected amounts come from the simulation's own balance function or
 * from the moves that the reader returns. The clock is faked, and all calls take the time from it.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { type NodeId, PUBLIC_NODES } from '../../../src/linked/wallet/public-nodes';
import { fetchWalletSnapshot } from '../../../src/linked/wallet/snapshot';
import { querySimulatedNode } from '.';
import { calculateBalanceInSmallestUnits } from './holdings';

// Pauses between requests end at once.
beforeAll(() => void vi.useFakeTimers({ now: Date.UTC(2026, 5, 10) }).setTimerTickMode('nextTimerAsync'));

/**
 * Turns statuses from 400 on into exceptions that carry `status`, so the reader meets a refusal as
 * a failed request and not as data.
 */
async function ask(url: string, body?: unknown): Promise<unknown> {
  const answer = querySimulatedNode(url, body, Date.now());
  if (answer.status >= 400) throw Object.assign(new Error(`${url}: ${String(answer.body)}`), { status: answer.status });
  return JSON.parse(String(answer.body));
}
const getNodes = (id: NodeId): readonly string[] => PUBLIC_NODES[id];
/**
 * Leaves the reader a single address, the last in the list, so it can't fall back on another one.
 */
const getLastNode = (id: NodeId): readonly string[] => PUBLIC_NODES[id].slice(-1);
const read = (chain: string, addr: string, nodes = getNodes) =>
  fetchWalletSnapshot({ chain, addr }, Date.now(), true, 0, { getNodes: nodes, get: ask, post: ask });

test.each([
  ['evm', `0x${'1'.repeat(40)}`, ['ETH', 'BNB', 'POL']],
  ['tron', `T${'1'.repeat(33)}`, ['TRX', 'USDT']],
  ['sol', '1'.repeat(32), ['SOL', 'USDC', 'RAY']],
  ['ton', `0:${'1'.repeat(64)}`, ['TON', 'USDT', 'NOT']],
])('the wallet reader finds holdings on %s, also while the first nodes are down', async (chain, addr, codes) => {
  const expected = expect.arrayContaining(codes);
  expect((await read(chain, addr)).holdings.map(({ code }) => code)).toEqual(expected);
  expect((await read(chain, addr, getLastNode)).holdings.map(({ code }) => code)).toEqual(expected);
});

test('staked coins of Tron belong to the holding, also if another account uses their energy', async () => {
  const address = `T${'1'.repeat(33)}`;
  // The simulated account spreads this total over its free balance and three equal stakes, so the
  // amounts agree only if the reader adds all four.
  const all = calculateBalanceInSmallestUnits(address, 'TRX', 6, Date.now());
  expect((await read('tron', address)).holdings[0]?.qty).toBeCloseTo(Number(all) / 1e6, 5);
});

test.each(['btc', 'ltc'])('the pages of a %s address add up to its balance', async (chain) => {
  const { holdings, moves } = await read(chain, `${chain === 'btc' ? 'bc' : chain}1qdem0dem0dem0dem0`);
  expect(moves.length).toBeGreaterThan(50);
  // Outgoing moves cost their fee on top of the amount. A page that is missing or read twice would
  // change this sum.
  const left = moves.reduce((sum, { kind, qty, fee }) => sum + (kind === 'in' ? qty : -qty - fee), 0);
  expect(holdings[0]?.qty).toBeCloseTo(left, 8);
});
