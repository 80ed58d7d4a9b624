/** The simulated public nodes of the networks that wallets use. */
import type { FastifyPluginAsync } from 'fastify';
import { EVM_NETWORKS } from '../../../src/linked/wallet/evm-networks';
import type { ServiceResponse, SimulatedService } from '../service';
import { createEsploraNode } from './esplora';
import { ton, tonReserve, tron } from './rest';
import { createEvmNode, solana } from './rpc';

export const NODES_PATH = '/simulated/nodes';

const NODES = new Map<string, SimulatedService>([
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

/** Sends a request to a node. `nodePath` begins with the node's name, followed by the path and query for that node. */
export function querySimulatedNode(nodePath: string, body: unknown, now: number): ServiceResponse {
  const { pathname, searchParams: query } = new URL(`node:/${nodePath}`);
  const [, name = '', path = ''] = /^\/(\w+)(.*)$/.exec(decodeURIComponent(pathname)) ?? [];
  const answer = NODES.get(name)?.({ path, query, body: JSON.stringify(body ?? null), headers: {}, now });
  return answer ?? { status: 404, type: 'text/plain', body: 'Not found' };
}

export const simulatedNodeRoutes: FastifyPluginAsync = async (api) => {
  api.route({
    method: ['GET', 'POST'],
    url: `${NODES_PATH}/*`,
    async handler({ url, body }, reply) {
      const answer = querySimulatedNode(url.slice(`${api.prefix}${NODES_PATH}/`.length), body, Date.now());
      return reply.code(answer.status).type(answer.type).send(answer.body);
    },
  });
};
