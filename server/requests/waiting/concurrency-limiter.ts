import { FairQueue } from './fair-queue';
import { SharedWork, type Waiter, currentWork } from './work';

interface Limits {
  /** How many jobs may run at the same time, in total and for one client. */
  atOnce: number;
  ofOne: number;
  /** How many more jobs one client may have waiting. By default 20. */
  waiting?: number;
}

/**
 * Limits how many jobs run at the same time, for example requests to an exchange. Clients take turns, so that one with
 * many jobs doesn't delay the others.
 */
export class ConcurrencyLimiter {
  private readonly line: FairQueue;
  /** The clients whose jobs are running. */
  private readonly working: Waiter[] = [];

  constructor(private readonly limits: Limits) {
    this.line = new FairQueue(limits.waiting ?? 20);
  }

  /** Waits for a free place, then runs the job. A job is dropped when its client disconnects while it waits. */
  async take<Result>(job: () => Promise<Result>): Promise<Result> {
    const work = currentWork();
    if (work instanceof SharedWork) work.onJoin = () => this.goOn();
    const turn = this.line.enqueue(work);
    this.goOn();
    const waiter = await turn;
    try {
      return await job();
    } finally {
      this.working.splice(this.working.indexOf(waiter), 1);
      this.goOn();
    }
  }

  private goOn(): void {
    const { atOnce, ofOne } = this.limits;
    const canStart = (waiter: Waiter) => this.working.filter((other) => other === waiter).length < ofOne;
    while (this.working.length < atOnce) {
      const waiter = this.line.next(canStart);
      if (waiter === undefined) return;
      this.working.push(waiter);
    }
  }
}
