import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import type { FastifyRequest } from 'fastify';
import { Type } from 'typebox';
import { isListed } from './outside/index';
import { asked } from './requests/query';
import { said } from './requests/refusal';
import { Recent } from './recent';
import { withTimeLimit } from '../src/foundation/time/waiting';
import type { Source, SourceAnswer } from './outside/source';

const STORE_MS = 2500;
const STORE_SIZE = 200;
/** Clients wait 8 seconds and more. Left without an answer they would take this whole server for dead, not the source. */
const PATIENCE_MS = 7500;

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
export function relay(source: Source, { patienceMs = PATIENCE_MS, serves = isListed } = {}): FastifyPluginAsyncTypebox {
  return async (api) => {
    const recent = new Recent<SourceAnswer>(STORE_MS, STORE_SIZE, ({ status }) => status === 200);
    api.removeAllContentTypeParsers();
    api.addContentTypeParser('*', { parseAs: 'string' }, async (_request: FastifyRequest, body: string) => body);

    api.route({
      ...asked(QUERY),
      method: ['GET', 'POST'],
      url: '/relay',
      exposeHeadRoute: false,
      handler: async (request, reply) => {
        const { u: url, fresh } = request.query;
        const headers = headersFor(request);
        if (!url || !serves(url)) {
          return reply.code(400).send(said('bad_address', 'The relay does not serve this address'));
        }
        if (!headers) return reply.code(400).send(said('bad_request', 'X-Relay-Headers is not a JSON record'));

        const asking =
          request.method === 'POST'
            ? source({ method: 'POST', url, headers, body: String(request.body ?? '') })
            : recent.get(
                JSON.stringify([url, headers]),
                () => source({ method: 'GET', url, headers }),
                fresh ? 0 : undefined,
              );
        const answer = await withTimeLimit(asking, patienceMs).catch(() => null);
        if (!answer) return reply.code(502).send(said('source', 'The source did not answer'));
        const { status, type, body } = answer;
        if (NOT_PASSED_ON.has(status)) {
          return reply.code(502).send(said('source', `The source answered ${status}`, { status }));
        }
        // A relayed page or drawing must not run as one of ours.
        return reply.code(status).headers({ 'Content-Type': type, 'Content-Security-Policy': 'sandbox' }).send(body);
      },
    });
  };
}
