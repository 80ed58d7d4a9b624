/**
 * An HTTP proxy that forwards the app's requests to outside data sources, because a web page can't reach many of them
 * directly.
 */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import type { FastifyRequest } from 'fastify';
import { Type } from 'typebox';
import { isKnownDataSourceUrl } from './data-sources/index';
import { StockPriceCache } from './market/stock-price-cache';
import { DataSourceQuotas } from './data-sources/data-source-quotas';
import { createDataSourceBusyError } from './data-sources/source-throttle';
import { getClientNetwork } from './requests/kit/client-info';
import { createQueryValidationOptions } from './requests/kit/query';
import { HttpError, createErrorBody } from './requests/kit/http-error';
import { ConcurrencyLimiter } from './requests/load-control/concurrency-limiter';
import { AsyncCache } from './async-cache';
import type { Settings } from './settings';
import { isSimulatedUrl } from './simulated';
import { DATA_SOURCE_HOSTS } from '../src/foundation/network/hosts';
import { MINUTE } from '../src/foundation/time/durations';
import { EXCHANGE_LIST } from '../src/market/exchanges/exchanges';
import { waitAtMost, withTimeout } from '../src/foundation/time/waiting';
import type { DataSourceFetcher, DataSourceResponse, DataSourceRequest } from './data-sources/source';

const RESPONSE_CACHE_MS = 2500;
const RESPONSE_CACHE_BYTES = 32 * 1024 * 1024;
/**
 * How long candles of Yahoo Finance are cached. This is longer than for other responses, because all open apps request
 * the same candles, especially at midnight.
 */
const CANDLE_CACHE_MS = MINUTE;
const CANDLE_CACHE_BYTES = RESPONSE_CACHE_BYTES / 4;
/**
 * Limits the requests to each host that run at the same time, in total and per client. An exchange receives all of them
 * from the server's address. If there were too many, it would block this address, and with it the server's own
 * requests.
 */
const CONCURRENCY_PER_HOST = { maxRunning: 12, maxRunningPerClient: 4, maxWaitingPerClient: 100 };
/** The hosts from which the server itself requests the prices of coins and shares. */
const HOSTS_THE_SERVER_NEEDS = new Set<string>([
  ...EXCHANGE_LIST.map(([ex]) => DATA_SOURCE_HOSTS[ex]),
  DATA_SOURCE_HOSTS.tvScan,
]);
/** The part of the rate limits of `HOSTS_THE_SERVER_NEEDS` that all clients together may use. */
const CLIENTS_SHARE = 0.3;
/** The part of a data source's remaining quota that a single client may use. */
const SHARE_PER_CLIENT = 1 / 4;
/**
 * How long the relay waits for a data source. This is a little shorter than clients normally wait for the relay.
 * Otherwise they would take the whole server for unreachable, and not only the data source.
 */
const RESPONSE_TIMEOUT_MS = 7500;
/**
 * How long a request may wait for its turn. After that the client gets the error "busy", so that it doesn't take the
 * data source for unreachable.
 */
const QUEUE_TIMEOUT_MS = 5000;

/**
 * Whether the response can be cached for `CANDLE_CACHE_MS`, because the URL requests candles of Yahoo Finance. Candles
 * of one and five minutes can't, because pages show them as they change.
 */
function isCandleRequest(url: string): boolean {
  return (
    url.startsWith(`https://${DATA_SOURCE_HOSTS.yahoo}/`) && /[?&]period1=/.test(url) && !/[?&]interval=[15]m/.test(url)
  );
}

const FORWARDED_HEADERS = new Set(['accept', 'accept-language', 'content-type', 'origin', 'referer', 'soapaction']);

/**
 * Statuses that the app takes for a failure of the relay itself. If a data source returns one of them, the relay
 * responds with 502 and an error that names the data source's status.
 */
const RELAY_FAILURE_STATUSES = new Set([404, 405, 429, 502, 503, 504]);

/**
 * Returns the headers for the data source: those in the client's header `X-Relay-Headers` that are allowed. Returns
 * null if that header isn't valid JSON. No other header of the client is forwarded.
 */
function parseRelayHeaders(request: FastifyRequest): Record<string, string> | null {
  const text = request.headers['x-relay-headers'];
  if (text === undefined) return {};
  try {
    const entries = Object.entries(JSON.parse(String(text)) as Record<string, unknown>);
    return Object.fromEntries(
      entries.flatMap(([name, value]) =>
        FORWARDED_HEADERS.has(name.toLowerCase()) && typeof value === 'string' && /^[\t\x20-\x7e]*$/.test(value)
          ? [[name.toLowerCase(), value]]
          : [],
      ),
    );
  } catch {
    return null;
  }
}

const QUERY_FIELDS = { u: Type.Optional(Type.String()), fresh: Type.Optional(Type.String()) };

/**
 * The relay: it sends a client's request to a data source and returns the response, because a web page can't reach many
 * data sources directly. Successful responses to GET requests are cached for a short time.
 */
export function relayRoutes(
  source: DataSourceFetcher,
  { simulated = false, unlimited = false }: Partial<Settings> = {},
  { timeoutMs = RESPONSE_TIMEOUT_MS } = {},
): FastifyPluginAsyncTypebox {
  return async (api) => {
    const cacheOptions = {
      isCacheable: ({ status }: DataSourceResponse) => status === 200,
      weight: ({ body }: DataSourceResponse) => body.length,
    };
    const responses = new AsyncCache(RESPONSE_CACHE_MS, RESPONSE_CACHE_BYTES, cacheOptions);
    const candles = new AsyncCache(CANDLE_CACHE_MS, CANDLE_CACHE_BYTES, cacheOptions);
    const isAllowed = simulated ? isSimulatedUrl : isKnownDataSourceUrl;
    const limiters = new Map<string, ConcurrencyLimiter>();
    const quotas = new DataSourceQuotas(
      ({ host }) => (unlimited ? Infinity : HOSTS_THE_SERVER_NEEDS.has(host) ? CLIENTS_SHARE : 1),
      SHARE_PER_CLIENT,
    );
    const stockPrices = new StockPriceCache(source);
    const fetchFromSource = async (outgoing: DataSourceRequest): Promise<DataSourceResponse> => {
      const target = new URL(outgoing.url);
      quotas.check(target);
      const limiter = limiters.get(target.host) ?? new ConcurrencyLimiter(CONCURRENCY_PER_HOST);
      limiters.set(target.host, limiter);
      const queuedAt = Date.now();
      let hasStarted = false;
      const answer = limiter.run(async () => {
        hasStarted = true;
        // The client may have used up its quota with other requests while this one was waiting.
        quotas.check(target);
        quotas.addUsage(target);
        return source({ ...outgoing, waitMs: QUEUE_TIMEOUT_MS - (Date.now() - queuedAt) });
      });
      await waitAtMost(QUEUE_TIMEOUT_MS, answer);
      if (!hasStarted) throw createDataSourceBusyError();
      return answer;
    };
    api.removeAllContentTypeParsers();
    api.addContentTypeParser('*', { parseAs: 'string' }, async (_request: FastifyRequest, body: string) => body);

    api.route({
      ...createQueryValidationOptions(QUERY_FIELDS),
      method: ['GET', 'POST'],
      url: '/relay',
      exposeHeadRoute: false,
      config: { onlyAsks: true },
      handler: async (request, reply) => {
        const { u: url, fresh } = request.query;
        const headers = parseRelayHeaders(request);
        if (!url || !isAllowed(url)) {
          return reply.code(400).send(createErrorBody('bad_address', 'The relay does not serve this address'));
        }
        if (!headers)
          return reply.code(400).send(createErrorBody('bad_request', 'X-Relay-Headers is not a JSON record'));

        const requestBody = String(request.body ?? '');
        const pendingAnswer =
          request.method === 'POST'
            ? (stockPrices.respond(url, requestBody, getClientNetwork(request.ip)) ??
              fetchFromSource({ method: 'POST', url, headers, body: requestBody }))
            : (isCandleRequest(url) ? candles : responses).get(
                JSON.stringify([url, headers]),
                () => fetchFromSource({ method: 'GET', url, headers }),
                fresh ? 0 : undefined,
              );
        const answer = await withTimeout(pendingAnswer, timeoutMs).catch((error: unknown) => {
          if (error instanceof HttpError) throw error;
          return null;
        });
        if (!answer) return reply.code(502).send(createErrorBody('source', 'The source did not answer'));
        const { status, type, body } = answer;
        if (RELAY_FAILURE_STATUSES.has(status)) {
          return reply.code(502).send(createErrorBody('source', `The source answered ${status}`, { status }));
        }
        // The sandbox prevents scripts in a relayed page or image from running with the rights of the app.
        return reply.code(status).headers({ 'Content-Type': type, 'Content-Security-Policy': 'sandbox' }).send(body);
      },
    });
  };
}
