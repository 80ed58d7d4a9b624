/**
 * Limits how much memory clients can make the server use. Everything that a client causes belongs either to one of its
 * connections or to a request that the server sends for it, so these are measured.
 * When they exceed the limit together, the clients that use most are disconnected: first their largest requests to data
 * sources are cancelled, then their oldest connections are closed.
 */
import { createServer, type IncomingMessage, type RequestListener, type Server } from 'node:http';
import type { Socket } from 'node:net';
import { getHeapStatistics } from 'node:v8';
import type { FastifyInstance } from 'fastify';
import { SECOND } from '../../../src/foundation/time/durations';
import type { FetchSource } from '../../outside/source';
import { clientAddressOf } from '../kit/client-info';
import { ClientConnection, type BufferedResponse } from './connection';
import { ClientFetch } from './client-fetch';
import { CoalescingRequest } from './coalescing-request';
import { RateLimiter } from '../kit/rate-limiter';
import { currentClientAddress } from './work';

/** The limit for all clients together, in bytes. */
const MOST = getHeapStatistics().heap_size_limit / 6;
/** The memory that a connection with a short request takes. */
const LEAST = 10 * 1024;
/**
 * After a client was disconnected for using too much memory, it may open this many connections per second for a while.
 */
const [MAX_NEW_CONNECTIONS, DISCONNECTED_MS] = [200, 10 * SECOND];
/** More connections than the devices of one household normally have open. */
const FEW = 20;

/**
 * Returns how many connections the system allows. Each needs a file descriptor, and the server needs some for itself.
 */
function filesForConnections(): number {
  const { userLimits } = process.report.getReport() as { userLimits?: { open_files?: { soft: unknown } } };
  return (3 / 4) * (Number(userLimits?.open_files?.soft) || Infinity);
}

/**
 * Returns how much each client may hold when all together may hold `maxBytes`. What some clients don't use is shared
 * among the others.
 */
function fairShare(maxBytes: number, heldBytes: readonly number[]): number {
  let bytesLeft = maxBytes;
  for (const [place, item] of heldBytes.toSorted((a, b) => a - b).entries()) {
    const share = bytesLeft / (heldBytes.length - place);
    if (item > share) return share;
    bytesLeft -= item;
  }
  return Infinity;
}

interface Guest {
  site: string;
  /** The client's requests and connections, in the order in which they are closed. */
  own: (ClientConnection | ClientFetch)[];
  sum: number;
}

/**
 * Sorts clients by who is disconnected first: those with the most connections, then those that hold the most memory,
 * then the latest.
 */
function losingFirst(clients: readonly Guest[]): Guest[] {
  const crowd = ({ own }: Guest): number => Math.max(FEW, own.length);
  const size = ({ sum: totalBytes }: Guest): number => Math.round(Math.log2(totalBytes));
  return clients.toReversed().toSorted((a, b) => crowd(b) - crowd(a) || size(b) - size(a));
}

export class ConnectionMemoryLimiter {
  /** Ordered by their latest request; the most recent one is last. */
  private readonly open = new Map<Socket, ClientConnection>();
  private readonly errands = new Set<ClientFetch>();
  private readonly shared = new WeakMap<Buffer, BufferedResponse>();
  private readonly least: number;
  private readonly lost = new RateLimiter(1, DISCONNECTED_MS);
  private readonly opened = new RateLimiter(MAX_NEW_CONNECTIONS, SECOND);
  private begun = 0;
  private isDue = false;

  constructor(
    private readonly addressOf: (request: IncomingMessage) => string,
    private readonly isProxy: (address: string) => boolean,
    private readonly most = MOST,
  ) {
    this.least = Math.max(LEAST, most / filesForConnections());
  }

  serve(listener: RequestListener): Server {
    const handleRequest: RequestListener<typeof CoalescingRequest> = (request, response) => {
      const connection = this.open.get(request.socket);
      // The connection may be closed already.
      if (!connection) return;
      // Behind a proxy, the client's address is only known from the first request.
      const isNew = !connection.hasHadRequest && this.isProxy(request.socket.remoteAddress ?? '');
      if (isNew && this.opensTooMany(this.addressOf(request))) return connection.cut();
      this.open.delete(request.socket);
      this.open.set(request.socket, connection);
      connection.ask({ request, response });
      this.begin(connection.measureMemory());
    };
    const server = createServer({ IncomingMessage: CoalescingRequest }, handleRequest)
      .on('checkContinue', handleRequest)
      .on('checkExpectation', handleRequest);
    server.on('connection', (socket) => {
      const { remoteAddress = '' } = socket;
      if (!this.isProxy(remoteAddress) && this.opensTooMany(remoteAddress)) return void socket.destroy();
      const connection = new ClientConnection(socket, listener, this.least);
      this.open.set(socket, connection);
      socket.once('close', () => this.open.delete(socket));
      this.begin(connection.measureMemory());
    });
    const timer = setInterval(() => this.look(), SECOND).unref();
    return server.once('close', () => clearInterval(timer));
  }

  /**
   * Whether a client that was disconnected for using too much memory opens too many new connections. Most of them are
   * closed at once, because they would delay the new connections of other clients.
   */
  private opensTooMany(address: string): boolean {
    const network = clientAddressOf(address);
    if (!this.lost.isLimitReached(network)) return false;
    if (this.opened.isLimitReached(network)) return true;
    this.opened.add(network);
    return false;
  }

  /** Counts a response's body as memory as soon as it is complete, also while it waits to be compressed. */
  trackResponses(server: FastifyInstance): void {
    server.addHook('onSend', async ({ raw }, _reply, payload) => {
      if (typeof payload !== 'string' && !Buffer.isBuffer(payload)) return;
      const connection = this.open.get(raw.socket);
      if (connection) connection.ready = this.wholeOf(payload);
      this.begin(payload.length);
    });
  }

  private wholeOf(payload: string | Buffer): BufferedResponse {
    const response = { bytes: payload.length };
    if (typeof payload === 'string') return response;
    const known = this.shared.get(payload) ?? response;
    this.shared.set(payload, known);
    return known;
  }

  /**
   * Measures requests to data sources. They are counted separately from the client's connection, because they continue
   * after the client has disconnected.
   */
  trackFetches(source: FetchSource): FetchSource {
    return async (request) => {
      const network = currentClientAddress();
      if (network === undefined) return source(request);
      const clientFetch = new ClientFetch(network);
      this.errands.add(clientFetch);
      const onChunk = (bytes: number): void => {
        clientFetch.weight += bytes;
        this.begin(bytes);
      };
      return source({ ...request, signal: clientFetch.signal, onChunk: onChunk }).finally(() =>
        this.errands.delete(clientFetch),
      );
    };
  }

  /**
   * Checks the limit as soon as much new memory is in use. Otherwise it is only checked once a second, because there
   * may be thousands of connections.
   */
  private begin(bytes: number): void {
    this.begun += bytes;
    if (this.isDue || this.begun < this.most / 8) return;
    this.isDue = true;
    setImmediate(() => this.look());
  }

  /**
   * Disconnects the clients that hold most when the limit is exceeded. Their oldest connections are closed first, so
   * that another user behind the same address can still open a new one.
   */
  private look(): void {
    this.begun = 0;
    this.isDue = false;
    let totalBytes = 0;
    for (const { weight } of this.errands) totalBytes += weight;
    const waitingByResponse = new Map<BufferedResponse | undefined, number>();
    for (const { ready } of this.open.values()) waitingByResponse.set(ready, (waitingByResponse.get(ready) ?? 0) + 1);
    for (const connection of this.open.values())
      totalBytes += connection.measureMemory(waitingByResponse.get(connection.ready));
    if (totalBytes <= this.most) return;

    const clients = new Map<string, Guest>();
    const count = (network: string, item: ClientConnection | ClientFetch): void => {
      const client = clients.get(network) ?? { site: network, own: [], sum: 0 };
      clients.set(network, client);
      client.own.push(item);
      client.sum += item.claim;
    };
    // The largest requests are cancelled first, because small ones may belong to another user behind the same address.
    // Requests without any data yet hold no memory.
    const activeFetches = [...this.errands].filter(({ weight }) => weight > 0);
    for (const clientFetch of activeFetches.toSorted((a, b) => b.weight - a.weight))
      count(clientFetch.site, clientFetch);
    for (const connection of this.open.values()) {
      const { currentRequest: currentRequest, socket } = connection;
      count(clientAddressOf(currentRequest ? this.addressOf(currentRequest) : socket.remoteAddress), connection);
    }
    const bytesLeft = (7 / 8) * this.most;
    const all = [...clients.values()];
    const sums = all.map((client) => client.sum);
    const share = fairShare(bytesLeft, sums);
    for (const client of losingFirst(all)) {
      if (client.sum <= share || totalBytes <= bytesLeft) continue;
      this.lost.add(client.site);
      for (const item of client.own) {
        if (client.sum <= share || totalBytes <= bytesLeft) break;
        client.sum -= item.claim;
        totalBytes -= item.weight;
        item.cut();
      }
    }
  }
}
