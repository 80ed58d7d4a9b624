/** While a life is played the whole process lives in it: the app's real server and the devices' databases as well. */
import type { Clock } from './clock';

/** The dates of a clock. */
export function datesOf(clock: Pick<Clock, 'now'>): DateConstructor {
  return class extends Date {
    constructor(...given: []) {
      super(...((given.length > 0 ? given : [clock.now]) as []));
    }
    static override now(): number {
      return clock.now;
    }
  } as unknown as DateConstructor;
}

/** Answers what gives the process its own time back. */
export function livesBy(clock: Clock): () => void {
  const { Date: date, setImmediate: immediately } = globalThis;
  const awaited = (run: (...given: unknown[]) => void, ...given: unknown[]): NodeJS.Immediate => {
    clock.outside++;
    return immediately(() => {
      clock.outside--;
      run(...given);
    });
  };
  const zone = process.env['TZ'];
  globalThis.Date = datesOf(clock);
  globalThis.setImmediate = awaited as typeof setImmediate;
  return () => {
    Object.assign(globalThis, { Date: date, setImmediate: immediately });
    if (zone === undefined) delete process.env['TZ'];
    else process.env['TZ'] = zone;
  };
}
