import { Readable } from 'node:stream';
import { createEventLoopYielder } from '../../database/event-loop-yielder';

/**
 * Creates a stream that reads each part only when the client is ready for it, and keeps no part in memory while it
 * waits. A stream made from a generator would keep the latest part, and thousands of waiting responses could fill the
 * memory.
 */
export function createOnDemandStream(readNextPart: () => Buffer | null): Readable {
  const yieldToOthers = createEventLoopYielder();
  let isBegun = false;
  return new Readable({
    highWaterMark: 0,
    read() {
      const ready = isBegun ? yieldToOthers() : Promise.resolve();
      isBegun = true;
      ready.then(() => this.push(readNextPart())).catch((error: Error) => this.destroy(error));
    },
  });
}
