import type { FastifyInstance } from 'fastify';
import { CLOSE_CONNECTION, createErrorBody } from '../kit/http-error';

/**
 * Refuses bodies without a Content-Length. They can arrive in chunks of a single byte, and a few megabytes of these
 * would block the server for half a minute. All real devices and proxies send the length.
 */
export function requireContentLength(server: FastifyInstance): void {
  server.addHook('onRequest', async ({ headers }, reply) => {
    if (headers['transfer-encoding'] === undefined) return;
    // Without closing the connection, the server would still read the rest of the body.
    await reply.code(411).headers(CLOSE_CONNECTION).send(createErrorBody('bad_request', 'A body needs its length'));
  });
}
