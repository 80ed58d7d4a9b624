/**
 * Errors are always returned as JSON. With any other response a client assumes that there is no Jovimar server at this
 * address.
 */
import type { IncomingMessage } from 'node:http';
import { finished } from 'node:stream/promises';
import type { FastifyError, FastifyInstance, FastifyReply } from 'fastify';
import type { ServerErrorCode } from '../../../src/foundation/network/error-codes';
import { hasClientDisconnected } from '../load-control/server-task';
import { ConcurrentUploadLimitError, CLOSE_CONNECTION, HttpError, createErrorBody } from '../kit/http-error';

/** Error codes for statuses that Fastify itself can return on any path. The client decides by the code what to do. */
const CODES_BY_STATUS: Readonly<Record<number, ServerErrorCode>> = { 413: 'too_large', 429: 'too_many' };

/**
 * Reads and ignores the rest of a request's body. A browser whose upload is interrupted reports a network error instead
 * of the server's response.
 */
async function readToEnd(body: IncomingMessage): Promise<void> {
  // A listener is used because `resume` alone has no effect after another reader of the body has stopped.
  await finished(body.on('data', () => {}).resume()).catch(() => {});
}

const DISCONNECT_ERRORS = new Set(['ECONNRESET', 'ERR_STREAM_PREMATURE_CLOSE', 'AbortError']);

/** Whether an error was only caused by a client that disconnected. Such errors aren't logged. */
function isClientDisconnect({ code, name }: FastifyError, { raw }: FastifyReply): boolean {
  return hasClientDisconnected(raw) && (DISCONNECT_ERRORS.has(code) || DISCONNECT_ERRORS.has(name));
}

export function addErrorHandlers(server: FastifyInstance): void {
  server.setErrorHandler<FastifyError | HttpError>(async (error, request, reply) => {
    const status = error.statusCode ?? 500;
    // The status is set now, because a connection with a failed request no longer counts the rest of its body as memory
    // (`load-control/client-connection.ts`).
    reply.code(status);
    // The connection is also closed after a body was refused halfway, or when the client wants to use it only once.
    const closesConnection = reply.getHeader('connection') === 'close' || !reply.raw.shouldKeepAlive;
    if (error instanceof ConcurrentUploadLimitError) reply.headers(CLOSE_CONNECTION);
    else if (!request.raw.complete && closesConnection) await readToEnd(request.raw);
    if (error instanceof HttpError) {
      return reply.send(createErrorBody(error.code, error.message, error.details));
    }
    if (status < 500) return reply.send(createErrorBody(CODES_BY_STATUS[status] ?? 'bad_request', error.message));
    if (!isClientDisconnect(error, reply))
      console.error(`${request.method} ${request.routeOptions.url ?? 'unknown path'}:`, error);
    return reply.send(createErrorBody('failed', 'The server failed'));
  });
  // The response has no `code`, so the client can tell an unknown path from a missing record.
  server.setNotFoundHandler(async (_request, reply) => reply.code(404).send({ error: 'This server has no such path' }));
}
