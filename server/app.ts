import Fastify, { type FastifyError, type FastifyInstance } from 'fastify';
import { conditions } from './conditions';
import { health } from './health';
import { marketData } from './market';
import { page } from './page';
import { relay } from './relay';
import type { Settings } from './settings';
import { outside } from './outside';
import { simulatedMarket } from './simulated';

const HEADERS = [
  'Authorization', 'X-Device', 'X-Platform', 'X-App-Version', 'Accept-Language', 'Content-Type', 'X-Relay-Headers',
].join(', ');

const BODY_LIMIT = 256 * 1024;

/** Codes of refusals that any path may give; the client branches on them. */
const CODES: Readonly<Record<number, string>> = { 413: 'too_large', 429: 'too_many' };

/** The whole server, not listening yet. */
export async function createServer(settings: Settings): Promise<FastifyInstance> {
  const server = Fastify({ bodyLimit: BODY_LIMIT, routerOptions: { maxParamLength: 200 } });
  const source = settings.simulated ? simulatedMarket() : outside;

  await server.register(
    async (api) => {
      api.addHook('onRequest', async (request, reply) => {
        // The page may come from another origin. Sessions travel in a header, so no origin gets credentials.
        reply.headers({ 'Access-Control-Allow-Origin': '*', 'Cache-Control': 'no-store', 'X-Content-Type-Options': 'nosniff' });
        if (request.method !== 'OPTIONS') return;
        reply.headers({
          'Access-Control-Allow-Methods': 'GET, POST, PUT',
          'Access-Control-Allow-Headers': HEADERS,
          'Access-Control-Max-Age': '86400',
        });
        await reply.code(204).send();
      });
      // Every answer is JSON, refusals too: anything else makes a client take this address for dead.
      api.setErrorHandler<FastifyError>(async (error, _request, reply) => {
        const status = error.statusCode ?? 500;
        if (status >= 500) console.error(error);
        return reply.code(status).send({
          error: status >= 500 ? 'The server failed' : error.message,
          code: CODES[status] ?? (status >= 500 ? 'failed' : 'bad_request'),
        });
      });
      // No code: the client then knows that this server lacks the path, not that a record is gone.
      api.setNotFoundHandler(async (_request, reply) => reply.code(404).send({ error: 'This server has no such path' }));

      const service = conditions(settings.dataDir);
      api.addHook('onRequest', service.guard);
      await api.register(service.routes);

      const market = marketData(source, settings);
      await api.register(health(market));
      await api.register(relay(source, settings.marketRate));
      await api.register(market.routes);
    },
    { prefix: '/v1' },
  );
  if (settings.pageDir) await server.register(page(settings.pageDir));
  return server;
}
