/** Compresses long JSON responses. The market's lists alone have five megabytes each time the app opens. */
import { pipeline, Readable } from 'node:stream';
import { promisify } from 'node:util';
import { createGzip, gzip } from 'node:zlib';
import type { FastifyInstance } from 'fastify';
import { SECOND } from '../../../src/foundation/time/durations';
import { AsyncCache } from '../../async-cache';
import { ConcurrencyLimiter } from '../waiting/concurrency-limiter';

/** Shorter responses aren't compressed. */
const LEAST_BYTES = 1024;
/** Takes little more time than the fastest level, and the result is a fifth smaller. */
const LEVEL = 4;
const KEPT_MS = 10 * SECOND;
/**
 * The size limit of the cache, which includes the uncompressed texts. They can be a thousand times as long as the
 * compressed ones.
 */
const KEPT_BYTES = 16 * 1024 * 1024;

const pack = promisify(gzip);

/**
 * Node has four threads for compression, file access and DNS lookups. One stays free for the latter two, and each
 * client can use at most two.
 */
const THREADS = { atOnce: 3, ofOne: 2, waiting: Infinity };

/**
 * Returns a function that compresses a response and caches the result, because many clients get the same lists at the
 * same time.
 * Texts are compared by their content, buffers by identity.
 */
function packOnce(): (body: string | Buffer) => Promise<Buffer> {
  const cache = new AsyncCache<Buffer, string | Buffer>(KEPT_MS, KEPT_BYTES, {
    weight: (compressed, body) => compressed.length + body.length,
  });
  const limiter = new ConcurrencyLimiter(THREADS);
  return (body) => cache.get(body, () => limiter.take(() => pack(body, { level: LEVEL })));
}

/** Compresses JSON only. Event streams must be sent without delay, and the page's files are already compressed. */
export function compressResponses(server: FastifyInstance): void {
  const compress = packOnce();
  server.addHook('onSend', async (request, reply, payload) => {
    const isStream = payload instanceof Readable;
    const isLong =
      isStream || ((typeof payload === 'string' || Buffer.isBuffer(payload)) && payload.length >= LEAST_BYTES);
    if (!isLong || reply.hasHeader('content-encoding')) return payload;
    if (!String(reply.getHeader('content-type')).startsWith('application/json')) return payload;
    reply.header('Vary', 'Accept-Encoding');
    if (!/\bgzip\b/.test(String(request.headers['accept-encoding']))) return payload;
    reply.header('Content-Encoding', 'gzip').removeHeader('Content-Length');
    // If the stream fails, `pipeline` destroys it and the response is cut off.
    return isStream ? pipeline(payload, createGzip({ level: LEVEL }), () => {}) : compress(payload);
  });
}
