/**
 * For whom the server works just now. Work finds it in its asynchronous context, so no path has to hand it on, and none
 * can forget to: what takes long (`database/yielder.ts`) stands in the line of the address that waits for it, and ends once
 * nobody does.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import type { ServerResponse } from 'node:http';
import type { FastifyInstance } from 'fastify';
import { clientAddressOf } from '../kit/client-info';

/** The address of somebody who waits; or the work itself, when the server does it of its own accord. */
export type Waiter = string | Work;

export abstract class Work {
  private static begun = 0;
  /** Counted: older work has a lower one. */
  readonly number = Work.begun++;

  /** The address that it was begun for, also when nobody there waits any more. None when the server acts of its own accord. */
  readonly clientAddress: string | undefined = undefined;

  abstract waiters(): readonly Waiter[];

  /** Then it is too late to refuse it. */
  get isBegun(): boolean {
    return false;
  }

  get hasWaiters(): boolean {
    return this.waiters().length > 0;
  }
}

/** What the server does of its own accord. */
class Chore extends Work {
  waiters(): Waiter[] {
    return [this];
  }
}

/** What somebody has it write has his address's turns, but comes to its end though he hangs up. */
export class WriteWork extends Work {
  constructor(override readonly clientAddress: string) {
    super();
  }

  waiters(): string[] {
    return [this.clientAddress];
  }

  /** Half of it may be written. */
  override get isBegun(): boolean {
    return true;
  }
}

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

/** One answer for several who ask. It is made until the last of them has hung up. */
export class SharedWork extends Work {
  /** Told of everybody who joins: his turn may come earlier. */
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

/** Thrown into work that nobody waits for any more. */
export class AbandonedError extends Error {
  override readonly name = 'AbortError';
  override readonly message = 'Nobody waits for it any more';
}

const current = new AsyncLocalStorage<Work | undefined>();

export function currentWork(): Work {
  return current.getStore() ?? new Chore();
}

/** The address because of which something is done just now; none when the server acts of its own accord. */
export function currentClientAddress(): string | undefined {
  return current.getStore()?.clientAddress;
}

export function runInWorkContext<Result>(work: Work, job: () => Result): Result {
  return current.run(work, job);
}

/** For what all will want: it goes on when whoever asked for it hangs up. */
export function runDetached<Result>(job: () => Result): Result {
  return current.run(undefined, job);
}

/** A line may have closed before its answer hears of it. */
export function hasDisconnected(raw: ServerResponse): boolean {
  return raw.destroyed || raw.req.socket.destroyed;
}

declare module 'fastify' {
  interface FastifyContextConfig {
    /** It writes nothing, whatever its method. */
    onlyAsks?: true;
  }
}

export function trackWaitingClients(server: FastifyInstance): void {
  server.addHook('preHandler', ({ ip, method, routeOptions }, { raw }, done) => {
    const onlyAsks = method === 'GET' || method === 'HEAD' || routeOptions.config.onlyAsks;
    runInWorkContext(onlyAsks ? new ResponseWork(clientAddressOf(ip), raw) : new WriteWork(clientAddressOf(ip)), done);
  });
}
