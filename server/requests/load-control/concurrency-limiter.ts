import { FairQueue } from './fair-queue';
import { SharedTask, type Waiter, getCurrentTask } from './server-task';

interface Limits {
  /** How many jobs of all clients together may run at the same time. */
  maxRunning: number;
  maxRunningPerClient: number;
  /** How many jobs one client may have in the queue, besides its running ones. By default 20. */
  maxWaitingPerClient?: number;
}

/**
 * Limits how many jobs run at the same time, for example requests to an exchange. Clients take turns, so that one with
 * many jobs doesn't delay the others.
 */
export class ConcurrencyLimiter {
  private readonly queue: FairQueue;
  /**
   * One entry for each running job: the client that waits for the job, or the server's own task that needs its result.
   */
  private readonly running: Waiter[] = [];

  constructor(private readonly limits: Limits) {
    this.queue = new FairQueue(limits.maxWaitingPerClient ?? 20);
  }

  /**
   * Waits until the limits allow another job, then runs the job. Throws if the client has too many waiting jobs
   * already, unless the current task is a write request or has begun to send its response. Also throws if all clients
   * of the task disconnect before the job starts.
   */
  async run<Result>(job: () => Promise<Result>): Promise<Result> {
    const task = getCurrentTask();
    if (task instanceof SharedTask) task.onJoin = () => this.startNext();
    const turn = this.queue.enqueue(task);
    this.startNext();
    const waiter = await turn;
    try {
      return await job();
    } finally {
      this.running.splice(this.running.indexOf(waiter), 1);
      this.startNext();
    }
  }

  private startNext(): void {
    const { maxRunning, maxRunningPerClient } = this.limits;
    const canStart = (waiter: Waiter) => this.running.filter((other) => other === waiter).length < maxRunningPerClient;
    while (this.running.length < maxRunning) {
      const waiter = this.queue.startNext(canStart);
      if (waiter === undefined) return;
      this.running.push(waiter);
    }
  }
}
