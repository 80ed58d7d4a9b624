/** Sends requests to public blockchain nodes directly from the device and not through the app's server. */
import { server } from '../../account/server';
import { T } from '../../foundation/i18n';
import { net } from '../../foundation/net';
import { getFirstNonEmptyText } from '../connection/parse-fields';

const TIMEOUT = 15_000;
const JSON_HEADERS = { 'Content-Type': 'application/json', Accept: 'application/json' };

/**
 * The nodes of each blockchain, in the order in which they are tried. `QZ_WALLET_NODES` can replace them. They have to
 * accept requests from web pages without a key, and those of EVM networks also batches of ten calls.
 */
const PUBLIC_NODES = {
  btc: ['https://blockstream.info/api', 'https://mempool.space/api'],
  ltc: ['https://litecoinspace.org/api'],
  eth: ['https://ethereum-rpc.publicnode.com', 'https://mainnet.gateway.tenderly.co'],
  bsc: ['https://bsc-rpc.publicnode.com', 'https://bsc-dataseed.bnbchain.org'],
  polygon: ['https://polygon-bor-rpc.publicnode.com', 'https://polygon.gateway.tenderly.co'],
  arb: ['https://arbitrum-one-rpc.publicnode.com', 'https://arb1.arbitrum.io/rpc'],
  base: ['https://base-rpc.publicnode.com', 'https://mainnet.base.org'],
  op: ['https://optimism-rpc.publicnode.com', 'https://mainnet.optimism.io'],
  tron: ['https://api.trongrid.io'],
  /** Only the second one lists the token accounts of an address. */
  sol: ['https://solana-rpc.publicnode.com', 'https://public.rpc.solanavibestation.com'],
  ton: ['https://tonapi.io'],
  /**
   * A fallback for the nodes in `ton`, with another API that only returns the balance of Toncoin and not those of
   * tokens.
   */
  tonReserve: ['https://toncenter.com'],
};

export type NodeId = keyof typeof PUBLIC_NODES;

export interface BlockchainNodeClient {
  getNodes(id: NodeId): readonly string[];
  get(url: string): Promise<unknown>;
  post(url: string, body: unknown): Promise<unknown>;
}

/**
 * Creates a client for requests to blockchain nodes. A test server with a simulated market replaces the public nodes.
 */
export async function createBlockchainNodeClient(): Promise<BlockchainNodeClient> {
  const simulatedPath = (await server.features())?.nodes;
  const own = (globalThis as { QZ_WALLET_NODES?: Partial<typeof PUBLIC_NODES> }).QZ_WALLET_NODES;
  return {
    getNodes: (id) => own?.[id] ?? (simulatedPath ? [`${server.base()}${simulatedPath}/${id}`] : PUBLIC_NODES[id]),
    get: (url) => net.json(url, TIMEOUT, { fresh: true }),
    post: (url, body) => net.requestJson('POST', url, JSON_HEADERS, JSON.stringify(body), TIMEOUT),
  };
}

/**
 * Calls `read` for one node after the other and returns the first result. If all nodes fail, the error of the last one
 * is thrown.
 */
export async function tryBlockchainNodesInTurn<Result>(
  nodes: readonly string[],
  read: (node: string) => Promise<Result>,
): Promise<Result> {
  let failure: unknown = new Error(T('Нет соединения'));
  for (const node of nodes) {
    try {
      return await read(node);
    } catch (error) {
      failure = error;
    }
  }
  throw failure;
}

/**
 * Creates the error for an invalid response of a blockchain node. It contains the node's own error text if there is
 * one.
 */
export function createNodeError(network: string, nodeMessage?: unknown): Error {
  const reason = getFirstNonEmptyText(nodeMessage, T('Некорректный ответ сервера'));
  return new Error(network ? T('{a}: {b}', { a: network, b: reason }) : reason);
}
