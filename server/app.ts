import addressOf from '@fastify/proxy-addr';
import Fastify, { type FastifyInstance, type FastifyPluginAsync } from 'fastify';
import { MINUTE, SECOND } from '../src/foundation/time/durations';
import { getAccountFeatures, accountRoutes } from './accounts';
import { limitDailyStorage } from './accounts/daily-storage-limit';
import { createAccountServices } from './accounts/services';
import { alerts } from './alerts';
import { apiLinks } from './api-links';
import { bigTradeRoutes } from './big-trades';
import { FuturesTradeRecorder } from './big-trades/futures-trade-recorder';
import { sendNoBodyToHead } from './requests/answers/head-requests';
import { queueRequestsFairly } from './requests/waiting/request-queue';
import { limitJsonComplexity } from './requests/answers/json-complexity';
import { limitLargeBodies, LARGE_BODY_BYTES } from './requests/waiting/large-bodies';
import { ConnectionMemoryLimiter } from './requests/waiting/connection-memory';
import { MAX_REQUEST_FIELDS, limitRequestFields } from './requests/answers/field-limit';
import { createTrustedProxyCheck, warnOfUntrustedProxy } from './requests/answers/proxies';
import { requireContentLength } from './requests/answers/content-length';
import { disableProxyBuffering } from './requests/answers/proxy-buffering';
import { refuseMalformedRequest } from './requests/answers/malformed-requests';
import { trackWaitingClients } from './requests/waiting/work';
import { limitRequestRate } from './requests/waiting/request-rate';
import { limitWrites, queueWritesFairly } from './requests/waiting/write-limits';
import { community, COMMUNITY_FEATURES } from './community';
import { conditions } from './conditions';
import { allowCrossOrigin } from './requests/answers/cors';
import { type Database, openDatabase } from './database';
import { marketDocumentRoutes } from './documents';
import { bankRateRoutes } from './exchangers';
import { addErrorHandlers } from './requests/answers/error-handlers';
import { health } from './health';
import { library } from './library';
import { liquidations } from './liquidations';
import { LiquidationStore } from './liquidations/record/liquidation-store';
import { LiquidationRecorder } from './liquidations/recorder';
import { createMarketData } from './market';
import { createJsonFetcher } from './market/json-fetcher';
import { media } from './media';
import { MediaStore } from './media/media-store';
import { withCircuitBreaker } from './outside/circuit-breaker';
import { fetchListedHost, fetchTrustedAddress } from './outside/index';
import type { FetchSource } from './outside/source';
import { SourceThrottle } from './outside/source-throttle';
import { page } from './page';
import { relayRoutes } from './relay';
import { getDatabasePath, type Settings } from './settings';
import { simulatedLiquidationFeeds, createSimulatedMarket } from './simulated';
import { ACCOUNTS_PATH, simulatedAccountRoutes } from './simulated/accounts';
import { simulatedBigTrades } from './simulated/futures/big-trades';
import { NODES_PATH, simulatedNodeRoutes } from './simulated/nodes';
import { addSampleContent } from './simulated/samples';
import { support } from './support';
import { SupportTickets } from './support/tickets';
import { connectPublicSocket } from './outside/socket';
import { lockDatabase } from './database/lock';
import { compressResponses } from './requests/answers/compress';
import { StartupError } from './startup-errors';

/**
 * Longer than reverse proxies keep an idle connection open (Caddy: 2 minutes). Otherwise a proxy could send a request
 * on a connection that the server is closing.
 */
const KEPT_ALIVE_MS = 125 * SECOND;
/** The timeout of a connection on which no data is sent. Event streams send something more often than that. */
const SILENT_MS = 2 * MINUTE;

const PREFIX = '/v1';
/** The paths under which a server with a simulated market offers simulated exchange accounts and wallet nodes. */
const PLAYED = { accounts: PREFIX + ACCOUNTS_PATH, nodes: PREFIX + NODES_PATH };

function liveTrades(db: Database): FastifyPluginAsync {
  return async (api) => {
    const trades = new FuturesTradeRecorder(db, createJsonFetcher(fetchTrustedAddress));
    api.addHook('onReady', async () => trades.start());
    api.addHook('onClose', () => trades.stop());
    await api.register(bigTradeRoutes(trades));
  };
}

/**
 * Opens the database and checks its file. A backup that was restored beside another database's journal is damaged, and
 * each write would damage it more.
 */
function openSound(file: string, letGo: () => void): Database {
  const damaged = (fault = ''): StartupError =>
    new StartupError(`${file} is damaged${fault}. docs/server.md tells how to put a backup back`);
  let db: Database | undefined;
  try {
    db = openDatabase(file);
    const fault = db.pragma('quick_check(1)', { simple: true });
    if (fault === 'ok') return db;
    throw damaged(`: ${String(fault)}`);
  } catch (error) {
    db?.close();
    letGo();
    const { code = '' } = error as { code?: string };
    throw ['SQLITE_CORRUPT', 'SQLITE_NOTADB'].includes(code) ? damaged() : error;
  }
}

/** Creates the whole server without starting to listen. */
export async function createServer(
  settings: Settings,
  market: FetchSource = settings.simulated ? createSimulatedMarket() : fetchListedHost,
): Promise<FastifyInstance> {
  const file = getDatabasePath(settings);
  const letGo = lockDatabase(file);
  const db = openSound(file, letGo);
  const end = (): void => {
    db.close();
    letGo();
  };
  try {
    return await serverOver(db, end, settings, market);
  } catch (error) {
    end();
    throw error;
  }
}

/** Builds the server on an open database. `closeDatabase` is called when the server closes. */
async function serverOver(
  db: Database,
  end: () => void,
  settings: Settings,
  market: FetchSource,
): Promise<FastifyInstance> {
  const isProxy = createTrustedProxyCheck(settings.trustProxy);
  const connections = new ConnectionMemoryLimiter((request) => addressOf(request, isProxy), isProxy);
  const server = Fastify({
    bodyLimit: LARGE_BODY_BYTES,
    trustProxy: settings.trustProxy ? isProxy : false,
    clientErrorHandler: refuseMalformedRequest,
    serverFactory(answer) {
      const http = connections.serve(limitRequestFields(answer));
      http.maxHeadersCount = MAX_REQUEST_FIELDS + 1;
      http.requestTimeout = 0;
      http.keepAliveTimeout = KEPT_ALIVE_MS;
      return http.setTimeout(SILENT_MS);
    },
  });
  // All requests to a data source share one throttle, because the source sees a single address.
  const unhurried = settings.unlimited ? undefined : new SourceThrottle();
  const source = withCircuitBreaker(connections.trackFetches(market), { unhurried });
  const exchanges = settings.simulated
    ? simulatedLiquidationFeeds
    : {
        source: withCircuitBreaker(connections.trackFetches(fetchTrustedAddress), { patienceMs: MINUTE, unhurried }),
        connect: connectPublicSocket,
      };
  // Hooks run in reverse order on closing, so the database closes after everything that still writes to it.
  server.addHook('onClose', async () => end());
  const office = createAccountServices(db, settings);
  if (settings.simulated) addSampleContent(office);
  queueRequestsFairly(server);
  warnOfUntrustedProxy(server);
  allowCrossOrigin(server, PREFIX);
  addErrorHandlers(server);
  sendNoBodyToHead(server);
  connections.trackResponses(server);
  compressResponses(server);
  disableProxyBuffering(server);
  requireContentLength(server);
  limitJsonComplexity(server);
  queueWritesFairly(server);
  trackWaitingClients(server);

  await server.register(
    async (api) => {
      const service = conditions(settings.dataDir, office.people);
      api.addHook('onRequest', service.guard);
      limitWrites(api, office);
      limitDailyStorage(api, office);
      limitLargeBodies(api, office);
      await api.register(service.routes);

      const averages = createMarketData(source, settings);
      api.addHook('onReady', async () => void averages.loadFeatures());
      const played = settings.simulated ? PLAYED : {};
      await api.register(health(averages, { ...getAccountFeatures(office), ...COMMUNITY_FEATURES, ...played }));
      await api.register(accountRoutes(office));
      await api.register(apiLinks(office));
      if (settings.simulated) await api.register(simulatedAccountRoutes()).register(simulatedNodeRoutes);
      await api.register(alerts(office, source));
      const tickets = new SupportTickets(office);
      await api.register(support(office, tickets));
      await api.register(community(office, tickets));
      await api.register(library(office));
      await api.register(media(new MediaStore(office)));
      await api.register(async (shared) => {
        await limitRequestRate(shared, settings);
        await shared.register(relayRoutes(source, settings));
        await shared.register(averages.routes);
        await shared.register(marketDocumentRoutes(db, exchanges.source));
        await shared.register(bankRateRoutes(db, exchanges.source));
        await shared.register(liquidations(new LiquidationRecorder(new LiquidationStore(db), exchanges)));
        await shared.register(settings.simulated ? bigTradeRoutes(simulatedBigTrades) : liveTrades(db));
      });
    },
    { prefix: PREFIX },
  );

  if (settings.pageDir) await server.register(page(settings.pageDir, settings));
  return server;
}
