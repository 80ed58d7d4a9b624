import type { ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import type { FastifyInstance } from 'fastify';
import { clientAddressOf } from '../kit/client-info';
import { hasDisconnected, type Work, currentWork } from './work';

/** How long the server starts waiting requests within one turn of the event loop. */
const TURN_MS = 1;
/**
 * Node accepts one new connection per turn of the event loop, and started requests make the turns long. A new client
 * would wait for seconds behind thousands of connections. So while new connections arrive, up to this many turns only
 * accept them.
 */
const COME_FIRST = 100;

/**
 * How many connections were accepted since the start. If the number has grown within a turn of the event loop, more
 * connections may be waiting.
 */
let taken = 0;
export const getConnectionCount = (): number => taken;

interface Place {
  /**
   * Undefined after the client has disconnected. The entry stays in the queue, so that the order of the others doesn't
   * change.
   */
  begin: (() => void) | undefined;
}

/**
 * Requests that wait to be started. Clients take turns: the first request of one comes before the second of another.
 */
class Entrance {
  /** The waiting requests of each client. The first client is the next. */
  private readonly waiting = new Map<string, Place[]>();
  /** Until when requests may be started in this turn of the event loop. */
  private closesAt: number | undefined;

  /**
   * Starts a request at once if there is time, otherwise queues it. It is skipped if its client disconnects meanwhile.
   */
  enter(network: string, response: ServerResponse, start: () => void): void {
    if (this.waiting.size === 0 && this.isOpen()) return start();
    const queued = this.stand(network, start);
    response.once('close', () => (queued.begin = undefined));
  }

  /** Always queues, because several requests that continue at the same moment would each see an empty queue. */
  stand(network: string, start: () => void): Place {
    const queued: Place = { begin: start };
    const queue = this.waiting.get(network);
    if (queue) queue.push(queued);
    else this.waiting.set(network, [queued]);
    // Also schedules the next turn, in which the queue is processed.
    this.isOpen();
    return queued;
  }

  private isOpen(): boolean {
    const now = performance.now();
    if (this.closesAt === undefined) {
      this.closesAt = now + TURN_MS;
      this.openAgain(COME_FIRST);
    }
    return now < this.closesAt;
  }

  private openAgain(turns: number): void {
    const countBefore = taken;
    setImmediate(() => {
      if (taken > countBefore && turns > 1) return this.openAgain(turns - 1);
      this.closesAt = undefined;
      void this.letIn();
    });
  }

  private async letIn(): Promise<void> {
    for (const [network, queue] of this.waiting) {
      // Lets the previous request do everything that it can without waiting.
      if (queue[0]?.begin) await new Promise<void>((resolve) => process.nextTick(resolve));
      if (!this.isOpen()) return;
      this.waiting.delete(network);
      queue.shift()?.begin?.();
      if (queue.length > 0) this.waiting.set(network, queue);
    }
  }
}

/** There is one queue, because there is only one event loop. */
const entrance = new Entrance();
const goingOn = new WeakMap<Work, Promise<void>>();

/**
 * Lets requests that have waited for the same value continue one after the other, because each still needs time to
 * process it. A request that waits for several values gets one turn for all of them.
 */
export async function waitForTurn<T>(value: T): Promise<T> {
  const work = currentWork();
  const turn =
    goingOn.get(work) ??
    new Promise<void>((resolve) => {
      entrance.stand(work.clientAddress ?? '', () => {
        goingOn.delete(work);
        resolve();
      });
    });
  goingOn.set(work, turn);
  await turn;
  return value;
}

/**
 * Starts requests in turns by client, because thousands can arrive at once and the server has only one thread.
 * The first request of each connection waits two turns of the event loop, because a busy server learns only then that
 * its client has disconnected.
 */
export function queueRequestsFairly(server: FastifyInstance): void {
  const seenSockets = new WeakSet<Socket>();
  server.server.on('connection', () => taken++);
  server.addHook('onRequest', ({ ip, raw: { socket } }, { raw }, done) => {
    const network = clientAddressOf(ip);
    const startOrEnqueue = () =>
      hasDisconnected(raw) || entrance.enter(network, raw, () => hasDisconnected(raw) || done());
    if (seenSockets.has(socket)) return startOrEnqueue();
    seenSockets.add(socket);
    setImmediate(() => setImmediate(startOrEnqueue));
  });
}
