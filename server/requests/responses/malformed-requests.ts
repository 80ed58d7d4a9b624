import { STATUS_CODES } from 'node:http';
import type { Socket } from 'node:net';
import { CLOSE_CONNECTION, createErrorBody } from '../kit/http-error';

const STATUS_BY_ERROR: Readonly<Record<string, number>> = { HPE_HEADER_OVERFLOW: 431, ERR_HTTP_REQUEST_TIMEOUT: 408 };

/**
 * Responds to a connection that sent no complete and valid HTTP request, for example because its headers are too long,
 * and closes the connection. There is no request object then, only a socket.
 */
export function refuseMalformedRequest({ code }: { code: string }, socket: Socket): void {
  if (socket.writable) {
    const status = STATUS_BY_ERROR[code] ?? 400;
    const body = JSON.stringify(createErrorBody('bad_request', 'This is no request that the server can read'));
    const headers = {
      ...CLOSE_CONNECTION,
      'Content-Type': 'application/json; charset=utf-8',
      'Content-Length': body.length,
    };
    const head = Object.entries(headers).map(([name, value]) => `${name}: ${value}`);
    socket.write([`HTTP/1.1 ${status} ${STATUS_CODES[status]}`, ...head, '', body].join('\r\n'));
  }
  socket.destroy();
}
