import { join } from 'node:path';
import rateLimit from '@fastify/rate-limit';
import Fastify, { type FastifyError, type FastifyInstance, type FastifyPluginAsync } from 'fastify';
import { conditions } from './conditions';
import { openToEveryPage } from './cors';
import { openDatabase } from './database';
import { marketDocuments } from './documents';
import { health } from './health';
import { marketData } from './market';
import { askOver } from './market/ask';
import { bigTrades } from './market/big-trades';
import { bankRates } from './market/exchangers';
import { FuturesTrades } from './market/futures-trades';
import { liquidations } from './market/liquidations';
import { outside, ownErrand } from './outside';
import { page } from './page';
import { Refusal } from './refusal';
import { relay } from './relay';
import type { Settings } from './settings';
import { simulatedMarket } from './simulated';
import { simulatedExchangers } from './simulated/exchangers';
import { simulatedRecordings } from './simulated/recordings';

const PREFIX = '/v1';
const BODY_LIMIT = 256 * 1024;

/** Codes of refusals that any path may give; the client branches on them. */
const CODES: Readonly<Record<number, string>> = { 413: 'too_large', 429: 'too_many' };

/** Every answer is JSON, failures too: anything else makes a client take this address for dead. */
function answerFailures(server: FastifyInstance): void {
  server.setErrorHandler<FastifyError | Refusal>(async (error, _request, reply) => {
    const status = error.statusCode ?? 500;
    if (error instanceof Refusal) return reply.code(status).send({ error: error.message, code: error.code });
    if (status < 500) return reply.code(status).send({ error: error.message, code: CODES[status] ?? 'bad_request' });
    console.error(error);
    return reply.code(status).send({ error: 'The server failed', code: 'failed' });
  });
  // No code: the client then knows that this server lacks the path, not that a record is gone.
  server.setNotFoundHandler(async (_request, reply) => reply.code(404).send({ error: 'This server has no such path' }));
}

const simulatedRecords: FastifyPluginAsync = async (api) => {
  const record = simulatedRecordings();
  await api.register(bigTrades(record));
  await api.register(liquidations(record));
};

/** Nobody writes down real liquidations yet: without their paths a client knows that there are none to be had. */
function liveRecords(dataDir: string): FastifyPluginAsync {
  return async (api) => {
    const trades = new FuturesTrades(join(dataDir, 'big-trades'), askOver(ownErrand));
    api.addHook('onReady', () => trades.start());
    api.addHook('onClose', () => trades.stop());
    await api.register(bigTrades(trades));
  };
}

/** The whole server, not listening yet. */
export async function createServer(settings: Settings): Promise<FastifyInstance> {
  const server = Fastify({ bodyLimit: BODY_LIMIT });
  const source = settings.simulated ? simulatedMarket() : outside;
  const errands = settings.simulated ? source : ownErrand;
  // Made-up figures never get among the real ones.
  const db = openDatabase(join(settings.dataDir, settings.simulated ? 'simulated.sqlite' : 'jovimar.sqlite'));
  // Hooks close in reverse, so this one comes after all that still write.
  server.addHook('onClose', async () => void db.close());
  openToEveryPage(server, PREFIX);
  answerFailures(server);

  await server.register(
    async (api) => {
      const service = conditions(settings.dataDir);
      api.addHook('onRequest', service.guard);
      await api.register(service.routes);

      const market = marketData(source);
      api.addHook('onReady', async () => void market.abilities());
      await api.register(health(market));
      await api.register(async (shared) => {
        // Counted over two seconds, so that a start may ask twice as much at once.
        await shared.register(rateLimit, { max: 2 * settings.marketRate, timeWindow: 2000 });
        await shared.register(relay(source));
        await shared.register(market.routes);
        await shared.register(marketDocuments(db, errands));
        await shared.register(bankRates(settings.simulated ? simulatedExchangers() : null));
        await shared.register(settings.simulated ? simulatedRecords : liveRecords(settings.dataDir));
      });
    },
    { prefix: PREFIX },
  );

  if (settings.pageDir) await server.register(page(settings.pageDir, settings.simulated));
  return server;
}
