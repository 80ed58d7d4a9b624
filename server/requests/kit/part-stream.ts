import { Readable } from 'node:stream';
import { createYielder } from '../../database/yielder';

/**
 * An answer of many parts, each read in its turn and none ahead. While it waits it holds none, as one from a generator does
 * its last: of the thousands that a stranger may ask for at once those fill the memory.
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
