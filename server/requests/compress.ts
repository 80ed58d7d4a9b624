/** Long answers travel packed: the market's lists are five megabytes at each opening of the app. */
import { pipeline, Readable } from 'node:stream';
import { promisify } from 'node:util';
import { createGzip, gzip } from 'node:zlib';
import type { FastifyInstance } from 'fastify';

const LEAST_BYTES = 1024;
/** Little more time than the fastest, and a fifth smaller. */
const LEVEL = 4;

const packed = promisify(gzip);

/** Only JSON: a stream of events has to arrive as it is written, and the page's files are packed already. */
export function compressAnswers(server: FastifyInstance): void {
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
    return inParts ? pipeline(payload, createGzip({ level: LEVEL }), () => {}) : packed(payload, { level: LEVEL });
  });
}
