/** The simulated public nodes of the networks that wallets use. */
import type { FastifyPluginAsync } from 'fastify';
import { EVM } from '../../../src/linked/wallet/evm-tokens';
import type { ServiceAnswer, SimulatedService } from '../service';
import { esplora } from './esplora';
import { ton, tonReserve, tron } from './rest';
import { evm, solana } from './rpc';

export const NODES_PATH = '/simulated/nodes';

const NODES = new Map<string, SimulatedService>([
  ...Object.entries({ btc: esplora('btc'), ltc: esplora('ltc'), tron, sol: solana, ton, tonReserve }),
  ...EVM.map((network) => [network.id, evm(network)] as const),
]);

/** Sends a request to a node. `address` begins with the node's name. */
export function queryNode(address: string, body: unknown, now: number): ServiceAnswer {
  const { pathname, searchParams: query } = new URL(`node:/${address}`);
  const [, name = '', path = ''] = /^\/(\w+)(.*)$/.exec(decodeURIComponent(pathname)) ?? [];
  const answer = NODES.get(name)?.({ path, query, body: JSON.stringify(body ?? null), headers: {}, now });
  return answer ?? { status: 404, type: 'text/plain', body: 'Not found' };
}

export const simulatedNodeRoutes: FastifyPluginAsync = async (api) => {
  api.route({
    method: ['GET', 'POST'],
    url: `${NODES_PATH}/*`,
    async handler({ url, body }, reply) {
      const answer = queryNode(url.slice(`${api.prefix}${NODES_PATH}/`.length), body, Date.now());
      return reply.code(answer.status).type(answer.type).send(answer.body);
    },
  });
};
