/**
 * Limits the memory that the server uses for its clients: for their connections, and for the requests that it sends to
 * data sources for them. When the limit is exceeded, clients that use more than a fair share are disconnected: first
 * their largest requests to data sources are cancelled, then their connections are closed, beginning with the one whose
 * latest request began longest ago.
 */
import { createServer, type IncomingMessage, type RequestListener, type Server } from 'node:http';
import type { Socket } from 'node:net';
import { getHeapStatistics } from 'node:v8';
import type { FastifyInstance } from 'fastify';
import { SECOND } from '../../../src/foundation/time/durations';
import type { DataSourceFetcher } from '../../data-sources/source';
import { getClientNetwork } from '../kit/client-info';
import { ClientConnection, type BufferedResponse } from './client-connection';
import { DataSourceRequestForClient } from './fetch-on-behalf-of-client';
import { ChunkCoalescingRequest } from './chunk-coalescing-request';
import { RateLimiter } from '../kit/rate-limiter';
import { getCurrentClientNetwork } from './server-task';

/** The default limit for the memory that all clients together use, in bytes. */
const MAX_TOTAL_BYTES = getHeapStatistics().heap_size_limit / 6;
/** The least memory that is counted for each connection. Even one with a short request takes this much. */
const MIN_CONNECTION_BYTES = 10 * 1024;
/**
 * After a client was disconnected for using too much memory, it may open only `MAX_NEW_CONNECTIONS` connections per
 * second for the next `DISCONNECTED_MS` milliseconds.
 */
const [MAX_NEW_CONNECTIONS, DISCONNECTED_MS] = [200, 10 * SECOND];
/**
 * Of the clients that use too much memory, those with more connections than this are disconnected first. A request that
 * the server sends to a data source for a client counts as a connection, too, once it has received data. The devices of
 * one household normally have fewer.
 */
const USUAL_CONNECTIONS = 20;

/**
 * Returns how many connections the system allows; Infinity if no limit is known. Each connection needs a file
 * descriptor, and the server needs some for itself.
 */
function getMaxConnections(): number {
  const { userLimits } = process.report.getReport() as { userLimits?: { open_files?: { soft: unknown } } };
  return (3 / 4) * (Number(userLimits?.open_files?.soft) || Infinity);
}

/**
 * Returns how many bytes of memory each client may use so that all clients together use `maxBytes`. Returns Infinity if
 * they use no more than that anyway. What some clients don't use is shared among the others.
 */
function getFairShare(maxBytes: number, heldBytes: readonly number[]): number {
  let bytesLeft = maxBytes;
  for (const [place, item] of heldBytes.toSorted((a, b) => a - b).entries()) {
    const share = bytesLeft / (heldBytes.length - place);
    if (item > share) return share;
    bytesLeft -= item;
  }
  return Infinity;
}

interface Client {
  network: string;
  /**
   * What is closed, in this order, if the client uses too much memory: first the requests that the server sends to data
   * sources for the client, then the client's connections.
   */
  items: (ClientConnection | DataSourceRequestForClient)[];
  totalBytes: number;
}

/**
 * Sorts clients in the order in which they are disconnected. First come those with more connections than a household
 * normally has, the most connections first, then those that hold the most memory.
 */
function sortClientsToDisconnect(clients: readonly Client[]): Client[] {
  const crowd = ({ items: own }: Client): number => Math.max(USUAL_CONNECTIONS, own.length);
  const size = ({ totalBytes }: Client): number => Math.round(Math.log2(totalBytes));
  return clients.toReversed().toSorted((a, b) => crowd(b) - crowd(a) || size(b) - size(a));
}

export class ClientMemoryLimiter {
  /** The open connections. The one that was opened or sent a request most recently is last. */
  private readonly connections = new Map<Socket, ClientConnection>();
  private readonly fetches = new Set<DataSourceRequestForClient>();
  private readonly sharedResponses = new WeakMap<Buffer, BufferedResponse>();
  private readonly minBytes: number;
  private readonly recentlyDisconnected = new RateLimiter(1, DISCONNECTED_MS);
  private readonly newConnections = new RateLimiter(MAX_NEW_CONNECTIONS, SECOND);
  private newBytes = 0;
  private isCheckScheduled = false;

  constructor(
    private readonly getClientAddress: (request: IncomingMessage) => string,
    private readonly isProxy: (address: string) => boolean,
    private readonly maxBytes = MAX_TOTAL_BYTES,
  ) {
    this.minBytes = Math.max(MIN_CONNECTION_BYTES, maxBytes / getMaxConnections());
  }

  createHttpServer(listener: RequestListener): Server {
    const handleRequest: RequestListener<typeof ChunkCoalescingRequest> = (request, response) => {
      const connection = this.connections.get(request.socket);
      // The connection may be closed already.
      if (!connection) return;
      // Behind a proxy, the client's address is only known from the first request.
      const isNew = !connection.hasHadRequest && this.isProxy(request.socket.remoteAddress ?? '');
      if (isNew && this.hasTooManyNewConnections(this.getClientAddress(request))) return connection.abort();
      this.connections.delete(request.socket);
      this.connections.set(request.socket, connection);
      connection.handle({ request, response });
      this.addBytes(connection.measureMemory());
    };
    const server = createServer({ IncomingMessage: ChunkCoalescingRequest }, handleRequest)
      .on('checkContinue', handleRequest)
      .on('checkExpectation', handleRequest);
    server.on('connection', (socket) => {
      const { remoteAddress = '' } = socket;
      if (!this.isProxy(remoteAddress) && this.hasTooManyNewConnections(remoteAddress)) return void socket.destroy();
      const connection = new ClientConnection(socket, listener, this.minBytes);
      this.connections.set(socket, connection);
      socket.once('close', () => this.connections.delete(socket));
      this.addBytes(connection.measureMemory());
    });
    const timer = setInterval(() => this.enforceLimit(), SECOND).unref();
    return server.once('close', () => clearInterval(timer));
  }

  /**
   * Whether a new connection must be closed at once, because its client was disconnected for using too much memory and
   * now opens too many connections. Call this once for each new connection, because it counts them.
   */
  private hasTooManyNewConnections(address: string): boolean {
    const network = getClientNetwork(address);
    if (!this.recentlyDisconnected.isLimitReached(network)) return false;
    if (this.newConnections.isLimitReached(network)) return true;
    this.newConnections.add(network);
    return false;
  }

  /**
   * Measures how much memory complete response bodies use, even before they are compressed. The bodies of streamed
   * responses aren't measured here.
   */
  trackResponses(server: FastifyInstance): void {
    server.addHook('onSend', async ({ raw }, _reply, payload) => {
      if (typeof payload !== 'string' && !Buffer.isBuffer(payload)) return;
      const connection = this.connections.get(raw.socket);
      if (connection) connection.bufferedResponse = this.toBufferedResponse(payload);
      this.addBytes(payload.length);
    });
  }

  private toBufferedResponse(payload: string | Buffer): BufferedResponse {
    const response = { bytes: payload.length };
    if (typeof payload === 'string') return response;
    const known = this.sharedResponses.get(payload) ?? response;
    this.sharedResponses.set(payload, known);
    return known;
  }

  /**
   * Returns a function that works like `source` and also measures the memory of the requests that are sent for clients.
   * These requests are counted separately from the client's connection, because they can continue after the client has
   * disconnected.
   */
  trackFetches(source: DataSourceFetcher): DataSourceFetcher {
    return async (request) => {
      const network = getCurrentClientNetwork();
      if (network === undefined) return source(request);
      const clientFetch = new DataSourceRequestForClient(network);
      this.fetches.add(clientFetch);
      const onChunk = (bytes: number): void => {
        clientFetch.heldBytes += bytes;
        this.addBytes(bytes);
      };
      return source({ ...request, signal: clientFetch.signal, onChunk }).finally(() =>
        this.fetches.delete(clientFetch),
      );
    };
  }

  /**
   * Counts newly used memory, and checks the limit soon if there is much of it. Otherwise the limit is checked only
   * once a second, because there may be thousands of connections to measure.
   */
  private addBytes(bytes: number): void {
    this.newBytes += bytes;
    if (this.isCheckScheduled || this.newBytes < this.maxBytes / 8) return;
    this.isCheckScheduled = true;
    setImmediate(() => this.enforceLimit());
  }

  /**
   * If the memory limit is exceeded, disconnects clients that use more than their fair share. The connection whose
   * latest request began longest ago is closed first, so that another user behind the same address can still open a new
   * one.
   */
  private enforceLimit(): void {
    this.newBytes = 0;
    this.isCheckScheduled = false;
    let totalBytes = 0;
    for (const { heldBytes: weight } of this.fetches) totalBytes += weight;
    const waitingByResponse = new Map<BufferedResponse | undefined, number>();
    for (const { bufferedResponse: ready } of this.connections.values())
      waitingByResponse.set(ready, (waitingByResponse.get(ready) ?? 0) + 1);
    for (const connection of this.connections.values())
      totalBytes += connection.measureMemory(waitingByResponse.get(connection.bufferedResponse));
    if (totalBytes <= this.maxBytes) return;

    const clients = new Map<string, Client>();
    const count = (network: string, item: ClientConnection | DataSourceRequestForClient): void => {
      const client = clients.get(network) ?? { network, items: [], totalBytes: 0 };
      clients.set(network, client);
      client.items.push(item);
      client.totalBytes += item.expectedBytes;
    };
    // The largest requests are cancelled first, because small ones may belong to another user behind the same address.
    // Requests without any data yet hold no memory.
    const activeFetches = [...this.fetches].filter(({ heldBytes: weight }) => weight > 0);
    for (const clientFetch of activeFetches.toSorted((a, b) => b.heldBytes - a.heldBytes))
      count(clientFetch.clientNetwork, clientFetch);
    for (const connection of this.connections.values()) {
      const { currentRequest, socket } = connection;
      count(
        getClientNetwork(currentRequest ? this.getClientAddress(currentRequest) : socket.remoteAddress),
        connection,
      );
    }
    const bytesLeft = (7 / 8) * this.maxBytes;
    const all = [...clients.values()];
    const sums = all.map((client) => client.totalBytes);
    const share = getFairShare(bytesLeft, sums);
    for (const client of sortClientsToDisconnect(all)) {
      if (client.totalBytes <= share || totalBytes <= bytesLeft) continue;
      this.recentlyDisconnected.add(client.network);
      for (const item of client.items) {
        if (client.totalBytes <= share || totalBytes <= bytesLeft) break;
        client.totalBytes -= item.expectedBytes;
        totalBytes -= item.heldBytes;
        item.abort();
      }
    }
  }
}
