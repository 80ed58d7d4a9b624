/**
 * Gives the whole process simulated time and seeded random numbers, including the app's real server and the devices'
 * databases.
 */
import crypto from 'node:crypto';
import { syncBuiltinESMExports } from 'node:module';
import { SeededRandom } from './seeded-random';
import type { SimulatedClock } from './simulated-clock';

/** Returns a `Date` class whose current time is the time of the simulated clock. */
export function createDateClass(clock: Pick<SimulatedClock, 'now'>): DateConstructor {
  return class extends Date {
    constructor(...given: []) {
      super(...((given.length > 0 ? given : [clock.now]) as []));
    }
    static override now(): number {
      return clock.now;
    }
  } as unknown as DateConstructor;
}

type Secrets = Record<'randomBytes' | 'randomInt', unknown>;

/**
 * Returns replacements for the random functions of `node:crypto`. The server's ids and secrets then come from a seed,
 * so that each run is the same.
 */
function createSeededSecrets(chance: SeededRandom): Secrets {
  return {
    randomBytes: (count: number) => Buffer.from(Array.from({ length: count }, () => chance.integer(0, 255))),
    randomInt: (end: number) => chance.integer(0, end - 1),
  };
}

function replaceSecrets(secrets: Secrets): void {
  Object.assign(crypto, secrets);
  syncBuiltinESMExports();
}

/**
 * Returns a `structuredClone` that doesn't copy strings, because they can't change. This saves time in the databases.
 */
function skipCopyingTexts(copy: typeof structuredClone): typeof structuredClone {
  return (value, options) => (typeof value === 'string' ? value : copy(value, options));
}

/** Replaces the time and the random numbers of the process. Returns a function that restores the real ones. */
export function simulateProcessTime(clock: SimulatedClock, seed: number): () => void {
  const { Date: date, setImmediate: immediately, structuredClone: copy } = globalThis;
  const awaited = (run: (...given: unknown[]) => void, ...given: unknown[]): NodeJS.Immediate => {
    clock.pendingImmediates++;
    return immediately(() => {
      clock.pendingImmediates--;
      run(...given);
    });
  };
  const { randomBytes, randomInt } = crypto;
  const zone = process.env['TZ'];
  replaceSecrets(createSeededSecrets(new SeededRandom(seed)));
  globalThis.Date = createDateClass(clock);
  globalThis.setImmediate = awaited as typeof setImmediate;
  globalThis.structuredClone = skipCopyingTexts(copy);
  return () => {
    replaceSecrets({ randomBytes, randomInt });
    Object.assign(globalThis, { Date: date, setImmediate: immediately, structuredClone: copy });
    if (zone === undefined) delete process.env['TZ'];
    else process.env['TZ'] = zone;
  };
}
