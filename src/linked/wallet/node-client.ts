/** Sends requests to public blockchain nodes directly from the device and not through the app's server. */
import { server } from '../../account/server';
import { T } from '../../foundation/i18n';
import { net } from '../../foundation/net';
import { getFirstNonEmptyText } from '../connection/parse-fields';
import { type NodeId, PUBLIC_NODES } from './public-nodes';

const TIMEOUT = 15_000;
const JSON_HEADERS = { 'Content-Type': 'application/json', Accept: 'application/json' };

export interface BlockchainNodeClient {
  getNodes(id: NodeId): readonly string[];
  get(url: string): Promise<unknown>;
  post(url: string, body: unknown): Promise<unknown>;
}

/**
 * Creates a client for requests to the public nodes. A server with a simulated market simulates them, and
 * `QZ_WALLET_NODES` can replace them by other addresses.
 */
export async function createBlockchainNodeClient(): Promise<BlockchainNodeClient> {
  const simulatedPath = (await server.features())?.nodes;
  const prefix = simulatedPath ? `${server.base()}${simulatedPath}/` : 'https://';
  const own = (globalThis as { QZ_WALLET_NODES?: Partial<typeof PUBLIC_NODES> }).QZ_WALLET_NODES;
  return {
    getNodes: (id) => own?.[id] ?? PUBLIC_NODES[id].map((node) => prefix + node),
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
