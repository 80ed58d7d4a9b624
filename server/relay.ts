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
/** Of Yahoo Finance whoever opens the app asks for the same candles, and at midnight all who have it open. */
const CANDLES_MS = MINUTE;
const CANDLES_BYTES = STORE_BYTES / 4;
/** An exchange sees one address, this server's, and shuts it out when it asks too much: the server's own market too. */
const OF_ONE_HOST = { atOnce: 12, ofOne: 4, waiting: 100 };
/** What the server itself asks for the averages and the prices of shares, on which all pages live. */
const GATHERED = new Set<string>([...LIST.map(([ex]) => HOSTS[ex]), HOSTS.tvScan]);
/** Of what these bear; the other sources are asked here alone. And of what is left, for one guest. */
const PART = 0.3;
const OF_ONE = 1 / 4;
/** Clients wait 8 seconds and more. Left without an answer they would take this whole server for dead, not the source. */
const PATIENCE_MS = 7500;
/** Of this. Who then still waits for his turn hears so, and doesn't take the source for silent. */
const IN_LINE_MS = 5000;

/** Those of single minutes are watched as they move. */
function areCandles(url: string): boolean {
  return url.startsWith(`https://${HOSTS.yahoo}/`) && /[?&]period1=/.test(url) && !/[?&]interval=[15]m/.test(url);
}

const FORWARDED = new Set(['accept', 'accept-language', 'content-type', 'origin', 'referer', 'soapaction']);

/** The client reads these as the relay's own failure, so a source's are told in the body instead. */
const NOT_PASSED_ON = new Set([404, 405, 429, 502, 503, 504]);

/** What the client wants the source to see, and nothing else of the client's. */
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

/** Asks a source of the market for a device that can't, and hands on its answer unchanged. */
export function relayRoutes(
  source: FetchSource,
  { simulated = false, unlimited = false }: Partial<Settings> = {},
  { patienceMs = PATIENCE_MS } = {},
): FastifyPluginAsyncTypebox {
  return async (api) => {
    const worth = {
      good: ({ status }: SourceResponse) => status === 200,
      weight: ({ body }: SourceResponse) => body.length,
    };
    const recent = new AsyncCache(STORE_MS, STORE_BYTES, worth);
    const candles = new AsyncCache(CANDLES_MS, CANDLES_BYTES, worth);
    const serves = simulated ? isSimulated : isListedUrl;
    const turns = new Map<string, ConcurrencyLimiter>();
    const shares = new ClientQuotas(({ host }) => (unlimited ? Infinity : GATHERED.has(host) ? PART : 1), OF_ONE);
    const prices = new SharePriceCache(source);
    const ask = async (outgoing: SourceRequest): Promise<SourceResponse> => {
      const target = new URL(outgoing.url);
      shares.refuse(target);
      const line = turns.get(target.host) ?? new ConcurrencyLimiter(OF_ONE_HOST);
      turns.set(target.host, line);
      const since = Date.now();
      let isAsked = false;
      const answer = line.take(async () => {
        isAsked = true;
        // Others of this guest's may have been asked while it stood in line.
        shares.refuse(target);
        shares.count(target);
        return source({ ...outgoing, waitMs: IN_LINE_MS - (Date.now() - since) });
      });
      await waitAtMost(IN_LINE_MS, answer);
      if (!isAsked) throw sourceBusyError();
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
        if (!url || !serves(url)) {
          return reply.code(400).send(errorBody('bad_address', 'The relay does not serve this address'));
        }
        if (!headers) return reply.code(400).send(errorBody('bad_request', 'X-Relay-Headers is not a JSON record'));

        const question = String(request.body ?? '');
        const asking =
          request.method === 'POST'
            ? (prices.answer(url, question, clientAddressOf(request.ip)) ??
              ask({ method: 'POST', url, headers, body: question }))
            : (areCandles(url) ? candles : recent).get(
                JSON.stringify([url, headers]),
                () => ask({ method: 'GET', url, headers }),
                fresh ? 0 : undefined,
              );
        const answer = await withTimeout(asking, patienceMs).catch((error: unknown) => {
          if (error instanceof HttpError) throw error;
          return null;
        });
        if (!answer) return reply.code(502).send(errorBody('source', 'The source did not answer'));
        const { status, type, body } = answer;
        if (NOT_PASSED_ON.has(status)) {
          return reply.code(502).send(errorBody('source', `The source answered ${status}`, { status }));
        }
        // A relayed page or drawing must not run as one of ours.
        return reply.code(status).headers({ 'Content-Type': type, 'Content-Security-Policy': 'sandbox' }).send(body);
      },
    });
  };
}
