// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { native } from '../../foundation/native';
import { store } from '../../foundation/store';
import { openStorageWithHelpIfSlow } from './open-storage';

/**
 * Clicks the button with exactly this text. If there is none, nothing happens, and only a later
 * expectation fails. Advancing by 0 ms lets pending promise callbacks run before the test goes on.
 */
async function press(name: string): Promise<void> {
  [...document.querySelectorAll('button')].find((one) => one.textContent === name)?.click();
  await vi.advanceTimersByTimeAsync(0);
}

/**
 * Also empty when the splash element itself is gone.
 */
const splash = () => document.querySelector('#splash')?.textContent ?? '';

beforeEach(() => {
  vi.useFakeTimers();
  document.body.innerHTML = '<div id="splash"></div>';
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  // This is a plain assignment and not a mock, so restoring the mocks doesn't reset it.
  native.available = false;
});

test.each([
  [false, 'Браузер не открывает ваши записи'],
  [true, 'Файл с записями не читается'],
])(
  'the start waits for the stored diary and says so if that takes long (in a native host: %s)',
  async (host, title) => {
    native.available = host;
    // Holds the resolver of the pending `open`, so that the test decides when the storage answers.
    const answers: (() => void)[] = [];
    vi.spyOn(store, 'open').mockReturnValue(new Promise((done) => answers.push(done)));
    const started = openStorageWithHelpIfSlow();
    await vi.advanceTimersByTimeAsync(6000);
    expect(splash()).toContain(title);
    answers[0]?.();
    await started;
    expect(splash()).toBe('');
  },
);

test('a user can start anew if the native host’s file never loads, but only after confirming', async () => {
  native.available = true;
  vi.spyOn(store, 'open').mockReturnValue(new Promise(() => {}));
  const done = vi.fn<() => void>();
  // Not awaited, because it stays pending until the user confirms.
  void openStorageWithHelpIfSlow().then(done);
  await vi.advanceTimersByTimeAsync(6000);
  await press('Начать заново');
  expect(splash()).toContain('пустой портфель заменит его');
  await press('Отмена');
  // After the cancellation this press only asks again. The next one, on the button with the same
  // text, confirms and ends the wait.
  await press('Начать заново');
  expect(done).not.toHaveBeenCalled();
  await press('Начать заново');
  expect([done.mock.calls.length, splash()]).toEqual([1, '']);
});
