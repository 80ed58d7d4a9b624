/**
 * Queues HTTP requests when many arrive at once. Clients take turns, so that one with many requests doesn't delay the
 * others.
 */
import type { ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import type { FastifyInstance } from 'fastify';
import { getClientNetwork } from '../kit/client-info';
import { hasClientDisconnected, type ServerTask, getCurrentTask } from './server-task';

/**
 * For how many milliseconds requests are started within one turn of the event loop. Further requests wait for a later
 * turn.
 */
const MAX_START_MS = 1;
/**
 * The maximum number of successive turns of the event loop in which the server only accepts new connections and starts
 * no requests. Node accepts one connection per turn, so a new client would otherwise wait for seconds behind thousands
 * of others.
 */
const MAX_ACCEPT_TURNS = 100;

/**
 * How many connections were accepted since the start. If the number has grown within a turn of the event loop, more
 * connections may be waiting.
 */
let connectionCount = 0;
export const getConnectionCount = (): number => connectionCount;

interface QueuedStart {
  /** Starts the request. Set to undefined when the client disconnects, so that the queue skips this entry. */
  start: (() => void) | undefined;
}

/**
 * Requests that wait to be started. Clients take turns: the first request of one comes before the second of another.
 */
class RequestQueue {
  /** The waiting requests of each client. The first client gets the next turn. */
  private readonly waiting = new Map<string, QueuedStart[]>();
  /**
   * In the current turn of the event loop, requests are started only until this time. The others wait for a later turn.
   * Undefined until the turn's first request.
   */
  private startUntil: number | undefined;

  /**
   * Starts a request at once if no other waits and this turn of the event loop has time left; otherwise queues it. A
   * queued request is skipped if its client disconnects.
   */
  startOrEnqueue(network: string, response: ServerResponse, start: () => void): void {
    if (this.waiting.size === 0 && this.hasTimeLeft()) return start();
    const queued = this.enqueue(network, start);
    response.once('close', () => (queued.start = undefined));
  }

  /**
   * Queues a request even if the queue is empty. Otherwise many requests that continue at the same moment would all
   * start at once, because each would find the queue empty.
   */
  enqueue(network: string, start: () => void): QueuedStart {
    const queued: QueuedStart = { start };
    const queue = this.waiting.get(network);
    if (queue) queue.push(queued);
    else this.waiting.set(network, [queued]);
    // This call schedules the next turn, in which the queue is processed. Its result isn't needed.
    this.hasTimeLeft();
    return queued;
  }

  private hasTimeLeft(): boolean {
    const now = performance.now();
    if (this.startUntil === undefined) {
      this.startUntil = now + MAX_START_MS;
      this.scheduleNextTurn(MAX_ACCEPT_TURNS);
    }
    return now < this.startUntil;
  }

  private scheduleNextTurn(turns: number): void {
    const countBefore = connectionCount;
    setImmediate(() => {
      if (connectionCount > countBefore && turns > 1) return this.scheduleNextTurn(turns - 1);
      this.startUntil = undefined;
      void this.startQueued();
    });
  }

  private async startQueued(): Promise<void> {
    for (const [network, queue] of this.waiting) {
      // This pause lets the previous request do everything that it can without waiting.
      if (queue[0]?.start) await new Promise<void>((resolve) => process.nextTick(resolve));
      if (!this.hasTimeLeft()) return;
      this.waiting.delete(network);
      queue.shift()?.start?.();
      if (queue.length > 0) this.waiting.set(network, queue);
    }
  }
}

/** There is one queue, because there is only one event loop. */
const requestQueue = new RequestQueue();
const turnByTask = new WeakMap<ServerTask, Promise<void>>();

/**
 * Waits until it is the current request's turn, and then returns `value`. Otherwise all requests that have waited for
 * the same value would process it at the same moment. A request that waits for several values gets one turn for all of
 * them.
 */
export async function waitForTurnInRequestQueue<T>(value: T): Promise<T> {
  const task = getCurrentTask();
  const turn =
    turnByTask.get(task) ??
    new Promise<void>((resolve) => {
      requestQueue.enqueue(task.clientNetwork ?? '', () => {
        turnByTask.delete(task);
        resolve();
      });
    });
  turnByTask.set(task, turn);
  await turn;
  return value;
}

/**
 * Lets clients take turns when many requests arrive at once, because the server has only one thread. The first request
 * of each connection also waits two turns of the event loop. A busy server needs this time to notice that the client
 * has already disconnected.
 */
export function queueRequestsFairly(server: FastifyInstance): void {
  const seenSockets = new WeakSet<Socket>();
  server.server.on('connection', () => connectionCount++);
  server.addHook('onRequest', ({ ip, raw: { socket } }, { raw }, done) => {
    const network = getClientNetwork(ip);
    const startOrEnqueue = () =>
      hasClientDisconnected(raw) ||
      requestQueue.startOrEnqueue(network, raw, () => hasClientDisconnected(raw) || done());
    if (seenSockets.has(socket)) return startOrEnqueue();
    seenSockets.add(socket);
    setImmediate(() => setImmediate(startOrEnqueue));
  });
}
