import { expect, test, vi } from 'vitest';
import { Life } from './life';

test('all that began is undone once, the last first, though a step throws; no timer outlives it', () => {
  vi.useFakeTimers();
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  const undone: string[] = [];
  const life = new Life();
  const [early, child] = [life.child(), life.child()];
  early.add(() => undone.push('early'));
  child.add(() => undone.push('child'));
  child.after(10, () => undone.push('timer'));
  life.add(() => JSON.parse('{'));
  life.add(() => undone.push('last'));
  early.end();
  life.end();
  life.end();
  life.add(() => undone.push('late'));
  vi.runAllTimers();
  expect([undone, errors.mock.calls.length]).toEqual([['early', 'last', 'child', 'late'], 1]);
  vi.useRealTimers();
});
