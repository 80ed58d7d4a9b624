import { setImmediate } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { Turns } from './turns';

test('a caller with many jobs delays the others by one, even when one fails, and may not line up for ever', async () => {
  const turns = new Turns();
  const done: string[] = [];
  let atOnce = 0;
  const take = (caller: string) =>
    turns.take(caller, async () => {
      expect(++atOnce).toBe(1);
      await setImmediate();
      atOnce--;
      done.push(caller);
      if (done.length === 1) throw new Error('broken');
    });
  const greedy = Array.from({ length: 21 }, () => take('greedy'));
  expect(() => take('greedy')).toThrow(/waiting/);
  const guest = take('guest');
  expect((await Promise.allSettled(greedy)).filter(({ status }) => status === 'rejected')).toHaveLength(1);
  await guest;
  expect(done.indexOf('guest')).toBeLessThanOrEqual(2);
});
