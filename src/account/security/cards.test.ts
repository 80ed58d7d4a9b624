// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { SecurityCardDataLoader } from './cards';

test('a card reloads its data whenever its page is opened, and never sends two requests at once', async () => {
  const answers = ['first', 'second'].map((data) => Promise.resolve({ data }));
  const ask = vi.fn<() => Promise<{ data: string }>>(() => answers.shift() ?? Promise.reject(new Error('silent')));
  const told = new SecurityCardDataLoader(ask, []);
  told.loadIfMissing();
  told.refresh();
  await vi.waitFor(() => expect(told.data?.data).toBe('first'));
  told.loadIfMissing();
  expect(ask).toHaveBeenCalledTimes(1);
  told.refresh();
  await vi.waitFor(() => expect(told.data?.data).toBe('second'));
  // The old data stay visible if a request fails.
  await told.load(true);
  expect([told.data?.data, told.error]).toEqual(['second', '']);
});
