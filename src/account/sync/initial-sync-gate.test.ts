import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type TestDevice, createSyncedDevices, advanceTestTime } from './fixture';

let here: TestDevice;

/** Another device adds "c", and this one comes back. */
beforeEach(async () => {
  vi.useFakeTimers();
  const [, first, other] = await createSyncedDevices();
  here = first;
  here.sync.initialSync.isOpen();
  await advanceTestTime(1000);
  other.add('c');
  await other.check();
});
afterEach(() => void vi.useRealTimers());

const mayAct = (): boolean => here.sync.initialSync.isOpen();

test.each<[string, () => unknown]>([
  ['a start', () => here.restart()],
  ['a sleep, of which nobody told', () => vi.setSystemTime(Date.now() + 90_000)],
  ['a return to the screen', () => here.sync.initialSync.restart()],
  ['a sign-in', () => void here.signIn()],
])('after %s the app acts by itself once it has what others did', async (_, comeBack) => {
  expect(mayAct()).toBe(true);
  comeBack();
  expect(mayAct()).toBe(false);
  await advanceTestTime(1000);
  expect([mayAct(), here.ops.includes('c')]).toEqual([true, true]);
  // Behind other windows a browser wakes the price loop once a minute.
  for (const ms of [30_000, 60_500, 60_500]) {
    await advanceTestTime(ms);
    expect(mayAct()).toBe(true);
  }
});

test.each<[string, () => unknown, number]>([
  ['nobody answers', () => (here.world.online = false), 100],
  ['the copy takes long', () => (here.world.slow = 60_000), 5100],
  ['another tab leads', () => (here.world.leads = false), 5100],
  ['nobody is signed in', () => (here.token = ''), 0],
])('it waits no longer than it must when %s', async (_, begin, ms) => {
  here.sync.initialSync.restart();
  begin();
  expect(mayAct()).toBe(ms === 0);
  await advanceTestTime(ms);
  expect(mayAct()).toBe(true);
});
