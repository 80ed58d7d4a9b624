/** The simulated public nodes of the networks that wallets use. */
import type { FastifyPluginAsync } from 'fastify';
import { EVM_NETWORKS } from '../../../src/linked/wallet/evm-networks';
import { PUBLIC_NODES } from '../../../src/linked/wallet/public-nodes';
import type { ServiceResponse, SimulatedService } from '../service';
import { createEsploraNode } from './esplora';
import { REFUSALS } from './refusals';
import { ton, tonReserve, tron } from './rest';
import { createEvmNode, solana } from './rpc';

export const NODES_PATH = '/simulated/nodes';

const NETWORKS = new Map<string, SimulatedService>([
  ...Object.entries({
    btc: createEsploraNode('btc'),
    ltc: createEsploraNode('ltc'),
    tron,
    sol: solana,
    ton,
    tonReserve,
  }),
  ...EVM_NETWORKS.map((network) => [network.id, createEvmNode(network)] as const),
]);

const NODES = Object.entries(PUBLIC_NODES).flatMap(([id, nodes]) =>
  nodes.map((node) => ({ node, network: NETWORKS.get(id), refuse: REFUSALS[node] })),
);

/**
 * Sends a request to a simulated public node. `address` is the whole address without "https://", and `client` the IP
 * address that sends the request.
 */
export function querySimulatedNode(address: string, body: unknown, now: number, client = ''): ServiceResponse {
  const { pathname, searchParams: query } = new URL(`node:/${address}`);
  const { node = '', network, refuse } = NODES.find((one) => address.startsWith(one.node)) ?? {};
  const path = decodeURIComponent(pathname.slice(1 + node.length));
  const request = { path, query, body: JSON.stringify(body ?? null), headers: {}, now };
  return refuse?.(request, client) ?? network?.(request) ?? { status: 404, type: 'text/plain', body: 'Not found' };
}

export const simulatedNodeRoutes: FastifyPluginAsync = async (api) => {
  api.route({
    method: ['GET', 'POST'],
    url: `${NODES_PATH}/*`,
    async handler({ url, body, ip }, reply) {
      const answer = querySimulatedNode(url.slice(`${api.prefix}${NODES_PATH}/`.length), body, Date.now(), ip);
      return reply.code(answer.status).type(answer.type).send(answer.body);
    },
  });
};
