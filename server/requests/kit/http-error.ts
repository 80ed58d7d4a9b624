import type { ServerErrorCode } from '../../../src/foundation/network/error-codes';

/** An error response. The client decides by its `code` what to do. */
export class HttpError extends Error {
  constructor(
    readonly statusCode: number,
    readonly code: ServerErrorCode,
    message: string,
    /** Further fields of the response, such as `retryAfter`. */
    readonly details: object = {},
  ) {
    super(message);
  }
}

/**
 * Thrown to refuse a large upload while the client has too many others under way. The server then closes the connection
 * without reading the rest of the body, so the device may report a network error instead.
 */
export class ConcurrentUploadLimitError extends HttpError {}

/** Returns the body that all error responses have. */
export function createErrorBody(code: ServerErrorCode, message: string, details: object = {}) {
  return { error: message, code, ...details };
}

/**
 * The header of a response after which the server closes the connection. Without the header, a proxy could send another
 * client's request on the connection that is being closed, and that request would be lost.
 */
export const CLOSE_CONNECTION = { Connection: 'close' };

export function createNotFoundError(): HttpError {
  return new HttpError(404, 'not_found', 'It was deleted or hidden, or never was');
}
