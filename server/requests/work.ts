/**
 * For whom the server works just now. Work finds it in its asynchronous context, so no path has to hand it on, and none
 * can forget to: what takes long (`database/pace.ts`) stands in the line of the address that waits for it, and ends once
 * nobody does.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import type { ServerResponse } from 'node:http';
import type { FastifyInstance } from 'fastify';
import { siteOf } from './caller';

/** The address of somebody who waits; or the work itself, when the server does it of its own accord. */
export type Waiter = string | Work;

export abstract class Work {
  private static begun = 0;
  /** Counted: older work has a lower one. */
  readonly number = Work.begun++;

  abstract waiters(): readonly Waiter[];

  /** Then it is too late to refuse it. */
  get isBeingSent(): boolean {
    return false;
  }

  get isWanted(): boolean {
    return this.waiters().length > 0;
  }
}

/** What the server does of its own accord, and what somebody has it write: it comes to its end whoever waits. */
class Chore extends Work {
  waiters(): Waiter[] {
    return [this];
  }
}

export class Answer extends Work {
  constructor(
    private readonly site: string,
    private readonly raw: ServerResponse,
  ) {
    super();
  }

  waiters(): string[] {
    return hasHungUp(this.raw) ? [] : [this.site];
  }

  override get isBeingSent(): boolean {
    return this.raw.headersSent;
  }
}

/** One answer for several who ask. It is made until the last of them has hung up. */
export class Shared extends Work {
  /** Told of everybody who joins: his turn may come earlier. */
  onJoin?: () => void;
  private readonly parts = [workNow()];

  waiters(): Waiter[] {
    return [...new Set(this.parts.flatMap((part) => part.waiters()))];
  }

  join(): void {
    this.parts.push(workNow());
    this.onJoin?.();
  }
}

/** Thrown into work that nobody waits for any more. */
export class Unwanted extends Error {
  override readonly name = 'AbortError';
  override readonly message = 'Nobody waits for it any more';
}

const current = new AsyncLocalStorage<Work | undefined>();

export function workNow(): Work {
  return current.getStore() ?? new Chore();
}

export function workFor<Result>(work: Work, job: () => Result): Result {
  return current.run(work, job);
}

/** For what all will want, and for what is written: it goes on when whoever asked for it hangs up. */
export function forEverybody<Result>(job: () => Result): Result {
  return current.run(undefined, job);
}

/** A line may have closed before its answer hears of it. */
export function hasHungUp(raw: ServerResponse): boolean {
  return raw.destroyed || raw.req.socket.destroyed;
}

declare module 'fastify' {
  interface FastifyContextConfig {
    /** It writes nothing, whatever its method. */
    onlyAsks?: true;
  }
}

export function knowWhoWaits(server: FastifyInstance): void {
  server.addHook('preHandler', ({ ip, method, routeOptions }, { raw }, done) => {
    const onlyAsks = method === 'GET' || method === 'HEAD' || routeOptions.config.onlyAsks;
    if (onlyAsks) workFor(new Answer(siteOf(ip), raw), done);
    else forEverybody(done);
  });
}
