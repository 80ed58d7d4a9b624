/** Every answer is JSON, failures too: anything else makes a client take this address for dead. */
import type { IncomingMessage } from 'node:http';
import { finished } from 'node:stream/promises';
import type { FastifyError, FastifyInstance, FastifyReply } from 'fastify';
import type { ServerErrorCode } from '../../../src/foundation/network/error-codes';
import { hasDisconnected } from '../waiting/work';
import { FloodError, CLOSE_CONNECTION, HttpError, errorBody } from '../kit/http-error';

/** Codes of refusals that any path may give; the client branches on them. */
const CODES: Readonly<Record<number, ServerErrorCode>> = { 413: 'too_large', 429: 'too_many' };

/** A browser whose upload is cut off reports no connection, and never reads why. */
async function hearOut(body: IncomingMessage): Promise<void> {
  // A listener, since a reader that has just given up still keeps `resume` from having an effect.
  await finished(body.on('data', () => {}).resume()).catch(() => {});
}

const BROKEN_OFF = new Set(['ECONNRESET', 'ERR_STREAM_PREMATURE_CLOSE', 'AbortError']);

/** Somebody hung up: that is no failure of the server's, and nobody is left to hear of it. */
function isBrokenOff({ code, name }: FastifyError, { raw }: FastifyReply): boolean {
  return hasDisconnected(raw) && (BROKEN_OFF.has(code) || BROKEN_OFF.has(name));
}

export function addErrorHandlers(server: FastifyInstance): void {
  server.setErrorHandler<FastifyError | HttpError>(async (error, request, reply) => {
    const status = error.statusCode ?? 500;
    // From now on what comes of its body counts for nothing (`waiting/connection.ts`).
    reply.code(status);
    // A body that was turned down on its way ends the connection, and so does a client that wants to use it once.
    const ends = reply.getHeader('connection') === 'close' || !reply.raw.shouldKeepAlive;
    if (error instanceof FloodError) reply.headers(CLOSE_CONNECTION);
    else if (!request.raw.complete && ends) await hearOut(request.raw);
    if (error instanceof HttpError) {
      return reply.send(errorBody(error.code, error.message, error.details));
    }
    if (status < 500) return reply.send(errorBody(CODES[status] ?? 'bad_request', error.message));
    if (!isBrokenOff(error, reply)) console.error(error);
    return reply.send(errorBody('failed', 'The server failed'));
  });
  // No code: the client then knows that this server lacks the path, not that a record is gone.
  server.setNotFoundHandler(async (_request, reply) => reply.code(404).send({ error: 'This server has no such path' }));
}
