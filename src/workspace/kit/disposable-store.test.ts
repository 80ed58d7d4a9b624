import { expect, test, vi } from 'vitest';
import { throttleUpdates } from './events';
import { DisposableStore } from './disposable-store';

test('cleanup functions run once, in reverse order, even if one throws, and timers are cancelled', () => {
  vi.useFakeTimers();
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  const undone: string[] = [];
  const disposables = new DisposableStore();
  const [early, child] = [disposables.createChild(), disposables.createChild()];
  early.add(() => undone.push('early'));
  child.add(() => undone.push('child'));
  child.setTimeout(10, () => undone.push('timer'));
  disposables.add(() => JSON.parse('{'));
  disposables.add(() => undone.push('last'));
  early.dispose();
  disposables.dispose();
  disposables.dispose();
  disposables.add(() => undone.push('late'));
  vi.runAllTimers();
  expect([undone, errors.mock.calls.length]).toEqual([['early', 'last', 'child', 'late'], 1]);
  vi.useRealTimers();
});

test('of several quick price updates the first is drawn at once and the last after a delay, but none after disposal', () => {
  vi.useFakeTimers();
  const disposables = new DisposableStore();
  const drawn: number[] = [];
  let price = 0;
  const tick = throttleUpdates(disposables, () => drawn.push(price));
  for (price of [1, 2, 3]) tick();
  expect(drawn).toEqual([1]);
  vi.advanceTimersByTime(1000);
  for (price of [4, 5]) tick();
  expect(drawn).toEqual([1, 3]);
  vi.advanceTimersByTime(1000);
  for (price of [6, 7]) tick();
  disposables.dispose();
  vi.runAllTimers();
  expect(drawn).toEqual([1, 3, 5]);
  vi.useRealTimers();
});
