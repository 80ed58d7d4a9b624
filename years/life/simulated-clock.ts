/** The time of a simulation. It jumps from one timer to the next and stands still while code runs. */

/** Something that sets timers, such as a running instance of the app. Its timers don't fire while `awake` is false. */
export interface TimerOwner {
  awake: boolean;
  /** Set when the owner's process has ended. Its timers then never fire again. */
  ended?: true;
  /**
   * Switches the Node process to the time zone of the owner's device. Called before the owner's code runs, for example
   * before each of its timers fires.
   */
  enter(): void;
}

interface Timer {
  id: number;
  at: number;
  every: number;
  run: () => void;
  owner: TimerOwner;
}

const { setImmediate: immediately } = globalThis;
const waitForMacrotask = (): Promise<void> => new Promise((done) => void immediately(done));

const SECOND_MS = 1000;
const LONGEST_WORK_MS = 600 * SECOND_MS;

export class SimulatedClock {
  /**
   * The number of `setImmediate` callbacks that haven't run yet. The databases and the app's real server use
   * `setImmediate`.
   */
  pendingImmediates = 0;
  /** Work that takes real time, such as encryption, in the order in which it began. */
  private readonly realWork: { ended: Promise<unknown>; tell: () => void }[] = [];
  private timers: Timer[] = [];
  private ids = 0;

  constructor(public now: number) {}

  setTimer(owner: TimerOwner, run: () => void, ms = 0, repeats = false): number {
    if (owner.ended) return 0;
    const wait = Math.max(1, Math.round(Number(ms) || 0));
    this.timers.push({ id: ++this.ids, at: this.now + wait, every: repeats ? wait : 0, run, owner });
    return this.ids;
  }

  clearTimer(id: number): void {
    const place = this.timers.findIndex((timer) => timer.id === id);
    if (place >= 0) this.timers.splice(place, 1);
  }

  stopTimers(owner: TimerOwner): void {
    owner.ended = true;
    this.timers = this.timers.filter((timer) => timer.owner !== owner);
  }

  /**
   * Waits for work that takes real time, such as encryption, while the simulated time stands still. Results arrive in
   * the order in which the work began, so that every run of a scenario is the same.
   */
  async waitForRealWork<Result>(work: Promise<Result>): Promise<Result> {
    const ended = work.catch(() => null);
    await new Promise<void>((tell) => void this.realWork.push({ ended, tell }));
    return work;
  }

  /** Waits until all work is done that needs no simulated time. */
  async waitForPendingWork(): Promise<void> {
    for (;;) {
      do await waitForMacrotask();
      while (this.pendingImmediates > 0);
      const next = this.realWork.shift();
      if (!next) return;
      await next.ended;
      next.tell();
    }
  }

  /**
   * Lets simulated time pass until `work` is done, and returns its result. Throws an error if that takes more than ten
   * simulated minutes.
   */
  async advanceUntilDone<Result>(work: Promise<Result>): Promise<Result> {
    const state = { ended: false };
    const end = (): void => void (state.ended = true);
    work.then(end, end);
    for (let waited = 0; !state.ended; waited += SECOND_MS) {
      if (waited > LONGEST_WORK_MS) throw new Error('It goes on for longer than anybody waits');
      await this.advance(SECOND_MS);
    }
    return work;
  }

  private findNextTimer(until: number): Timer | undefined {
    let first: Timer | undefined;
    for (const timer of this.timers) {
      if (timer.owner.awake && timer.at <= until && (!first || timer.at < first.at)) first = timer;
    }
    return first;
  }

  async advance(ms: number): Promise<void> {
    const end = this.now + ms;
    await this.waitForPendingWork();
    for (let timer = this.findNextTimer(end); timer; timer = this.findNextTimer(end)) {
      this.now = Math.max(this.now, timer.at);
      if (timer.every) timer.at = this.now + timer.every;
      else this.clearTimer(timer.id);
      timer.owner.enter();
      timer.run();
      await this.waitForPendingWork();
    }
    this.now = end;
  }
}
