/** The time of a simulation. It jumps from one timer to the next and stands still while code runs. */

/** Whoever sets timers, for example a run of the app. While it isn't awake, its timers wait. */
export interface Runner {
  awake: boolean;
  /** Its process has ended, so none of its timers run any more. */
  ended?: true;
  /** Called before each timer: gives the process the time zone of this device. */
  enter(): void;
}

interface Timer {
  id: number;
  at: number;
  every: number;
  run: () => void;
  of: Runner;
}

const { setImmediate: immediately } = globalThis;
const macrotask = (): Promise<void> => new Promise((done) => void immediately(done));

const SECOND = 1000;
const LONGEST = 600 * SECOND;

export class Clock {
  /** Callbacks of `setImmediate` that wait to run. The databases and the app's real server use them. */
  turns = 0;
  /** Work that takes real time, such as encryption, in the order in which it began. */
  private readonly works: { ended: Promise<unknown>; tell: () => void }[] = [];
  private timers: Timer[] = [];
  private ids = 0;

  constructor(public now: number) {}

  set(owner: Runner, run: () => void, ms = 0, repeats = false): number {
    if (owner.ended) return 0;
    const wait = Math.max(1, Math.round(Number(ms) || 0));
    this.timers.push({ id: ++this.ids, at: this.now + wait, every: repeats ? wait : 0, run, of: owner });
    return this.ids;
  }

  clear(id: number): void {
    const place = this.timers.findIndex((timer) => timer.id === id);
    if (place >= 0) this.timers.splice(place, 1);
  }

  end(owner: Runner): void {
    owner.ended = true;
    this.timers = this.timers.filter((timer) => timer.of !== owner);
  }

  /**
   * Waits for real work while the simulated time stands still. Results arrive in the order in which the work began, so
   * that each run is the same.
   */
  async awaits<Result>(work: Promise<Result>): Promise<Result> {
    const ended = work.catch(() => null);
    await new Promise<void>((tell) => void this.works.push({ ended, tell }));
    return work;
  }

  /** Waits until all work is done that needs no simulated time. */
  async settled(): Promise<void> {
    for (;;) {
      do await macrotask();
      while (this.turns > 0);
      const next = this.works.shift();
      if (!next) return;
      await next.ended;
      next.tell();
    }
  }

  /** Lets simulated time pass until the work is done. */
  async during<Result>(work: Promise<Result>): Promise<Result> {
    const state = { ended: false };
    const end = (): void => void (state.ended = true);
    work.then(end, end);
    for (let waited = 0; !state.ended; waited += SECOND) {
      if (waited > LONGEST) throw new Error('It goes on for longer than anybody waits');
      await this.pass(SECOND);
    }
    return work;
  }

  private next(until: number): Timer | undefined {
    let first: Timer | undefined;
    for (const timer of this.timers) {
      if (timer.of.awake && timer.at <= until && (!first || timer.at < first.at)) first = timer;
    }
    return first;
  }

  async pass(ms: number): Promise<void> {
    const end = this.now + ms;
    await this.settled();
    for (let timer = this.next(end); timer; timer = this.next(end)) {
      this.now = Math.max(this.now, timer.at);
      if (timer.every) timer.at = this.now + timer.every;
      else this.clear(timer.id);
      timer.of.enter();
      timer.run();
      await this.settled();
    }
    this.now = end;
  }
}
