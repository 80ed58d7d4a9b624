import { FairQueue } from './fair-queue';
import { SharedWork, type Waiter, currentWork } from './work';

interface Limits {
  /** Jobs that are done at the same time, in all and of one address. */
  atOnce: number;
  ofOne: number;
  /** How many more an address may have in line. */
  waiting?: number;
}

/** For what others do for the server, as an exchange that answers: few at once, and of each address in turn. */
export class ConcurrencyLimiter {
  private readonly line: FairQueue;
  /** Whose jobs are being done. */
  private readonly working: Waiter[] = [];

  constructor(private readonly limits: Limits) {
    this.line = new FairQueue(limits.waiting ?? 20);
  }

  /** Whoever hangs up leaves the line. */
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
    const mayGo = (waiter: Waiter) => this.working.filter((other) => other === waiter).length < ofOne;
    while (this.working.length < atOnce) {
      const waiter = this.line.next(mayGo);
      if (waiter === undefined) return;
      this.working.push(waiter);
    }
  }
}
