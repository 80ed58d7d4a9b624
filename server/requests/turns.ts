import { Refusal } from './refusal';

const MOST_WAITING = 20;

/**
 * For work that takes long: one job at a time, and of each caller in turn, so that somebody with many jobs delays the
 * others by one.
 */
export class Turns {
  private readonly lines = new Map<string, (() => Promise<void>)[]>();
  private working = false;

  take<Result>(caller: string, job: () => Promise<Result>): Promise<Result> {
    const line = this.lines.get(caller) ?? [];
    if (line.length >= MOST_WAITING) throw new Refusal(429, 'busy', 'Too much is waiting already');
    return new Promise((done, fail) => {
      line.push(() => job().then(done, fail));
      this.lines.set(caller, line);
      void this.work();
    });
  }

  private async work(): Promise<void> {
    if (this.working) return;
    this.working = true;
    // Whoever has more to do stands at the end again, and the loop comes there too.
    for (const [caller, line] of this.lines) {
      const next = line.shift();
      this.lines.delete(caller);
      if (line.length > 0) this.lines.set(caller, line);
      await next?.();
    }
    this.working = false;
  }
}
