import { FairQueue } from './fair-queue';
import { SharedTask, type Waiter, getCurrentTask } from './server-task';

interface Limits {
  /** How many jobs may run at the same time. */
  maxRunning: number;
  maxRunningPerClient: number;
  /** How many more jobs one client may have waiting. By default 20. */
  maxWaitingPerClient?: number;
}

/**
 * Limits how many jobs run at the same time, for example requests to an exchange. Clients take turns, so that one with
 * many jobs doesn't delay the others.
 */
export class ConcurrencyLimiter {
  private readonly queue: FairQueue;
  /** For each running job, the client that waits for it. */
  private readonly running: Waiter[] = [];

  constructor(private readonly limits: Limits) {
    this.queue = new FairQueue(limits.maxWaitingPerClient ?? 20);
  }

  /**
   * Waits until the limits allow another job, then runs the job. Throws if the client has too many waiting jobs
   * already, unless the current task may already have written something. Also throws if all clients of the task
   * disconnect while the job waits.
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
