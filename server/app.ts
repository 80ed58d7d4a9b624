import addressOf from '@fastify/proxy-addr';
import Fastify, { type FastifyInstance, type FastifyPluginAsync } from 'fastify';
import { MINUTE, SECOND } from '../src/foundation/time/durations';
import { accountFeatures, accountPaths } from './accounts';
import { limitGrowth } from './accounts/growth';
import { createAccountServices } from './accounts/services';
import { alerts } from './alerts';
import { apiLinks } from './api-links';
import { bigTrades } from './big-trades';
import { FuturesTrades } from './big-trades/futures-trades';
import { sendNoBodyToHead } from './requests/answers/heads';
import { queueRequestsFairly } from './requests/waiting/request-queue';
import { readJsonWithCare } from './requests/answers/json';
import { judgeLargeBodies, USUAL_BODY } from './requests/waiting/large-bodies';
import { Connections } from './requests/waiting/connections';
import { MOST_FIELDS, withFewFields } from './requests/answers/fields';
import { proxiesAt, warnOfUntrustedProxy } from './requests/answers/proxies';
import { requireContentLength } from './requests/answers/lengths';
import { disableProxyBuffering } from './requests/answers/long-answers';
import { refuseUnreadable } from './requests/answers/unreadable';
import { trackWaitingClients } from './requests/waiting/work';
import { limitRequestRate } from './requests/waiting/request-rate';
import { limitWrites, queueWritesFairly } from './requests/waiting/writes';
import { community, COMMUNITY_FEATURES } from './community';
import { conditions } from './conditions';
import { allowCrossOrigin } from './requests/answers/cors';
import { type Database, openDatabase } from './database';
import { marketDocuments } from './documents';
import { bankRates } from './exchangers';
import { addErrorHandlers } from './requests/answers/failures';
import { health } from './health';
import { library } from './library';
import { liquidations } from './liquidations';
import { LiquidationRecord } from './liquidations/record/record';
import { Recorder } from './liquidations/recorder';
import { marketData } from './market';
import { askOver } from './market/ask';
import { media } from './media';
import { Files } from './media/files';
import { withCircuitBreaker } from './outside/circuit-breaker';
import { fetchListedHost, fetchTrustedAddress } from './outside/index';
import type { Source } from './outside/source';
import { SourceThrottle } from './outside/source-throttle';
import { page } from './page';
import { relay } from './relay';
import { databaseFile, type Settings } from './settings';
import { simulatedExchanges, simulatedMarket } from './simulated';
import { ACCOUNTS_PATH, accountsPath } from './simulated/accounts';
import { simulatedTrades } from './simulated/futures/big-trades';
import { NODES_PATH, nodesPath } from './simulated/nodes';
import { addSamples } from './simulated/samples';
import { support } from './support';
import { Tickets } from './support/tickets';
import { connectOutside } from './outside/socket';
import { lockDatabase } from './database/lock';
import { compressAnswers } from './requests/answers/compress';
import { StartupError } from './startup-errors';

/** Longer than a proxy in front keeps one, which would else send a request into a line that is being closed: Caddy for 2 minutes. */
const KEPT_ALIVE_MS = 125 * SECOND;
/** For a line on which nothing moves. A stream of events is heard more often. */
const SILENT_MS = 2 * MINUTE;

const PREFIX = '/v1';
/** Where a simulated server plays the exchanges' accounts and the wallets' nodes. */
const PLAYED = { accounts: PREFIX + ACCOUNTS_PATH, nodes: PREFIX + NODES_PATH };

function liveTrades(db: Database): FastifyPluginAsync {
  return async (api) => {
    const trades = new FuturesTrades(db, askOver(fetchTrustedAddress));
    api.addHook('onReady', async () => trades.start());
    api.addHook('onClose', () => trades.stop());
    await api.register(bigTrades(trades));
  };
}

/** A copy that was put back beside the journal of another one is broken, and would break more with each write. */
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

/** The whole server, not listening yet. */
export async function createServer(
  settings: Settings,
  market: Source = settings.simulated ? simulatedMarket() : fetchListedHost,
): Promise<FastifyInstance> {
  const file = databaseFile(settings);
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

/** `end` closes the database. */
async function serverOver(db: Database, end: () => void, settings: Settings, market: Source): Promise<FastifyInstance> {
  const isProxy = proxiesAt(settings.trustProxy);
  const connections = new Connections((request) => addressOf(request, isProxy), isProxy);
  const server = Fastify({
    bodyLimit: USUAL_BODY,
    trustProxy: settings.trustProxy ? isProxy : false,
    clientErrorHandler: refuseUnreadable,
    serverFactory(answer) {
      const http = connections.serve(withFewFields(answer));
      http.maxHeadersCount = MOST_FIELDS + 1;
      http.requestTimeout = 0;
      http.keepAliveTimeout = KEPT_ALIVE_MS;
      return http.setTimeout(SILENT_MS);
    },
  });
  // All that is asked of one source counts there together, whoever asks.
  const unhurried = settings.unlimited ? undefined : new SourceThrottle();
  const source = withCircuitBreaker(connections.countFetched(market), { unhurried });
  const exchanges = settings.simulated
    ? simulatedExchanges
    : {
        source: withCircuitBreaker(connections.countFetched(fetchTrustedAddress), { patienceMs: MINUTE, unhurried }),
        connect: connectOutside,
      };
  // Hooks close in reverse, so this one comes after all that still write.
  server.addHook('onClose', async () => end());
  const office = createAccountServices(db, settings);
  if (settings.simulated) addSamples(office);
  queueRequestsFairly(server);
  warnOfUntrustedProxy(server);
  allowCrossOrigin(server, PREFIX);
  addErrorHandlers(server);
  sendNoBodyToHead(server);
  connections.countAnswers(server);
  compressAnswers(server);
  disableProxyBuffering(server);
  requireContentLength(server);
  readJsonWithCare(server);
  queueWritesFairly(server);
  trackWaitingClients(server);

  await server.register(
    async (api) => {
      const service = conditions(settings.dataDir, office.people);
      api.addHook('onRequest', service.guard);
      limitWrites(api, office);
      limitGrowth(api, office);
      judgeLargeBodies(api, office);
      await api.register(service.routes);

      const averages = marketData(source, settings);
      api.addHook('onReady', async () => void averages.abilities());
      const played = settings.simulated ? PLAYED : {};
      await api.register(health(averages, { ...accountFeatures(office), ...COMMUNITY_FEATURES, ...played }));
      await api.register(accountPaths(office));
      await api.register(apiLinks(office));
      if (settings.simulated) await api.register(accountsPath()).register(nodesPath);
      await api.register(alerts(office, source));
      const tickets = new Tickets(office);
      await api.register(support(office, tickets));
      await api.register(community(office, tickets));
      await api.register(library(office));
      await api.register(media(new Files(office)));
      await api.register(async (shared) => {
        await limitRequestRate(shared, settings);
        await shared.register(relay(source, settings));
        await shared.register(averages.routes);
        await shared.register(marketDocuments(db, exchanges.source));
        await shared.register(bankRates(db, exchanges.source));
        await shared.register(liquidations(new Recorder(new LiquidationRecord(db), exchanges)));
        await shared.register(settings.simulated ? bigTrades(simulatedTrades) : liveTrades(db));
      });
    },
    { prefix: PREFIX },
  );

  if (settings.pageDir) await server.register(page(settings.pageDir, settings));
  return server;
}
