import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import type { FastifyRequest } from 'fastify';
import { Type } from 'typebox';
import { isListedUrl } from './outside/index';
import { SharePriceCache } from './market/share-prices';
import { ClientQuotas } from './outside/client-quotas';
import { sourceBusyError } from './outside/source-throttle';
import { clientAddressOf } from './requests/kit/client-info';
import { withQuerySchema } from './requests/kit/query';
import { HttpError, errorBody } from './requests/kit/http-error';
import { ConcurrencyLimiter } from './requests/waiting/concurrency-limiter';
import { AsyncCache } from './async-cache';
import type { Settings } from './settings';
import { isSimulated } from './simulated';
import { HOSTS } from '../src/foundation/network/hosts';
import { MINUTE } from '../src/foundation/time/durations';
import { LIST } from '../src/market/exchanges/exchanges';
import { waitAtMost, withTimeout } from '../src/foundation/time/waiting';
import type { FetchSource, SourceResponse, SourceRequest } from './outside/source';

const STORE_MS = 2500;
const STORE_BYTES = 32 * 1024 * 1024;
/** Candles of Yahoo Finance are cached longer, because all open apps request the same ones, especially at midnight. */
const CANDLES_MS = MINUTE;
const CANDLES_BYTES = STORE_BYTES / 4;
/**
 * Limits the requests to each host that run at the same time, in total and per client. An exchange sees a single
 * address and would block it, which also stops the server's own requests.
 */
const OF_ONE_HOST = { atOnce: 12, ofOne: 4, waiting: 100 };
/** The hosts that the server itself needs for average prices and share prices. */
const GATHERED = new Set<string>([...LIST.map(([ex]) => HOSTS[ex]), HOSTS.tvScan]);
/**
 * The part of these hosts' rate limits that clients may use together, and the part of the rest that a single client may
 * use.
 */
const PART = 0.3;
const OF_ONE = 1 / 4;
/**
 * Clients wait at least 8 seconds. Without a response until then they would take the whole server for unreachable, not
 * only the data source.
 */
const PATIENCE_MS = 7500;
/**
 * The part of this time that a request may wait for its turn. After that the client gets the error "busy", so that it
 * doesn't take the data source for unreachable.
 */
const IN_LINE_MS = 5000;

/**
 * Whether the URL requests candles of Yahoo Finance. Candles of one and five minutes are excluded, because pages show
 * them as they change.
 */
function areCandles(url: string): boolean {
  return url.startsWith(`https://${HOSTS.yahoo}/`) && /[?&]period1=/.test(url) && !/[?&]interval=[15]m/.test(url);
}

const FORWARDED = new Set(['accept', 'accept-language', 'content-type', 'origin', 'referer', 'soapaction']);

/**
 * The app treats these statuses as a failure of the relay itself. If a data source returns one, the relay returns 502
 * and puts the original status into the body.
 */
const NOT_PASSED_ON = new Set([404, 405, 429, 502, 503, 504]);

/**
 * Returns the headers that the client wants to send to the data source; null when they can't be parsed. No other header
 * of the client is forwarded.
 */
function headersFor(request: FastifyRequest): Record<string, string> | null {
  const text = request.headers['x-relay-headers'];
  if (text === undefined) return {};
  try {
    const entries = Object.entries(JSON.parse(String(text)) as Record<string, unknown>);
    return Object.fromEntries(
      entries.flatMap(([name, value]) =>
        FORWARDED.has(name.toLowerCase()) && typeof value === 'string' && /^[\t\x20-\x7e]*$/.test(value)
          ? [[name.toLowerCase(), value]]
          : [],
      ),
    );
  } catch {
    return null;
  }
}

const QUERY = { u: Type.Optional(Type.String()), fresh: Type.Optional(Type.String()) };

/**
 * The relay: it sends a request to a data source for a device that can't reach that source, and returns the response
 * unchanged.
 */
export function relayRoutes(
  source: FetchSource,
  { simulated = false, unlimited = false }: Partial<Settings> = {},
  { patienceMs = PATIENCE_MS } = {},
): FastifyPluginAsyncTypebox {
  return async (api) => {
    const cacheOptions = {
      good: ({ status }: SourceResponse) => status === 200,
      weight: ({ body }: SourceResponse) => body.length,
    };
    const responses = new AsyncCache(STORE_MS, STORE_BYTES, cacheOptions);
    const candles = new AsyncCache(CANDLES_MS, CANDLES_BYTES, cacheOptions);
    const isAllowed = simulated ? isSimulated : isListedUrl;
    const limiters = new Map<string, ConcurrencyLimiter>();
    const quotas = new ClientQuotas(({ host }) => (unlimited ? Infinity : GATHERED.has(host) ? PART : 1), OF_ONE);
    const sharePrices = new SharePriceCache(source);
    const fetchFromSource = async (outgoing: SourceRequest): Promise<SourceResponse> => {
      const target = new URL(outgoing.url);
      quotas.refuse(target);
      const limiter = limiters.get(target.host) ?? new ConcurrencyLimiter(OF_ONE_HOST);
      limiters.set(target.host, limiter);
      const queuedAt = Date.now();
      let hasStarted = false;
      const answer = limiter.take(async () => {
        hasStarted = true;
        // The client may have used up its quota with other requests while this one was waiting.
        quotas.refuse(target);
        quotas.count(target);
        return source({ ...outgoing, waitMs: IN_LINE_MS - (Date.now() - queuedAt) });
      });
      await waitAtMost(IN_LINE_MS, answer);
      if (!hasStarted) throw sourceBusyError();
      return answer;
    };
    api.removeAllContentTypeParsers();
    api.addContentTypeParser('*', { parseAs: 'string' }, async (_request: FastifyRequest, body: string) => body);

    api.route({
      ...withQuerySchema(QUERY),
      method: ['GET', 'POST'],
      url: '/relay',
      exposeHeadRoute: false,
      config: { onlyAsks: true },
      handler: async (request, reply) => {
        const { u: url, fresh } = request.query;
        const headers = headersFor(request);
        if (!url || !isAllowed(url)) {
          return reply.code(400).send(errorBody('bad_address', 'The relay does not serve this address'));
        }
        if (!headers) return reply.code(400).send(errorBody('bad_request', 'X-Relay-Headers is not a JSON record'));

        const requestBody = String(request.body ?? '');
        const pendingAnswer =
          request.method === 'POST'
            ? (sharePrices.answer(url, requestBody, clientAddressOf(request.ip)) ??
              fetchFromSource({ method: 'POST', url, headers, body: requestBody }))
            : (areCandles(url) ? candles : responses).get(
                JSON.stringify([url, headers]),
                () => fetchFromSource({ method: 'GET', url, headers }),
                fresh ? 0 : undefined,
              );
        const answer = await withTimeout(pendingAnswer, patienceMs).catch((error: unknown) => {
          if (error instanceof HttpError) throw error;
          return null;
        });
        if (!answer) return reply.code(502).send(errorBody('source', 'The source did not answer'));
        const { status, type, body } = answer;
        if (NOT_PASSED_ON.has(status)) {
          return reply.code(502).send(errorBody('source', `The source answered ${status}`, { status }));
        }
        // The sandbox prevents scripts in a relayed page or image from running with the rights of the app.
        return reply.code(status).headers({ 'Content-Type': type, 'Content-Security-Policy': 'sandbox' }).send(body);
      },
    });
  };
}
