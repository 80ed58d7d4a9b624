/*
 * Fills a buffer to exactly its maximum, once below 1 MiB (3,000 bytes) and once above it (2.5
 * MiB), so that both ways of storing chunks run.
 */
import { expect, test } from 'vitest';
import { ResponseBuffer } from './response-buffer';

test.each([
  ['short', 3, 1000],
  ['long', 40, 64 * 1024],
])('a %s answer comes together as it was sent, up to the last byte that it may have', (_, parts, length) => {
  const sent = Array.from({ length: parts }, (_, place) => Buffer.alloc(length, `part ${place}, `));
  const room = new ResponseBuffer(parts * length);
  for (const part of sent) room.add(part);
  expect(room.toBuffer().equals(Buffer.concat(sent))).toBe(true);
  expect(() => room.add(Buffer.from('!'))).toThrow('too large');
});
