import type { ServerErrorCode } from '../../../src/foundation/network/error-codes';

/** A refusal with the code by which the client knows what to do. */
export class HttpError extends Error {
  constructor(
    readonly statusCode: number,
    readonly code: ServerErrorCode,
    message: string,
    /** Further fields of the answer, as `retryAfter`. */
    readonly details: object = {},
  ) {
    super(message);
  }
}

/** Too much comes from there at once: the rest of it isn't even heard, and the device finds no connection for a while. */
export class FloodError extends HttpError {}

/** The form in which every refusal is answered. */
export function errorBody(code: ServerErrorCode, error: string, details: object = {}) {
  return { error, code, ...details };
}

/**
 * The header of an answer that ends its connection. Nothing else ends one after an answer: Node closes it once this one has gone. A
 * proxy that isn't told hands the connection to somebody else, whose entry is lost with it.
 */
export const CLOSE_CONNECTION = { Connection: 'close' };

export function notFoundError(): HttpError {
  return new HttpError(404, 'not_found', 'It was deleted or hidden, or never was');
}
