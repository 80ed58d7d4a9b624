/**
 * What somebody has the server hold. All of it hangs on a connection, whatever its state, or is being fetched because of him.
 * So it is these that count, from beginning to end, and neither a path nor a state can be forgotten: beyond what all together
 * may hold, whoever holds most loses the largest that is being fetched, and then his oldest connections.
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

/** What all together may hold. */
const MOST = getHeapStatistics().heap_size_limit / 6;
/** What one costs with a short question. */
const LEAST = 10 * 1024;
/** Whoever has just lost connections may open so many in a second. */
const [OPENED, LOST_MS] = [200, 10 * SECOND];
/** What a household's devices have open while one of them sends a copy. More is a crowd. */
const FEW = 20;

/** Each connection takes one, and without any left nobody gets in. Some are the server's own. */
function filesForConnections(): number {
  const { userLimits } = process.report.getReport() as { userLimits?: { open_files?: { soft: unknown } } };
  return (3 / 4) * (Number(userLimits?.open_files?.soft) || Infinity);
}

/** How much each may hold when all together may hold so much: whoever holds less leaves the rest to the others. */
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
  /** In the order in which he loses it. */
  own: (ClientConnection | ClientFetch)[];
  sum: number;
}

/**
 * Who loses first. A crowd is held down at little harm, and of what few connections hold the largest gives room to most others. Among
 * the like it is the last to come: what began first is nearly done.
 */
function losingFirst(guests: readonly Guest[]): Guest[] {
  const crowd = ({ own }: Guest): number => Math.max(FEW, own.length);
  const size = ({ sum }: Guest): number => Math.round(Math.log2(sum));
  return guests.toReversed().toSorted((a, b) => crowd(b) - crowd(a) || size(b) - size(a));
}

export class ConnectionMemoryLimiter {
  /** The one that was asked on last is the last. */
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
      // It may have closed by now.
      if (!connection) return;
      // Behind a proxy only the first question tells whose it is.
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
   * He opens anew at once what was cut, and everybody else's new connections stand behind his. So most of them are closed
   * unheard. His neighbours keep those that they use: fewer of them are cut for new ones.
   */
  private opensTooMany(address: string): boolean {
    const site = clientAddressOf(address);
    if (!this.lost.isLimitReached(site)) return false;
    if (this.opened.isLimitReached(site)) return true;
    this.opened.add(site);
    return false;
  }

  /** What is sent in one piece is there at once, also while it waits to be packed. */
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

  /** It goes on when he hangs up, so it is no connection's. */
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

  /** There may be thousands of connections, so they are looked at once a second, and whenever much has newly begun. */
  private begin(bytes: number): void {
    this.begun += bytes;
    if (this.isDue || this.begun < this.most / 8) return;
    this.isDue = true;
    setImmediate(() => this.look());
  }

  /** Whoever holds most loses his oldest connections, so that a neighbour behind the same address still gets a new one. */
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
    // Those of a neighbour behind the same address are small, and of what has yet to come nothing is held.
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
