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
const [OPENED, LOST_MS] = [200, 10 * SECOND];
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
function fairShare(most: number, held: readonly number[]): number {
  let left = most;
  for (const [place, one] of held.toSorted((a, b) => a - b).entries()) {
    const share = left / (held.length - place);
    if (one > share) return share;
    left -= one;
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
function losingFirst(guests: readonly Guest[]): Guest[] {
  const crowd = ({ own }: Guest): number => Math.max(FEW, own.length);
  const size = ({ sum }: Guest): number => Math.round(Math.log2(sum));
  return guests.toReversed().toSorted((a, b) => crowd(b) - crowd(a) || size(b) - size(a));
}

export class ConnectionMemoryLimiter {
  /** Ordered by their latest request; the most recent one is last. */
  private readonly open = new Map<Socket, ClientConnection>();
  private readonly errands = new Set<ClientFetch>();
  private readonly shared = new WeakMap<Buffer, BufferedResponse>();
  private readonly least: number;
  private readonly lost = new RateLimiter(1, LOST_MS);
  private readonly opened = new RateLimiter(OPENED, SECOND);
  private begun = 0;
  private isDue = false;

  constructor(
    private readonly addressOf: (request: IncomingMessage) => string,
    private readonly isProxy: (address: string) => boolean,
    private readonly most = MOST,
  ) {
    this.least = Math.max(LEAST, most / filesForConnections());
  }

  serve(answer: RequestListener): Server {
    const ask: RequestListener<typeof CoalescingRequest> = (request, response) => {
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
    const server = createServer({ IncomingMessage: CoalescingRequest }, ask)
      .on('checkContinue', ask)
      .on('checkExpectation', ask);
    server.on('connection', (socket) => {
      const { remoteAddress = '' } = socket;
      if (!this.isProxy(remoteAddress) && this.opensTooMany(remoteAddress)) return void socket.destroy();
      const connection = new ClientConnection(socket, answer, this.least);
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
    const site = clientAddressOf(address);
    if (!this.lost.isLimitReached(site)) return false;
    if (this.opened.isLimitReached(site)) return true;
    this.opened.add(site);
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
    const whole = { bytes: payload.length };
    if (typeof payload === 'string') return whole;
    const known = this.shared.get(payload) ?? whole;
    this.shared.set(payload, known);
    return known;
  }

  /**
   * Measures requests to data sources. They are counted separately from the client's connection, because they continue
   * after the client has disconnected.
   */
  trackFetches(source: FetchSource): FetchSource {
    return async (request) => {
      const site = currentClientAddress();
      if (site === undefined) return source(request);
      const errand = new ClientFetch(site);
      this.errands.add(errand);
      const onPart = (bytes: number): void => {
        errand.weight += bytes;
        this.begin(bytes);
      };
      return source({ ...request, signal: errand.signal, onChunk: onPart }).finally(() => this.errands.delete(errand));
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
    let sum = 0;
    for (const { weight } of this.errands) sum += weight;
    const sharers = new Map<BufferedResponse | undefined, number>();
    for (const { ready } of this.open.values()) sharers.set(ready, (sharers.get(ready) ?? 0) + 1);
    for (const connection of this.open.values()) sum += connection.measureMemory(sharers.get(connection.ready));
    if (sum <= this.most) return;

    const guests = new Map<string, Guest>();
    const count = (site: string, one: ClientConnection | ClientFetch): void => {
      const guest = guests.get(site) ?? { site, own: [], sum: 0 };
      guests.set(site, guest);
      guest.own.push(one);
      guest.sum += one.claim;
    };
    // The largest requests are cancelled first, because small ones may belong to another user behind the same address.
    // Requests without any data yet hold no memory.
    const fetched = [...this.errands].filter(({ weight }) => weight > 0);
    for (const errand of fetched.toSorted((a, b) => b.weight - a.weight)) count(errand.site, errand);
    for (const connection of this.open.values()) {
      const { currentRequest: asking, socket } = connection;
      count(clientAddressOf(asking ? this.addressOf(asking) : socket.remoteAddress), connection);
    }
    const left = (7 / 8) * this.most;
    const all = [...guests.values()];
    const sums = all.map((guest) => guest.sum);
    const share = fairShare(left, sums);
    for (const guest of losingFirst(all)) {
      if (guest.sum <= share || sum <= left) continue;
      this.lost.add(guest.site);
      for (const one of guest.own) {
        if (guest.sum <= share || sum <= left) break;
        guest.sum -= one.claim;
        sum -= one.weight;
        one.cut();
      }
    }
  }
}
