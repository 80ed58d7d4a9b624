import { setImmediate } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { pace } from './pace';

test('a hundred long jobs let others in as often as one does, and all come to their end', async () => {
  let clock = 0;
  const spy = vi.spyOn(performance, 'now').mockImplementation(() => clock);
  onTestFinished(() => spy.mockRestore());
  const steps: number[] = [];
  const job = async () => {
    const letOthersIn = pace();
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
