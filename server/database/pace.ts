import { setImmediate } from 'node:timers/promises';

const TURN_MS = 8;

/** The server has one thread. Long work goes in small steps, and awaits this between them to let others be served. */
export type Pace = () => Promise<void>;

export function pace(): Pace {
  let began = performance.now();
  return async () => {
    if (performance.now() - began < TURN_MS) return;
    await setImmediate();
    began = performance.now();
  };
}
