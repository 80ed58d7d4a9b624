/** Compresses long JSON responses. Each time the app opens, it loads about five megabytes of market lists. */
import { pipeline, Readable } from 'node:stream';
import { promisify } from 'node:util';
import { createGzip, gzip } from 'node:zlib';
import type { FastifyInstance } from 'fastify';
import { SECOND } from '../../../src/foundation/time/durations';
import { AsyncCache } from '../../async-cache';
import { ConcurrencyLimiter } from '../load-control/concurrency-limiter';

/** Shorter responses aren't compressed, except streams, whose length isn't known in advance. */
const MIN_BYTES = 1024;
/** The gzip level. This one takes little more time than the fastest level, and its result is a fifth smaller. */
const GZIP_LEVEL = 4;
const CACHE_MS = 10 * SECOND;
/**
 * The maximum size of the cache. When it is exceeded, the oldest entries are removed. The uncompressed texts count too,
 * because they can be a thousand times as long as the compressed ones.
 */
const CACHE_BYTES = 16 * 1024 * 1024;

const gzipAsync = promisify(gzip);

/**
 * Node has four threads for compression, file access and DNS lookups. Compression may use three of them, and at most
 * two for the responses to one client.
 */
const GZIP_CONCURRENCY = { maxRunning: 3, maxRunningPerClient: 2, maxWaitingPerClient: Infinity };

/**
 * Returns a function that compresses a response and caches the result, because many clients get the same lists at the
 * same time.
 * Texts are compared by their content, buffers by identity.
 */
function createCachedCompressor(): (body: string | Buffer) => Promise<Buffer> {
  const cache = new AsyncCache<Buffer, string | Buffer>(CACHE_MS, CACHE_BYTES, {
    weight: (compressed, body) => compressed.length + body.length,
  });
  const limiter = new ConcurrencyLimiter(GZIP_CONCURRENCY);
  return (body) => cache.get(body, () => limiter.run(() => gzipAsync(body, { level: GZIP_LEVEL })));
}

/** Compresses JSON only. Event streams must be sent without delay, and the page's files are already compressed. */
export function compressJsonResponses(server: FastifyInstance): void {
  const compress = createCachedCompressor();
  server.addHook('onSend', async (request, reply, payload) => {
    const isStream = payload instanceof Readable;
    const isLong =
      isStream || ((typeof payload === 'string' || Buffer.isBuffer(payload)) && payload.length >= MIN_BYTES);
    if (!isLong || reply.hasHeader('content-encoding')) return payload;
    if (!String(reply.getHeader('content-type')).startsWith('application/json')) return payload;
    reply.header('Vary', 'Accept-Encoding');
    if (!/\bgzip\b/.test(String(request.headers['accept-encoding']))) return payload;
    reply.header('Content-Encoding', 'gzip').removeHeader('Content-Length');
    // The callback is empty, because `pipeline` itself destroys a stream that fails, which cuts off the response.
    return isStream ? pipeline(payload, createGzip({ level: GZIP_LEVEL }), () => {}) : compress(payload);
  });
}
