import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type TestDevice, createSyncedDevices, advanceTestTime } from './fixture';

let here: TestDevice;

/** Before each test, another device uploads the operation "c", which this device (`here`) hasn’t downloaded yet. */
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
  ['an unreported sleep of the device', () => vi.setSystemTime(Date.now() + 90_000)],
  ['a return to the screen', () => here.sync.initialSync.restart()],
  ['a sign-in', () => void here.signIn()],
])('after %s the app’s automatic actions wait until other devices’ changes have arrived', async (_, comeBack) => {
  expect(mayAct()).toBe(true);
  comeBack();
  expect(mayAct()).toBe(false);
  await advanceTestTime(1000);
  expect([mayAct(), here.ops.includes('c')]).toEqual([true, true]);
  // A browser runs the price loop of a hidden page only once a minute.
  for (const ms of [30_000, 60_500, 60_500]) {
    await advanceTestTime(ms);
    expect(mayAct()).toBe(true);
  }
});

test.each<[string, () => unknown, number]>([
  ['the server doesn’t respond', () => (here.world.online = false), 100],
  ['the download takes long', () => (here.world.slow = 60_000), 5100],
  ['another tab is the leader', () => (here.world.leads = false), 5100],
  ['nobody is signed in', () => (here.token = ''), 0],
])('automatic actions wait no longer than necessary if %s', async (_, begin, ms) => {
  here.sync.initialSync.restart();
  begin();
  expect(mayAct()).toBe(ms === 0);
  await advanceTestTime(ms);
  expect(mayAct()).toBe(true);
});
