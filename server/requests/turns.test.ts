import { EventEmitter } from 'node:events';
import { setImmediate } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { Recent } from '../recent';
import { type Asker, Turns } from './turns';

const asker = (ip: string): Asker => ({
  request: { ip },
  raw: Object.assign(new EventEmitter(), { destroyed: false }),
});

test('a caller with many jobs delays the others by one, even when one fails, and may not line up for ever', async () => {
  const turns = new Turns();
  const done: string[] = [];
  let atOnce = 0;
  const take = (ip: string) =>
    turns.take(asker(ip), async () => {
      expect(++atOnce).toBe(1);
      await setImmediate();
      atOnce--;
      done.push(ip);
      if (done.length === 1) throw new Error('broken');
    });
  const greedy = Array.from({ length: 21 }, () => take('greedy'));
  await expect(take('greedy')).rejects.toThrow(/waiting/);
  const guest = take('guest');
  expect((await Promise.allSettled(greedy)).filter(({ status }) => status === 'rejected')).toHaveLength(1);
  await guest;
  expect(done.indexOf('guest')).toBeLessThanOrEqual(2);
});

test('of many places one guest gets his share, whatever he calls himself, and the others stay free', async () => {
  const turns = new Turns({ atOnce: 4, ofOne: 2 });
  const begun: string[] = [];
  const take = (ip: string) =>
    void turns.take(asker(ip), async () => {
      begun.push(ip);
      await new Promise(() => {});
    });
  const greedy = ['2001:db8:1:1::1', '2001:db8:1:2::1', '2001:db8:1:3::1'];
  for (const ip of [...greedy, '10.0.0.2', '10.0.0.3', '10.0.0.4']) take(ip);
  expect(begun).toEqual([...greedy.slice(0, 2), '10.0.0.2', '10.0.0.3']);
});

test('whoever hangs up leaves the line or ends the work, and whoever wants the same still gets it', async () => {
  const turns = new Turns();
  const recent = new Recent<string>(1000, 10);
  let steps = 0;
  const ask = (who: Asker, key: string) =>
    recent.inTurn(turns, who, key, async (pause) => {
      for (let i = 0; i < 5; i++) {
        steps++;
        await setImmediate();
        await pause();
      }
      return key;
    });
  const [gone, waiting, guest, late] = ['a', 'b', 'c', 'd'].map(asker) as [Asker, Asker, Asker, Asker];
  const answers = Promise.allSettled([ask(gone, 'sum'), ask(waiting, 'other'), ask(guest, 'sum'), ask(late, 'sum')]);
  for (const { raw } of [gone, waiting]) raw.emit('close');
  expect(await answers).toMatchObject([
    { status: 'rejected' },
    { status: 'rejected' },
    { value: 'sum' },
    { value: 'sum' },
  ]);
  expect(steps).toBe(6);
});
