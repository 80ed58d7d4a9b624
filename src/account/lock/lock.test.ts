// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { native } from '../../foundation/native';
import { store } from '../../foundation/store';
import { startMeasuringInactivity, lockAfterInactivity, startAutoLock } from './auto-lock';
import { askForFingerprint } from './fingerprint';
import {
  getAutoLockDelay,
  updatePinRecord,
  isFingerprintUnlockOn,
  countWrongPin,
  resetWrongPinCount,
  isWeakPin,
  isPinSet,
  removePin,
  savePin,
  setAutoLockDelay,
  verifyPin,
  getPinRetryDelayMs,
} from './pin-record';
import { showLockScreen } from './screen';

// `auto-lock` gets this mock too, so the tests can count how often it tries to lock.
vi.mock('./screen', () => ({ showLockScreen: vi.fn<() => void>() }));

const later = (ms: number) => vi.advanceTimersByTime(ms);
/**
 * Changes the system clock by `by` milliseconds, as a user can. The elapsed time that `performance.now` measures stays
 * the same.
 */
const setClock = (by: number) => vi.setSystemTime(Date.now() + by);

beforeEach(async () => {
  // Only the two clocks are faked. `setTimeout` stays real until a test fakes it as well.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  // `savePin` keeps the settings of an existing record, so the old one must go first for each test
  // to start with the defaults.
  removePin();
  await savePin('2580');
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.mocked(showLockScreen).mockClear();
});

test('a changed PIN keeps the fingerprint setting and the lock delay, and a PIN record of another version is ignored', async () => {
  expect([isFingerprintUnlockOn(), getAutoLockDelay()]).toEqual([false, 60]);
  updatePinRecord({ bio: true });
  setAutoLockDelay(300);
  await savePin('135790');
  expect([await verifyPin('135790'), await verifyPin('2580'), isFingerprintUnlockOn(), getAutoLockDelay()]).toEqual([
    true,
    false,
    true,
    300,
  ]);
  store.saveAux('qz-lock', { ...store.loadAux<object>('qz-lock'), v: 2 });
  expect(isPinSet()).toBe(false);
});

test('repeated digits and sequences are weak PINs, but a sequence that continues from 9 to 0 isn’t', () => {
  // In 8901 the step from 9 to 0 breaks the sequence.
  expect(['0000', '3456', '876543', '8901', '2580'].map(isWeakPin)).toEqual([true, true, true, false, false]);
});

test.each([true, false])(
  'the wait after wrong PINs doubles from the fifth one up to 32 minutes (the record can be saved: %s)',
  (writes) => {
    // The count must then work from memory alone.
    if (!writes) vi.spyOn(store, 'saveAux').mockReturnValue(false);
    const seconds = Array.from({ length: 12 }, () => {
      countWrongPin();
      return getPinRetryDelayMs() / 1000;
    });
    // The fifth wrong PIN costs 30 seconds, and six doublings give 1920 seconds at the eleventh.
    // The twelfth adds nothing.
    expect(seconds).toEqual([0, 0, 0, 0, 30, 60, 120, 240, 480, 960, 1920, 1920]);
    resetWrongPinCount();
    expect(getPinRetryDelayMs()).toBe(0);
  },
);

test.each([-86_400_000, 86_400_000])(
  'changing the clock by %i ms neither shortens nor extends the wait after wrong PINs',
  (by) => {
    for (let i = 0; i < 5; i++) countWrongPin();
    setClock(by);
    expect(getPinRetryDelayMs()).toBe(30_000);
    later(30_000);
    expect(getPinRetryDelayMs()).toBe(0);
  },
);

test('the wait after wrong PINs continues after a restart, even if the clock was changed', async () => {
  // The sixth wrong PIN starts a wait of 60 seconds, of which 40 are left after the next line.
  for (let i = 0; i < 6; i++) countWrongPin();
  later(20_000);
  expect(getPinRetryDelayMs()).toBe(40_000);
  setClock(86_400_000);
  // The next import then runs the module anew, with none of its variables kept, as after a
  // restart.
  vi.resetModules();
  const restarted = await import('./pin-record');
  expect(restarted.getPinRetryDelayMs()).toBe(40_000);
  later(40_000);
  expect(restarted.getPinRetryDelayMs()).toBe(0);
  vi.resetModules();
  expect((await import('./pin-record')).getPinRetryDelayMs()).toBe(0);
});

// The default delay is 60 seconds. In the third case the clock shows only 30 seconds (3600 −
// 3570), but the running time shows the full hour, and the longer one counts. In the last case the
// clock is behind the start, which counts as infinite.
test.each([
  [59_999, 0, 0],
  [60_000, 0, 1],
  [3_600_000, -3_570_000, 1],
  [0, -1000, 1],
])('returning to the app after %i ms, with the clock changed by %i ms, locks it %i times', (away, by, locks) => {
  startMeasuringInactivity();
  later(away);
  setClock(by);
  // A second signal for the same absence must not restart the stopwatch, and the second return
  // below must find it stopped.
  startMeasuringInactivity();
  lockAfterInactivity();
  lockAfterInactivity();
  expect(showLockScreen).toHaveBeenCalledTimes(locks);
});

test.each([
  [10_000, false, 0],
  [86_400_000, false, 1],
  // In these two cases the system ends the prompt before it reports that the app is active again.
  [10_000, true, 0],
  [86_400_000, true, 1],
])(
  'returning to the app after %i ms from a fingerprint prompt (the prompt ends first: %s) locks it %i times',
  async (away, first, locks) => {
    // With no delay any measured absence would lock, so only the rule for fingerprint prompts can
    // prevent it.
    setAutoLockDelay(0);
    const ends: ((answer: { status: number; text: null }) => void)[] = [];
    // The prompt stays open until the test calls `end`.
    vi.spyOn(native, 'call').mockReturnValue(new Promise((done) => ends.push(done)));
    const asked = askForFingerprint();
    const end = (): Promise<unknown> => {
      ends[0]?.({ status: 0, text: null });
      return asked;
    };
    startMeasuringInactivity();
    later(away);
    if (first) await end();
    lockAfterInactivity();
    expect(showLockScreen).toHaveBeenCalledTimes(locks);
    // Also ends a prompt that is still open, because `isPromptOpen` would otherwise stay true for
    // the next tests. A second call does no harm, as a promise settles only once.
    await end();
  },
);

// After a failed prompt, 1000 ms is within the 1500 ms allowed for the return, and 60,000 ms
// isn't. A successful prompt stops the stopwatch itself, so even after 5000 ms there is no absence
// to judge.
test.each([
  ['the end of the prompt doesn’t lock the app', 0, 1000, 0],
  ['a late report of the end doesn’t lock the app either', 1, 5000, 0],
  ['leaving the app during the prompt locks it', 0, 60_000, 1],
])('a fingerprint prompt makes the app inactive: %s', async (_, status, away, locks) => {
  setAutoLockDelay(0);
  vi.spyOn(native, 'call').mockImplementation(async () => {
    startMeasuringInactivity();
    return { status } as never;
  });
  await askForFingerprint();
  vi.advanceTimersByTime(away);
  lockAfterInactivity();
  expect(showLockScreen).toHaveBeenCalledTimes(locks);
});

test('if the native host returns no lock record at the start, the app tries to lock again after a second', () => {
  // Fakes `setTimeout` too, which the second attempt to lock uses.
  vi.useFakeTimers();
  native.available = true;
  const read = vi.spyOn(store, 'loadAux').mockReturnValue(null);
  startAutoLock();
  // The record is readable again before the second attempt. `startAutoLock` has already scheduled
  // it, so resetting `native.available` doesn't cancel it.
  read.mockRestore();
  native.available = false;
  expect(showLockScreen).toHaveBeenCalledTimes(1);
  later(1000);
  expect(showLockScreen).toHaveBeenCalledTimes(2);
});
