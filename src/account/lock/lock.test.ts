// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { native } from '../../foundation/native';
import { store } from '../../foundation/store';
import { paused, resumed, start } from './auto-lock';
import { askForFingerprint } from './fingerprint';
import {
  after,
  updatePinRecord,
  bio,
  countWrongPin,
  resetWrongPinCount,
  isWeakPin,
  on,
  removePin,
  savePin,
  setAfter,
  verify,
  getPinRetryDelayMs,
} from './pin-record';
import { lockNow } from './screen';

vi.mock('./screen', () => ({ lockNow: vi.fn<() => void>() }));

const later = (ms: number) => vi.advanceTimersByTime(ms);
/** Time passes as it always does; the clock alone is put forward or back. */
const setClock = (by: number) => vi.setSystemTime(Date.now() + by);

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  removePin();
  await savePin('2580');
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.mocked(lockNow).mockClear();
});

test('a changed PIN keeps the fingerprint and the delay; a record of another version is no lock', async () => {
  expect([bio(), after()]).toEqual([false, 60]);
  updatePinRecord({ bio: true });
  setAfter(300);
  await savePin('135790');
  expect([await verify('135790'), await verify('2580'), bio(), after()]).toEqual([true, false, true, 300]);
  store.saveAux('qz-lock', { ...store.loadAux<object>('qz-lock'), v: 2 });
  expect(on()).toBe(false);
});

test('runs and repeats are too simple, a run that wraps is not', () => {
  expect(['0000', '3456', '876543', '8901', '2580'].map(isWeakPin)).toEqual([true, true, true, false, false]);
});

test.each([true, false])(
  'the wait doubles from the fifth wrong PIN to 32 minutes (the storage writes: %s)',
  (writes) => {
    if (!writes) vi.spyOn(store, 'saveAux').mockReturnValue(false);
    const seconds = Array.from({ length: 12 }, () => {
      countWrongPin();
      return getPinRetryDelayMs() / 1000;
    });
    expect(seconds).toEqual([0, 0, 0, 0, 30, 60, 120, 240, 480, 960, 1920, 1920]);
    resetWrongPinCount();
    expect(getPinRetryDelayMs()).toBe(0);
  },
);

test.each([-86_400_000, 86_400_000])('a clock set by %i ms neither ends a wait nor makes it longer', (by) => {
  for (let i = 0; i < 5; i++) countWrongPin();
  setClock(by);
  expect(getPinRetryDelayMs()).toBe(30_000);
  later(30_000);
  expect(getPinRetryDelayMs()).toBe(0);
});

test('a wait goes on after a kill, wherever the clock was set meanwhile', async () => {
  for (let i = 0; i < 6; i++) countWrongPin();
  later(20_000);
  expect(getPinRetryDelayMs()).toBe(40_000);
  setClock(86_400_000);
  vi.resetModules();
  const restarted = await import('./pin-record');
  expect(restarted.getPinRetryDelayMs()).toBe(40_000);
  later(40_000);
  expect(restarted.getPinRetryDelayMs()).toBe(0);
  vi.resetModules();
  expect((await import('./pin-record')).getPinRetryDelayMs()).toBe(0);
});

test.each([
  [59_999, 0, 0],
  [60_000, 0, 1],
  [3_600_000, -3_570_000, 1],
  [0, -1000, 1],
])('a return after %i ms, the clock set by %i, locks %i times', (away, by, locks) => {
  paused();
  later(away);
  setClock(by);
  paused();
  resumed();
  resumed();
  expect(lockNow).toHaveBeenCalledTimes(locks);
});

test.each([
  [10_000, false, 0],
  [86_400_000, false, 1],
  // The system ends it at the return.
  [10_000, true, 0],
  [86_400_000, true, 1],
])('from a fingerprint prompt, a return after %i ms (it ends first: %s) locks %i times', async (away, first, locks) => {
  setAfter(0);
  const ends: ((answer: { status: number; text: null }) => void)[] = [];
  vi.spyOn(native, 'call').mockReturnValue(new Promise((done) => ends.push(done)));
  const asked = askForFingerprint();
  const end = (): Promise<unknown> => {
    ends[0]?.({ status: 0, text: null });
    return asked;
  };
  paused();
  later(away);
  if (first) await end();
  resumed();
  expect(lockNow).toHaveBeenCalledTimes(locks);
  await end();
});

test.each([
  ['its end is no return', 0, 1000, 0],
  ['nor is it one when that is told late', 1, 5000, 0],
  ['leaving the app from it is a departure', 0, 60_000, 1],
])('a fingerprint prompt pauses the app: %s', async (_, status, away, locks) => {
  setAfter(0);
  vi.spyOn(native, 'call').mockImplementation(async () => {
    paused();
    return { status } as never;
  });
  await askForFingerprint();
  vi.advanceTimersByTime(away);
  resumed();
  expect(lockNow).toHaveBeenCalledTimes(locks);
});

test('a start that a host gives no record of the lock looks for it again', () => {
  vi.useFakeTimers();
  native.available = true;
  const read = vi.spyOn(store, 'loadAux').mockReturnValue(null);
  start();
  read.mockRestore();
  native.available = false;
  expect(lockNow).toHaveBeenCalledTimes(1);
  later(1000);
  expect(lockNow).toHaveBeenCalledTimes(2);
});
