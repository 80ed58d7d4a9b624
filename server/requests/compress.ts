/** Long answers travel packed: the market's lists are five megabytes at each opening of the app. */
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import type { FastifyInstance } from 'fastify';

const LEAST_BYTES = 1024;
/** Little more time than the fastest, and a fifth smaller. */
const LEVEL = 4;

const packed = promisify(gzip);

/** Only whole JSON: a stream of events has to arrive as it is written, and the page's files are packed already. */
export function compressAnswers(server: FastifyInstance): void {
  server.addHook('onSend', async (request, reply, payload) => {
    const isWhole = typeof payload === 'string' || Buffer.isBuffer(payload);
    if (!isWhole || payload.length < LEAST_BYTES || reply.hasHeader('content-encoding')) return payload;
    if (!String(reply.getHeader('content-type')).startsWith('application/json')) return payload;
    reply.header('Vary', 'Accept-Encoding');
    if (!/\bgzip\b/.test(String(request.headers['accept-encoding']))) return payload;
    reply.header('Content-Encoding', 'gzip').removeHeader('Content-Length');
    return packed(payload, { level: LEVEL });
  });
}
