/*
 * Checks how jobs of several clients share the running places of a limiter. `run` gets only the
 * job, so each job is started inside a request task, which tells the limiter whose it is. The jobs
 * note their client's address when they begin or end, and the tests judge fairness by the order of
 * these notes.
 */
import type { ServerResponse } from 'node:http';
import { setImmediate } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { AsyncCache } from '../../async-cache';
import { getClientNetwork } from '../kit/client-info';
import { ConcurrencyLimiter } from './concurrency-limiter';
import { ReadRequestTask, runAsPartOfTask } from './server-task';

/**
 * Runs a job as part of a request from the client with this IP address. `raw.destroyed` says whether the client has
 * already disconnected.
 */
function as<Result>(ip: string, job: () => Result, raw = { destroyed: false }): Result {
  return runAsPartOfTask(
    new ReadRequestTask(getClientNetwork(ip), { req: { socket: {} }, ...raw } as ServerResponse),
    job,
  );
}

test('a client with many jobs delays the others by one, even if a job fails, and only some of its jobs may wait', async () => {
  const turns = new ConcurrencyLimiter({ maxRunning: 1, maxRunningPerClient: 1 });
  const done: string[] = [];
  let atOnce = 0;
  const take = (ip: string) =>
    as(ip, () =>
      turns.run(async () => {
        expect(++atOnce).toBe(1);
        await setImmediate();
        atOnce--;
        done.push(ip);
        // The first job fails after it has been noted; the others finish only if a failure gives
        // its place back.
        if (done.length === 1) throw new Error('broken');
      }),
    );
  const greedy = Array.from({ length: 21 }, () => take('greedy'));
  await expect(take('greedy')).rejects.toThrow(/waiting/);
  const guest = take('guest');
  // An overlapping job would fail its own check above and raise this count.
  expect((await Promise.allSettled(greedy)).filter(({ status }) => status === 'rejected')).toHaveLength(1);
  await guest;
  // At most two greedy jobs may end before the guest's, although twenty-one were there first.
  expect(done.indexOf('guest')).toBeLessThanOrEqual(2);
});

test('a client gets only its share of the running jobs, whichever of its addresses it uses, and others can run theirs', async () => {
  const turns = new ConcurrencyLimiter({ maxRunning: 4, maxRunningPerClient: 2 });
  const begun: string[] = [];
  const take = (ip: string) =>
    void as(ip, () =>
      turns.run(async () => {
        begun.push(ip);
        await new Promise(() => {});
      }),
    );
  const greedy = ['2001:db8:1:1::1', '2001:db8:1:2::1', '2001:db8:1:3::1'];
  for (const ip of [...greedy, '10.0.0.2', '10.0.0.3', '10.0.0.4']) take(ip);
  await setImmediate();
  expect(begun).toEqual([...greedy.slice(0, 2), '10.0.0.2', '10.0.0.3']);
});

test('a job that a second client also waits for can run in that client’s turn', async () => {
  const turns = new ConcurrencyLimiter({ maxRunning: 3, maxRunningPerClient: 1 });
  const recent = new AsyncCache<string>(1000, 10);
  const ask = (ip: string) => as(ip, () => recent.get('list', () => turns.run(async () => 'list')));
  void as('greedy', () => turns.run(() => new Promise(() => {})));
  void ask('greedy');
  await setImmediate();
  // The greedy client's only place is never freed, so an answer can come only if the shared job
  // runs on the guest's account.
  expect(await ask('guest')).toBe('list');
});

test('new clients can’t delay a waiting one forever', async () => {
  const turns = new ConcurrencyLimiter({ maxRunning: 1, maxRunningPerClient: 1 });
  const done: string[] = [];
  const take = (ip: string, next?: () => void) =>
    as(ip, () =>
      turns.run(async () => {
        next?.();
        await setImmediate();
        done.push(ip);
      }),
    );
  // Each newcomer's job brings in the next client before it ends, so an unseen client is waiting
  // at every change.
  const newcomer = (guest: number): void =>
    void take(`10.0.0.${guest}`, () => (guest < 20 ? newcomer(guest + 1) : undefined));
  const patient = [take('patient'), take('patient'), take('patient')];
  newcomer(0);
  await Promise.all(patient);
  // At most four newcomers may finish before the three patient jobs are done, out of 21 that would
  // come.
  expect(done.length).toBeLessThan(8);
});
