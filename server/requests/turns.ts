import type { EventEmitter } from 'node:events';
import { type Pace, pace } from '../database/pace';
import { siteOf } from './caller';
import { Refusal } from './refusal';

/** Whoever waits for the answer: the handler's `reply`. */
export interface Asker {
  request: { ip: string };
  raw: EventEmitter & { destroyed: boolean };
}

interface Limits {
  /** Jobs that are done at the same time, in all and of one address. */
  atOnce?: number;
  ofOne?: number;
  /** How many more an address may have in line. */
  waiting?: number;
}

/**
 * For what costs much: few jobs at once, and of each address in turn, so that somebody with many jobs delays the others
 * by one. Whoever hangs up leaves the line, and a job that is under way ends at its next pause.
 */
export class Turns {
  private readonly lines = new Map<string, Set<() => Promise<void>>>();
  /** The addresses whose jobs are being done. */
  private readonly working: string[] = [];

  constructor(private readonly limits: Limits = {}) {}

  async take<Result>({ request, raw }: Asker, job: (pause: Pace) => Promise<Result>): Promise<Result> {
    const caller = siteOf(request.ip);
    const line = this.lines.get(caller) ?? new Set();
    if (line.size >= (this.limits.waiting ?? 20)) throw new Refusal(429, 'busy', 'Too much is waiting already');
    const gone = new AbortController();
    return new Promise((done, fail) => {
      const begin = () => job(pace(gone.signal)).then(done, fail);
      const leave = () => {
        line.delete(begin);
        gone.abort();
        fail(gone.signal.reason as Error);
      };
      if (raw.destroyed) return leave();
      raw.once('close', leave);
      this.lines.set(caller, line.add(begin));
      this.goOn();
    });
  }

  private goOn(): void {
    const { atOnce = 1, ofOne = atOnce } = this.limits;
    // Whoever has more to do stands at the end again, and the loop comes there too.
    for (const [caller, line] of this.lines) {
      if (this.working.length >= atOnce) return;
      if (this.working.filter((other) => other === caller).length >= ofOne) continue;
      this.lines.delete(caller);
      const [next] = line;
      if (!next) continue;
      line.delete(next);
      if (line.size > 0) this.lines.set(caller, line);
      this.working.push(caller);
      void next().finally(() => {
        this.working.splice(this.working.indexOf(caller), 1);
        this.goOn();
      });
    }
  }
}
