/**
 * Simulates a reverse proxy such as Caddy or nginx, which reuses its connections to the server for the requests of all
 * clients. If a connection breaks before the response, the proxy repeats only a GET request on a reused connection.
 * Otherwise it responds with status 502.
 */
import { Agent, type ClientRequest, createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Transform } from 'node:stream';

const [, , server = ''] = process.argv;
/** More than the server allows, so that the proxy also forwards requests that the server must refuse. */
const MAX_HEADER_BYTES = 64 * 1024;
const MAX_IDLE_CONNECTIONS = 32;
const IDLE_CONNECTION_MS = 120_000;
/**
 * How long it takes to forward "100 Continue", in milliseconds. If the client disconnects in this time, the proxy's
 * process ends, because Caddy 2.6 crashes then.
 */
const CONTINUE_MS = 5;
/**
 * How long the proxy waits for the rest of a request that already has a response, before it closes its connection to
 * the server.
 */
const UNREAD_BODY_MS = 50;

/**
 * The speed limit for uploads, in bytes per millisecond. Without this limit, uploads within one machine would be much
 * faster than from a real device.
 */
const BYTES_PER_MS = 2000;

const limitSpeed = () =>
  new Transform({
    transform: (part: Buffer, _, done) => void setTimeout(() => done(null, part), part.length / BYTES_PER_MS),
  });

class ConnectionPool extends Agent {
  /**
   * Adds an error handler to each connection. Node.js has none of its own for a moment after each response, and an
   * error would then end the process.
   */
  override createConnection(...options: Parameters<Agent['createConnection']>) {
    return super.createConnection(...options)?.on('error', () => {});
  }
}

const connectionPool = new ConnectionPool({ keepAlive: true, maxFreeSockets: MAX_IDLE_CONNECTIONS });

function forwardRequest(clientRequest: IncomingMessage, reply: ServerResponse): void {
  const { method, url, headers, socket } = clientRequest;
  // All clients run on this machine, so each one sends the address that it simulates in the header `X-Forwarded-For`.
  const forwarded = `${headers['x-forwarded-for']}, ${socket.remoteAddress}`;
  const passed = { ...headers, 'x-forwarded-for': forwarded, connection: 'keep-alive' };
  let serverRequest: ClientRequest;

  const sendToServer = (): void => {
    serverRequest = request(server + url, { method, agent: connectionPool, headers: passed }, (answer) => {
      reply.writeHead(answer.statusCode ?? 502, { ...answer.headers, connection: 'keep-alive' });
      answer.pipe(reply);
      answer.once('error', () => reply.destroy());
    });
    serverRequest.once('continue', () =>
      setTimeout(() => reply.destroyed && !reply.writableFinished && process.exit(1), CONTINUE_MS),
    );
    serverRequest.once('error', () => {
      if (reply.headersSent || reply.destroyed) return;
      if (method === 'GET' && serverRequest.reusedSocket) return sendToServer();
      reply.writeHead(502).end();
      // The rest of the body is read and discarded. Otherwise it would block the connection, and the client's next
      // request on this connection would never be read.
      clientRequest.unpipe().resume();
    });
    clientRequest.pipe(limitSpeed()).pipe(serverRequest);
  };

  reply.once('close', () => {
    if (reply.writableFinished) setTimeout(() => serverRequest.destroy(), UNREAD_BODY_MS);
    else serverRequest.destroy();
  });
  sendToServer();
}

const proxy = createServer(
  { maxHeaderSize: MAX_HEADER_BYTES, keepAliveTimeout: IDLE_CONNECTION_MS },
  forwardRequest,
).on('checkContinue', forwardRequest);
process.on('disconnect', () => process.exit());
proxy.listen(0, '127.0.0.1', 4096, () => {
  process.send?.(`http://127.0.0.1:${(proxy.address() as AddressInfo).port}`);
});
