/** Long answers travel packed: the market's lists are five megabytes at each opening of the app. */
import { pipeline, Readable } from 'node:stream';
import { promisify } from 'node:util';
import { createGzip, gzip } from 'node:zlib';
import type { FastifyInstance } from 'fastify';
import { SECOND } from '../../../src/foundation/time/durations';
import { AsyncCache } from '../../async-cache';
import { ConcurrencyLimiter } from '../waiting/concurrency-limiter';

const LEAST_BYTES = 1024;
/** Little more time than the fastest, and a fifth smaller. */
const LEVEL = 4;
const KEPT_MS = 10 * SECOND;
/** With the texts themselves: a stranger's may be a thousand times as long as what they are packed into. */
const KEPT_BYTES = 16 * 1024 * 1024;

const pack = promisify(gzip);

/** Node has four threads for this, for files and for the names of hosts. One is left for those, and one address takes two. */
const THREADS = { atOnce: 3, ofOne: 2, waiting: Infinity };

/**
 * What many get alike is packed once, whichever path it comes from: else those who open the app at the same moment wait
 * for each other's lists. A text is known by what it says; bytes that many get are the very same ones.
 */
function packOnce(): (answer: string | Buffer) => Promise<Buffer> {
  const known = new AsyncCache<Buffer, string | Buffer>(KEPT_MS, KEPT_BYTES, {
    weight: (packed, answer) => packed.length + answer.length,
  });
  const turns = new ConcurrencyLimiter(THREADS);
  return (answer) => known.get(answer, () => turns.take(() => pack(answer, { level: LEVEL })));
}

/** Only JSON: a stream of events has to arrive as it is written, and the page's files are packed already. */
export function compressResponses(server: FastifyInstance): void {
  const packed = packOnce();
  server.addHook('onSend', async (request, reply, payload) => {
    const inParts = payload instanceof Readable;
    const isLong =
      inParts || ((typeof payload === 'string' || Buffer.isBuffer(payload)) && payload.length >= LEAST_BYTES);
    if (!isLong || reply.hasHeader('content-encoding')) return payload;
    if (!String(reply.getHeader('content-type')).startsWith('application/json')) return payload;
    reply.header('Vary', 'Accept-Encoding');
    if (!/\bgzip\b/.test(String(request.headers['accept-encoding']))) return payload;
    reply.header('Content-Encoding', 'gzip').removeHeader('Content-Length');
    // A failure on the way cuts the answer off.
    return inParts ? pipeline(payload, createGzip({ level: LEVEL }), () => {}) : packed(payload);
  });
}
