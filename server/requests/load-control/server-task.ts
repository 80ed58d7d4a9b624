/**
 * Tracks for which client the server is currently working. Long work (`database/event-loop-yielder.ts`) can therefore
 * take turns by client, and stop when all its clients have disconnected. The current task is stored in the asynchronous
 * context (`AsyncLocalStorage`), so it needn't be passed through every function.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import type { ServerResponse } from 'node:http';
import type { FastifyInstance } from 'fastify';
import { getClientNetwork } from '../kit/client-info';

/**
 * Who waits for a task, so that all clients can be served in turn: the network of a client, or the task itself if no
 * client has caused it.
 */
export type Waiter = string | ServerTask;

/** Something that the server is doing, with the clients that wait for it. */
export abstract class ServerTask {
  private static taskCount = 0;
  /** Older tasks have lower numbers. */
  readonly number = ServerTask.taskCount++;

  /**
   * The network of the client that caused the task, even if that client has disconnected. Undefined for the server's
   * own tasks.
   */
  readonly clientNetwork: string | undefined = undefined;

  abstract getWaiters(): readonly Waiter[];

  /** Whether the task may already have written data or sent a part of its response. It must not be refused then. */
  get isBegun(): boolean {
    return false;
  }

  get hasWaiters(): boolean {
    return this.getWaiters().length > 0;
  }
}

/** A task that no client has caused, such as a periodic job. */
class BackgroundTask extends ServerTask {
  getWaiters(): Waiter[] {
    return [this];
  }
}

/** The task of a request that writes something. It is always finished, even if the client disconnects. */
export class WriteRequestTask extends ServerTask {
  constructor(override readonly clientNetwork: string) {
    super();
  }

  getWaiters(): string[] {
    return [this.clientNetwork];
  }

  /** Always true: the request may already have written something, so the queue must not refuse it. */
  override get isBegun(): boolean {
    return true;
  }
}

/** The task of a request that only reads data. It can stop when its client disconnects. */
export class ReadRequestTask extends ServerTask {
  constructor(
    override readonly clientNetwork: string,
    private readonly response: ServerResponse,
  ) {
    super();
  }

  getWaiters(): string[] {
    return hasClientDisconnected(this.response) ? [] : [this.clientNetwork];
  }

  override get isBegun(): boolean {
    return this.response.headersSent;
  }
}

/**
 * A task whose result several requests can wait for. It is stopped early only if the clients of all these requests have
 * disconnected.
 */
export class SharedTask extends ServerTask {
  /** Called for each further request that waits for the result, because the task may then get an earlier turn. */
  onJoin?: () => void;
  override readonly clientNetwork = getCurrentClientNetwork();
  private readonly joinedTasks = [getCurrentTask()];

  getWaiters(): Waiter[] {
    return [...new Set(this.joinedTasks.flatMap((part) => part.getWaiters()))];
  }

  join(): void {
    this.joinedTasks.push(getCurrentTask());
    this.onJoin?.();
  }
}

/** Thrown in a task whose clients have all disconnected. */
export class ClientsDisconnectedError extends Error {
  override readonly name = 'AbortError';
  override readonly message = 'Nobody waits for it any more';
}

const taskContext = new AsyncLocalStorage<ServerTask | undefined>();

/** Returns the task to which the running code belongs. Outside any task, each call returns a new background task. */
export function getCurrentTask(): ServerTask {
  return taskContext.getStore() ?? new BackgroundTask();
}

/** Returns the network of the client for which the server is currently working; undefined for the server's own work. */
export function getCurrentClientNetwork(): string | undefined {
  return taskContext.getStore()?.clientNetwork;
}

export function runAsPartOfTask<Result>(task: ServerTask, job: () => Result): Result {
  return taskContext.run(task, job);
}

/** Runs a job as the server's own work, so that it continues after the client that caused it has disconnected. */
export function runEvenIfClientDisconnects<Result>(job: () => Result): Result {
  return taskContext.run(undefined, job);
}

/** Whether the client has disconnected. The socket can be closed before its response reports it. */
export function hasClientDisconnected(response: ServerResponse): boolean {
  return response.destroyed || response.req.socket.destroyed;
}

declare module 'fastify' {
  interface FastifyContextConfig {
    /** Whether the route only reads data, even though its method may be POST. */
    onlyAsks?: true;
  }
}

/**
 * Runs the handler of each request as a task of its client, which stops when the client disconnects unless the request
 * writes something.
 */
export function runRequestsAsServerTasks(server: FastifyInstance): void {
  server.addHook('preHandler', ({ ip, method, routeOptions }, { raw }, done) => {
    const onlyAsks = method === 'GET' || method === 'HEAD' || routeOptions.config.onlyAsks;
    runAsPartOfTask(
      onlyAsks ? new ReadRequestTask(getClientNetwork(ip), raw) : new WriteRequestTask(getClientNetwork(ip)),
      done,
    );
  });
}
