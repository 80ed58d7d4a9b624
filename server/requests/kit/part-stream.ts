import { Readable } from 'node:stream';
import { createYielder } from '../../database/yielder';

/**
 * Creates a stream that reads each part only when it is needed, and holds none while it waits. A stream from a
 * generator would hold its last part, and thousands of waiting responses could fill the memory.
 */
export function createPartStream(next: () => Buffer | null): Readable {
  const letOthersIn = createYielder();
  let isBegun = false;
  return new Readable({
    highWaterMark: 0,
    read() {
      const turn = isBegun ? letOthersIn() : Promise.resolve();
      isBegun = true;
      turn.then(() => this.push(next())).catch((error: Error) => this.destroy(error));
    },
  });
}
