import type { FastifyInstance } from 'fastify';
import { CLOSE_CONNECTION, errorBody } from '../kit/http-error';

/**
 * A body that tells its length comes in pieces of the network's size. One that doesn't may come byte by byte, and a few
 * megabytes of those keep the server busy for half a minute. Every device and proxy tells the length.
 */
export function requireContentLength(server: FastifyInstance): void {
  server.addHook('onRequest', async ({ headers }, reply) => {
    if (headers['transfer-encoding'] === undefined) return;
    // Else the rest would still be read, piece by piece.
    await reply.code(411).headers(CLOSE_CONNECTION).send(errorBody('bad_request', 'A body needs its length'));
  });
}
