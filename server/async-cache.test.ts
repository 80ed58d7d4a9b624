import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { HOUR } from '../src/foundation/time/durations';
import { AsyncCache } from './async-cache';

test('a value is cached for a moment only, even if the clock is set back', async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 2, 1), toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const prices = new AsyncCache<number>(1000, 10);
  let price = 0;
  const ask = (): Promise<number> => prices.get('BTCUSDT', async () => ++price);

  expect(await Promise.all([ask(), ask()])).toEqual([1, 1]);
  expect(await ask()).toBe(1);
  vi.setSystemTime(Date.now() - HOUR);
  expect(await ask()).toBe(2);
  vi.setSystemTime(Date.now() + 1000);
  expect(await ask()).toBe(3);
});

test('the oldest values are removed when all together exceed the maximum weight', async () => {
  const lists = new AsyncCache<string>(1000, 10, { weight: ({ length }) => length });
  const made: string[] = [];
  const ask = (text: string) => lists.get(text, async () => (made.push(text), text));
  for (const text of ['1234', '12345', '123', '12345', '1234', 'more than ten', 'more than ten']) await ask(text);
  expect(made).toEqual(['1234', '12345', '123', '1234', 'more than ten', 'more than ten']);
});

test('requests that have waited for the same value continue one after the other, with other requests in between', async () => {
  const answers = new AsyncCache<string>(1000, 10);
  let served = 0;
  const others = setInterval(() => served++, 0);
  onTestFinished(() => clearInterval(others));
  const goOn = async (): Promise<number> => {
    await answers.get('list', () => sleep(10, 'long'));
    // This loop simulates the time that each request needs to process the shared value.
    for (const end = performance.now() + 2; performance.now() < end;);
    return served;
  };
  expect(new Set(await Promise.all(Array.from({ length: 20 }, goOn))).size).toBeGreaterThan(10);
});
