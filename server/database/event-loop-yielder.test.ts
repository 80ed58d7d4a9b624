import { EventEmitter } from 'node:events';
import { setImmediate } from 'node:timers/promises';
import type { FastifyInstance } from 'fastify';
import { expect, onTestFinished, test, vi } from 'vitest';
import { queueRequestsFairly } from '../requests/load-control/request-queue';
import { createEventLoopYielder } from './event-loop-yielder';

test('a hundred long jobs let other requests run as often as one does, and all of them finish', async () => {
  let clock = 0;
  const spy = vi.spyOn(performance, 'now').mockImplementation(() => clock);
  onTestFinished(() => spy.mockRestore());
  const steps: number[] = [];
  const job = async () => {
    const letOthersIn = createEventLoopYielder();
    for (let step = 0; step < 3; step++) {
      await letOthersIn();
      clock += 5;
      steps.push(step);
    }
  };
  const jobs = Promise.all(Array.from({ length: 100 }, job));
  await setImmediate();
  for (let before = steps.length; steps.length < 300; before = steps.length) {
    await setImmediate();
    expect(steps.length - before).toBeLessThanOrEqual(4);
  }
  await jobs;
});

test.each([
  ['while others have much to do', 1],
  ['while new connections are taken, which is quickly done', 0.05],
])('%s, a long job takes a small part of the time', async (_, turnMs) => {
  const server = new EventEmitter();
  queueRequestsFairly({ server, addHook: () => {} } as unknown as FastifyInstance);
  let clock = 0;
  const spy = vi.spyOn(performance, 'now').mockImplementation(() => clock);
  onTestFinished(() => spy.mockRestore());
  await setImmediate();
  let others = 0;
  const serve = (): void => {
    if (turnMs < 1) server.emit('connection');
    clock += turnMs;
    others += turnMs;
    next = globalThis.setImmediate(serve);
  };
  let next = globalThis.setImmediate(serve);
  const letOthersIn = createEventLoopYielder();
  for (let step = 0; step < 10; step++) {
    clock += 3;
    await letOthersIn();
  }
  clearImmediate(next);
  expect(others / (10 * 3)).toBeGreaterThan(4);
});
