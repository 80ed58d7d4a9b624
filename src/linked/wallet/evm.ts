/**
 * Reads an EVM address on six networks. If the nodes of a network don't respond, its last known balances are used, so
 * that its coins don't count as withdrawn. The reading fails if no network responds, or if a network that doesn't
 * respond has never been read before.
 */
import type { AccountConnection } from '../../diary/types';
import { recordOrEmpty } from '../../foundation/type-guards';
import { parseNonNegativeNumberOrZero, parseResponseRowsOrEmpty } from '../connection/parse-fields';
import { type CoinBalance, type NetworkReading, convertFromSmallestUnits } from './balances';
import { EVM_NETWORKS, type EvmNetwork } from './evm-networks';
import { tryBlockchainNodesInTurn, createNodeError, type BlockchainNodeClient } from './node-client';

const COIN_DECIMALS = 18;
/** The selector of the `balanceOf` function in a token's contract. */
const BALANCE_OF = '0x70a08231';

/**
 * The amount of the network's coin, followed by those of its tokens. An amount is null if the node didn't return it.
 */
type NetworkAmounts = readonly (number | null)[];

function fetchNetworkAmounts(
  nodes: BlockchainNodeClient,
  { id, name, tokens }: EvmNetwork,
  address: string,
): Promise<NetworkAmounts> {
  const data = BALANCE_OF + address.slice(2).toLowerCase().padStart(64, '0');
  const batch = [
    { method: 'eth_getBalance', params: [address, 'latest'] },
    ...tokens.map(([, to]) => ({ method: 'eth_call', params: [{ to, data }, 'latest'] })),
  ].map((call, place) => ({ jsonrpc: '2.0', id: place, ...call }));
  return tryBlockchainNodesInTurn(nodes.getNodes(id), async (node) => {
    const entries = new Map(
      parseResponseRowsOrEmpty(await nodes.post(node, batch)).map((entry) => [Number(entry['id']), entry]),
    );
    const amounts = [COIN_DECIMALS, ...tokens.map((token) => token[2])].map((decimals, place) => {
      const { result, error } = entries.get(place) ?? {};
      return !error && typeof result === 'string' && /^0x[0-9a-f]*$/i.test(result)
        ? convertFromSmallestUnits(result, decimals)
        : null;
    });
    if (amounts[0] === null) throw createNodeError(name, recordOrEmpty(entries.get(0)?.['error'])['message']);
    return amounts;
  });
}

/**
 * Returns a network's balances. For an amount that the node didn't return, the last known balance is used, or 0 if
 * there is none.
 */
function mergeWithLastBalances({ coin, tokens }: EvmNetwork, amounts: NetworkAmounts, last: unknown): CoinBalance[] {
  const before = (place: number): unknown => (Array.isArray(last) && Array.isArray(last[place]) ? last[place][1] : 0);
  const rows = [[coin, null] as const, ...tokens.map(([code, , , pricedAs = null]) => [code, pricedAs] as const)];
  return rows.map(([code, pricedAs], place) => [
    code,
    amounts[place] ?? parseNonNegativeNumberOrZero(before(place)),
    pricedAs,
  ]);
}

export async function readEvmAddress(
  nodes: BlockchainNodeClient,
  connection: Pick<AccountConnection, 'wb'>,
  address: string,
): Promise<NetworkReading> {
  const last = recordOrEmpty(connection.wb);
  const answers = await Promise.allSettled(EVM_NETWORKS.map((network) => fetchNetworkAmounts(nodes, network, address)));
  const someAnswered = answers.some(({ status }) => status === 'fulfilled');
  const read = EVM_NETWORKS.map((network, place) => {
    const answer = answers[place];
    if (answer?.status === 'rejected' && !(someAnswered && Array.isArray(last[network.id]))) throw answer.reason;
    return [
      network.id,
      mergeWithLastBalances(network, answer?.status === 'fulfilled' ? answer.value : [], last[network.id]),
    ] as const;
  });
  return { balances: read.flatMap(([, rows]) => rows), commit: (into) => void (into.wb = Object.fromEntries(read)) };
}
