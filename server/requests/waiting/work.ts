/**
 * Tracks for which client the server is currently working. The information is stored in the asynchronous context
 * (`AsyncLocalStorage`), so it needn't be passed through every function.
 * Long work (`database/yielder.ts`) uses it to take turns by client, and stops when all its clients have disconnected.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import type { ServerResponse } from 'node:http';
import type { FastifyInstance } from 'fastify';
import { clientAddressOf } from '../kit/client-info';

/** The client network that waits for some work, or the work itself when no client has caused it. */
export type Waiter = string | Work;

/** Something that the server is doing, with the clients that wait for it. */
export abstract class Work {
  private static begun = 0;
  /** Work with a lower number is older. */
  readonly number = Work.begun++;

  /**
   * The network of the client that caused the work, even if it has disconnected. Undefined for the server's own work.
   */
  readonly clientAddress: string | undefined = undefined;

  abstract waiters(): readonly Waiter[];

  /** Whether the work has had effects already, so that it can no longer be refused. */
  get isBegun(): boolean {
    return false;
  }

  get hasWaiters(): boolean {
    return this.waiters().length > 0;
  }
}

/** Work that no client has caused, such as a periodic job. */
class Chore extends Work {
  waiters(): Waiter[] {
    return [this];
  }
}

/** Work for a request that writes something. It is always finished, even if the client disconnects. */
export class WriteWork extends Work {
  constructor(override readonly clientAddress: string) {
    super();
  }

  waiters(): string[] {
    return [this.clientAddress];
  }

  /** Some of the data may be written already. */
  override get isBegun(): boolean {
    return true;
  }
}

/** Work for a request that only reads data. It can stop when its client disconnects. */
export class ResponseWork extends Work {
  constructor(
    override readonly clientAddress: string,
    private readonly raw: ServerResponse,
  ) {
    super();
  }

  waiters(): string[] {
    return hasDisconnected(this.raw) ? [] : [this.clientAddress];
  }

  override get isBegun(): boolean {
    return this.raw.headersSent;
  }
}

/** Work whose result several requests wait for. It continues until the last of their clients has disconnected. */
export class SharedWork extends Work {
  /** Called for each further request that waits for the result, because the work may then get an earlier turn. */
  onJoin?: () => void;
  override readonly clientAddress = currentClientAddress();
  private readonly parts = [currentWork()];

  waiters(): Waiter[] {
    return [...new Set(this.parts.flatMap((part) => part.waiters()))];
  }

  join(): void {
    this.parts.push(currentWork());
    this.onJoin?.();
  }
}

/** Thrown in work whose clients have all disconnected. */
export class AbandonedError extends Error {
  override readonly name = 'AbortError';
  override readonly message = 'Nobody waits for it any more';
}

const current = new AsyncLocalStorage<Work | undefined>();

/** Returns the work to which the running code belongs. */
export function currentWork(): Work {
  return current.getStore() ?? new Chore();
}

/** Returns the network of the client for which the server is currently working; undefined for the server's own work. */
export function currentClientAddress(): string | undefined {
  return current.getStore()?.clientAddress;
}

export function runInWorkContext<Result>(work: Work, job: () => Result): Result {
  return current.run(work, job);
}

/** Runs a job that continues after its client has disconnected, because other clients will need the result, too. */
export function runDetached<Result>(job: () => Result): Result {
  return current.run(undefined, job);
}

/** Whether the client has disconnected. The socket can be closed before its response reports it. */
export function hasDisconnected(response: ServerResponse): boolean {
  return response.destroyed || response.req.socket.destroyed;
}

declare module 'fastify' {
  interface FastifyContextConfig {
    /** Whether the route only reads data, even though its method may be POST. */
    onlyAsks?: true;
  }
}

export function trackWaitingClients(server: FastifyInstance): void {
  server.addHook('preHandler', ({ ip, method, routeOptions }, { raw }, done) => {
    const onlyAsks = method === 'GET' || method === 'HEAD' || routeOptions.config.onlyAsks;
    runInWorkContext(onlyAsks ? new ResponseWork(clientAddressOf(ip), raw) : new WriteWork(clientAddressOf(ip)), done);
  });
}
