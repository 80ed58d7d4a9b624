/**
 * Puts the server together: the hooks that every request passes, and the routes of all folders. Rules for a new route:
 *
 * - Its body and query have a schema (`requests/kit/`). It refuses a request by throwing an `HttpError`; the user's
 * text for the error code is in `src/account/client/error-text.ts`.
 * - `createAccountServices` provides what routes share. `auth.requireSignedIn` returns the user who sent the request.
 * - A body above 256 KB needs a `bodyLimit`, and is accepted only from signed-in users unless the route is
 * `largeFromAnybody`. The size of stored data counts towards a daily limit. If new data replaces old data, the route's
 * `replaces` returns the size to subtract.
 * - The server has one thread. Data that many clients need is loaded once (`async-cache.ts`), and long work is done in
 * steps (`database/event-loop-yielder.ts`).
 * - A handler checks and writes without an `await` in between. Otherwise two requests could both use the same one-time
 * code.
 * - Work that continues for other clients runs in `runEvenIfClientDisconnects`. Such work must not depend on unchecked
 * input of a single client.
 */
import addressOf from '@fastify/proxy-addr';
import Fastify, { type FastifyInstance, type FastifyPluginAsync } from 'fastify';
import { MINUTE, SECOND } from '../src/foundation/time/durations';
import { getSupportedAccountFeatures, accountRoutes } from './accounts';
import { limitDailyStoragePerClient } from './accounts/daily-storage-limit';
import { createAccountServices } from './accounts/services';
import { alertRoutes } from './alerts';
import { exchangeKeyReportRoutes } from './exchange-key-reports';
import { bigTradeRoutes } from './big-trades';
import { BigFuturesTradeRecorder } from './big-trades/big-futures-trade-recorder';
import { removeBodyFromHeadResponses } from './requests/responses/head-requests';
import { queueRequestsFairly } from './requests/load-control/request-queue';
import { limitJsonComplexity } from './requests/responses/json-complexity';
import { limitLargeRequestBodies, LARGE_BODY_BYTES } from './requests/load-control/large-bodies';
import { ClientMemoryLimiter } from './requests/load-control/connection-memory';
import { MAX_HEADERS_OR_PARAMETERS, limitHeaderAndQueryParameterCount } from './requests/responses/field-limit';
import { createTrustedProxyCheck, addUntrustedProxyWarning } from './requests/responses/trusted-proxies';
import { requireContentLength } from './requests/responses/content-length';
import { disableProxyBuffering } from './requests/responses/proxy-buffering';
import { refuseMalformedRequest } from './requests/responses/malformed-requests';
import { runRequestsAsServerTasks } from './requests/load-control/server-task';
import { limitRequestRate } from './requests/load-control/request-rate';
import { limitWriteRequests, queueWriteRequestsFairly } from './requests/load-control/write-limits';
import { communityRoutes, COMMUNITY_FEATURES } from './community';
import { createFeatureAndMaintenanceApi } from './conditions';
import { allowCrossOriginRequests } from './requests/responses/cors';
import { type Database, openDatabase } from './database';
import { marketDatasetRoutes } from './datasets';
import { exchangerQuoteRoutes } from './exchangers';
import { addErrorHandlers } from './requests/responses/error-handlers';
import { healthRoutes } from './health';
import { libraryRoutes } from './library';
import { liquidationRoutes } from './liquidations';
import { LiquidationStore } from './liquidations/record/liquidation-store';
import { LiquidationRecorder } from './liquidations/liquidation-recorder';
import { createPriceAndCandleApi } from './market';
import { createJsonFetcher } from './market/json-fetcher';
import { mediaDownloadRoutes } from './media';
import { MediaStore } from './media/media-store';
import { withCircuitBreaker } from './data-sources/circuit-breaker';
import { fetchKnownDataSource, fetchTrustedUrl } from './data-sources/index';
import type { DataSourceFetcher } from './data-sources/source';
import { DataSourceThrottle } from './data-sources/source-throttle';
import { appPageRoutes } from './page';
import { relayRoutes } from './relay';
import { getDatabasePath, type Settings } from './settings';
import { simulatedLiquidationFeeds, createSimulatedMarket } from './simulated';
import { ACCOUNTS_PATH, simulatedAccountRoutes } from './simulated/accounts';
import { simulatedBigTrades } from './simulated/futures/big-trades';
import { NODES_PATH, simulatedNodeRoutes } from './simulated/nodes';
import { addSampleContent } from './simulated/samples';
import { supportRoutes } from './support';
import { SupportTicketOutbox } from './support/support-tickets';
import { connectPublicSocket } from './data-sources/web-socket';
import { lockDatabase } from './database/lock';
import { compressJsonResponses } from './requests/responses/compress';
import { StartupError } from './startup-errors';

/**
 * How long the server keeps an idle connection open. This must be longer than reverse proxies do (Caddy: 2 minutes).
 * Otherwise a proxy could send a request on a connection that the server is closing.
 */
const KEEP_ALIVE_TIMEOUT_MS = 125 * SECOND;
/**
 * How long a connection may neither send nor receive data while a request is being processed. Event streams send
 * something more often than that.
 */
const IDLE_TIMEOUT_MS = 2 * MINUTE;

const API_PREFIX = '/v1';
/** The paths under which a server with a simulated market offers simulated exchange accounts and wallet nodes. */
const SIMULATED_PATHS = { accounts: API_PREFIX + ACCOUNTS_PATH, nodes: API_PREFIX + NODES_PATH };

function liveBigTradeRoutes(db: Database): FastifyPluginAsync {
  return async (api) => {
    const trades = new BigFuturesTradeRecorder(db, createJsonFetcher(fetchTrustedUrl));
    api.addHook('onReady', async () => trades.start());
    api.addHook('onClose', () => trades.stop());
    await api.register(bigTradeRoutes(trades));
  };
}

/**
 * Opens the database. Throws a `StartupError` if its file is damaged, for example because a backup was restored beside
 * the journal of another database. The server must not start then, because each write would damage the file more.
 */
function openUndamagedDatabase(file: string, releaseLock: () => void): Database {
  const createDamagedError = (fault = ''): StartupError =>
    new StartupError(`${file} is damaged${fault}. docs/server.md tells how to put a backup back`);
  let db: Database | undefined;
  try {
    db = openDatabase(file);
    const fault = db.pragma('quick_check(1)', { simple: true });
    if (fault === 'ok') return db;
    throw createDamagedError(`: ${String(fault)}`);
  } catch (error) {
    db?.close();
    releaseLock();
    const { code = '' } = error as { code?: string };
    throw ['SQLITE_CORRUPT', 'SQLITE_NOTADB'].includes(code) ? createDamagedError() : error;
  }
}

/** Creates the whole server without starting to listen. */
export async function createServer(
  settings: Settings,
  fetchMarketSource: DataSourceFetcher = settings.simulated ? createSimulatedMarket() : fetchKnownDataSource,
): Promise<FastifyInstance> {
  const file = getDatabasePath(settings);
  const releaseLock = lockDatabase(file);
  const db = openUndamagedDatabase(file, releaseLock);
  const closeDatabase = (): void => {
    db.close();
    releaseLock();
  };
  try {
    return await buildServer(db, closeDatabase, settings, fetchMarketSource);
  } catch (error) {
    closeDatabase();
    throw error;
  }
}

/** Builds the server on an open database. `closeDatabase` is called when the server closes. */
async function buildServer(
  db: Database,
  closeDatabase: () => void,
  settings: Settings,
  fetchMarketSource: DataSourceFetcher,
): Promise<FastifyInstance> {
  const isProxy = createTrustedProxyCheck(settings.trustProxy);
  const connections = new ClientMemoryLimiter((request) => addressOf(request, isProxy), isProxy);
  const server = Fastify({
    bodyLimit: LARGE_BODY_BYTES,
    trustProxy: settings.trustProxy ? isProxy : false,
    clientErrorHandler: refuseMalformedRequest,
    serverFactory(listener) {
      const http = connections.createHttpServer(limitHeaderAndQueryParameterCount(listener));
      http.maxHeadersCount = MAX_HEADERS_OR_PARAMETERS + 1;
      http.requestTimeout = 0;
      http.keepAliveTimeout = KEEP_ALIVE_TIMEOUT_MS;
      return http.setTimeout(IDLE_TIMEOUT_MS);
    },
  });
  // All requests to a data source share one throttle, because the source sees a single address.
  const throttle = settings.unlimited ? undefined : new DataSourceThrottle();
  const source = withCircuitBreaker(connections.trackFetches(fetchMarketSource), { throttle });
  const publicSources = settings.simulated
    ? simulatedLiquidationFeeds
    : {
        source: withCircuitBreaker(connections.trackFetches(fetchTrustedUrl), {
          timeoutMs: MINUTE,
          throttle,
        }),
        connect: connectPublicSocket,
      };
  // Hooks run in reverse order on closing, so the database closes after everything that still writes to it.
  server.addHook('onClose', async () => closeDatabase());
  const services = createAccountServices(db, settings);
  if (settings.simulated) addSampleContent(services);
  queueRequestsFairly(server);
  addUntrustedProxyWarning(server);
  allowCrossOriginRequests(server, API_PREFIX);
  addErrorHandlers(server);
  removeBodyFromHeadResponses(server);
  connections.trackResponses(server);
  compressJsonResponses(server);
  disableProxyBuffering(server);
  requireContentLength(server);
  limitJsonComplexity(server);
  queueWriteRequestsFairly(server);
  runRequestsAsServerTasks(server);

  await server.register(
    async (api) => {
      const featureAccess = createFeatureAndMaintenanceApi(settings.dataDir, services.auth);
      api.addHook('onRequest', featureAccess.guard);
      limitWriteRequests(api, services);
      limitDailyStoragePerClient(api, services);
      limitLargeRequestBodies(api, services);
      await api.register(featureAccess.routes);

      const marketData = createPriceAndCandleApi(source, settings);
      api.addHook('onReady', async () => void marketData.loadFeatures());
      const simulatedPaths = settings.simulated ? SIMULATED_PATHS : {};
      await api.register(
        healthRoutes(marketData, {
          ...getSupportedAccountFeatures(services),
          ...COMMUNITY_FEATURES,
          ...simulatedPaths,
        }),
      );
      await api.register(accountRoutes(services));
      await api.register(exchangeKeyReportRoutes(services));
      if (settings.simulated) await api.register(simulatedAccountRoutes()).register(simulatedNodeRoutes);
      await api.register(alertRoutes(services, source));
      const tickets = new SupportTicketOutbox(services);
      await api.register(supportRoutes(services, tickets));
      await api.register(communityRoutes(services, tickets));
      await api.register(libraryRoutes(services));
      await api.register(mediaDownloadRoutes(new MediaStore(services)));
      await api.register(async (shared) => {
        await limitRequestRate(shared, settings);
        await shared.register(relayRoutes(source, settings));
        await shared.register(marketData.routes);
        await shared.register(marketDatasetRoutes(db, publicSources.source));
        await shared.register(exchangerQuoteRoutes(db, publicSources.source));
        await shared.register(liquidationRoutes(new LiquidationRecorder(new LiquidationStore(db), publicSources)));
        await shared.register(settings.simulated ? bigTradeRoutes(simulatedBigTrades) : liveBigTradeRoutes(db));
      });
    },
    { prefix: API_PREFIX },
  );

  if (settings.pageDir) await server.register(appPageRoutes(settings.pageDir, settings));
  return server;
}
