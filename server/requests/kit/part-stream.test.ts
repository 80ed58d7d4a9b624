/*
 * Counts, before each part is made, how many earlier parts are still in memory after a forced
 * garbage collection.
 */
import { once } from 'node:events';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { createOnDemandStream } from './part-stream';

test('a response in parts holds none of them in memory while it waits for the turn of the next one', async () => {
  // The flag is set while Node is already running, so `gc` is taken from a new context, which has
  // it as a global.
  setFlagsFromString('--expose-gc');
  const collect = runInNewContext('gc') as () => void;
  // Weak references let the parts be counted without keeping them alive.
  const read: WeakRef<Buffer>[] = [];
  const held: number[] = [];
  const next = (): Buffer | null => {
    collect();
    held.push(read.filter((part) => part.deref()).length);
    if (held.length > 5) return null;
    // This loop takes so long that the next part has to wait for other requests.
    for (const began = performance.now(); performance.now() - began < 5;);
    const part = Buffer.alloc(256 * 1024);
    read.push(new WeakRef(part));
    return part;
  };
  let size = 0;
  const answer = createOnDemandStream(next).on('data', ({ length }: Buffer) => (size += length));
  await once(answer, 'end');
  // Six calls: five give a part, and the sixth ends the stream with null.
  expect([size, held]).toEqual([5 * 256 * 1024, [0, 0, 0, 0, 0, 0]]);
});
